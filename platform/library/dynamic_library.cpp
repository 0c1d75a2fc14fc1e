#include "platform/library/dynamic_library.h"

#include <dlfcn.h>

#include <filesystem>

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace quillo::platform {

namespace {

LibraryError failure(const QString& path, const QString& reason) {
    return LibraryError(QStringLiteral("%1: %2").arg(QDir::toNativeSeparators(path), reason).toStdString());
}

// The loader's texts begin with the file's path, or with the one at fault when that is another.
QString loaderReason(const QString& path) {
    const char* text = dlerror();
    QString reason = QString::fromLocal8Bit(text ? text : "unknown reason").simplified();
    const QString prefix = path + QLatin1String(": ");
    if (reason.startsWith(prefix)) reason.remove(0, prefix.size());
    return reason;
}

}  // namespace

QString programFolder() {
    std::error_code ignored;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", ignored);
    return QFile::decodeName(program.parent_path().c_str());
}

DynamicLibrary::DynamicLibrary(const QString& path) : path_(path) {
    // A bare name would be searched for in folders that others may write to.
    if (!QDir::isAbsolutePath(path)) throw failure(path, QStringLiteral("not an absolute path"));
    if (!QFileInfo::exists(path)) throw failure(path, QStringLiteral("the file is missing"));
    handle_ = dlopen(QFile::encodeName(path).constData(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!handle_) throw failure(path, loaderReason(path));
}

void* DynamicLibrary::symbol(const char* name) const {
    void* found = dlsym(handle_, name);
    if (!found) throw failure(path_, QStringLiteral("has no function %1").arg(QLatin1String(name)));
    return found;
}

}  // namespace quillo::platform
