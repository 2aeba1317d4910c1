# Draws the pictures and builds them into the program as ":/pictures/NAME.png".
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
file(GLOB drawings CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/pictures/*.svg)
set(folder ${CMAKE_BINARY_DIR}/pictures)
foreach(drawing ${drawings})
    cmake_path(GET drawing STEM name)
    list(APPEND pictures ${folder}/${name}.png)
endforeach()
add_custom_command(
    OUTPUT ${pictures}
    COMMAND ${CMAKE_CURRENT_LIST_DIR}/pictures/render.sh ${folder}
    DEPENDS ${CMAKE_CURRENT_LIST_DIR}/pictures/render.sh ${drawings}
    COMMENT "Drawing the pictures")
qt_add_resources(app pictures PREFIX /pictures BASE ${folder} FILES ${pictures})
