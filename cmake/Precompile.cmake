# Reading the headers of the libraries takes longer than compiling most files, so a target reads them once:
#   precompile(TARGET SET...)
# Every file still includes what it uses; -DCMAKE_DISABLE_PRECOMPILE_HEADERS=ON shows whether it does.
set(standardHeaders
    algorithm array atomic chrono cmath cstdint functional map memory mutex optional random set span string thread
    variant vector)
set(qtHeaders
    QApplication QCheckBox QComboBox QDialog QDir QFileInfo QGroupBox QKeyEvent QLabel QLineEdit QListWidget QMainWindow
    QMenu QPainter QPlainTextEdit QPointer QPushButton QRadioButton QRegularExpression QScrollBar QSlider QTimer)
set(testHeaders gtest/gtest.h)
set(qtTestHeaders QFileDialog QMessageBox QTemporaryDir QTest)

function(precompile target)
    foreach(set ${ARGN})
        list(TRANSFORM ${set}Headers REPLACE ".+" "<\\0>" OUTPUT_VARIABLE headers)
        target_precompile_headers(${target} PRIVATE ${headers})
    endforeach()
endfunction()
