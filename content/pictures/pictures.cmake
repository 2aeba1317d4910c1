# Draws the pictures that belong to a song and puts them beside it, for the editions that show them.
find_package(Qt6 6.4 REQUIRED COMPONENTS Gui)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
add_executable(make-photo ${CMAKE_CURRENT_LIST_DIR}/main.cpp)
target_link_libraries(make-photo PRIVATE Qt6::Gui)
set_target_properties(make-photo PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR})

file(MAKE_DIRECTORY "${contentFolder}/MIDI files" "${contentFolder}/Lumirel/MIDI files")
file(GLOB drawings CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/*.svg)
foreach(drawing ${drawings})
    cmake_path(GET drawing STEM name)
    set(drawn ${CMAKE_CURRENT_BINARY_DIR}/${name}.png)
    set(photo "${contentFolder}/MIDI files/${name}.jpg")
    set(copy "${contentFolder}/Lumirel/MIDI files/${name}.jpg")
    add_custom_command(
        OUTPUT ${photo} ${copy}
        COMMAND ${RSVG_CONVERT} --width 1240 ${drawing} --output ${drawn}
        COMMAND make-photo ${drawn} ${photo}
        COMMAND ${CMAKE_COMMAND} -E copy ${photo} ${copy}
        DEPENDS make-photo ${drawing}
        COMMENT "Drawing ${name}"
        VERBATIM)
    list(APPEND photos ${photo})
endforeach()
add_custom_target(photos ALL DEPENDS ${photos})
add_dependencies(content photos)
