#pragma once

#include <stdexcept>
#include <string>

#include <QString>

namespace quillo::platform {

/// A library that cannot be opened, or lacks a function; the text names the file and the reason.
class LibraryError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The folder that holds the running program. Works before there is an application object.
QString programFolder();

/// An opened shared library. It stays loaded until the program ends, also when this object goes, so
/// functions taken from it never dangle. Opening the same file again is cheap.
class DynamicLibrary {
public:
    /// Opens a file by its absolute path and binds all that it needs; throws LibraryError.
    explicit DynamicLibrary(const QString& path);

    /// The function of that name: library.function<decltype(Core_Load)>("Core_Load").
    /// Throws LibraryError when the library has none.
    template <class Function>
    Function* function(const char* name) const {
        return reinterpret_cast<Function*>(symbol(name));
    }

    const QString& path() const { return path_; }

private:
    void* symbol(const char* name) const;

    QString path_;
    void* handle_;
};

}  // namespace quillo::platform
