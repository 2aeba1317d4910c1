#include "shared/engine/Engine.h"

#include <QCoreApplication>
#include <QLibrary>

void (*FindEngineFunction(const char* name))() {
    static QLibrary library(QCoreApplication::applicationDirPath() + "/libzephseq");
    const QFunctionPointer function = library.resolve(name);
    if (!function) throw FunctionNotFound(name);
    return function;
}
