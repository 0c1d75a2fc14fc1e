/*
 * Turns exceptions of whatever type into text, logs them, and passes unexpected ones on to one
 * sink shared by the whole process. Reporting logs first and calls the sink second, so a sink that
 * is absent or throws costs no log line. The reporting functions are noexcept and swallow their
 * own failures, because they run inside catch blocks.
 */
#include "app/base/guarded.h"

#include <mutex>

#include "app/base/log.h"

namespace quillo {

QString errorText(const std::exception_ptr& error) {
    if (!error) return {};
    try {
        // Rethrowing is the way to learn the type of a stored exception; the handlers below then
        // pick the text.
        std::rethrow_exception(error);
    } catch (const std::exception& exception) {
        return QString::fromUtf8(exception.what());
    } catch (const QString& text) {
        return text;
    } catch (const std::string& text) {
        return QString::fromStdString(text);
    } catch (const char* text) {
        return QString::fromUtf8(text);
    } catch (...) {
        return QStringLiteral("unknown error");
    }
}

QString currentErrorText() {
    return errorText(std::current_exception());
}

void logCurrentError(const QByteArray& what) noexcept {
    try {
        logLine(what, currentErrorText());
    } catch (...) {
        // Out of memory: nothing is left to report with.
    }
}

namespace {

struct UnhandledErrors {
    std::mutex mutex;
    UnhandledErrorSink sink;
};

// Never destroyed: errors may come until the very end.
UnhandledErrors& unhandledErrors() {
    static auto* const errors = new UnhandledErrors;
    return *errors;
}

}  // namespace

void setUnhandledErrorSink(UnhandledErrorSink sink) {
    UnhandledErrors& errors = unhandledErrors();
    const std::lock_guard lock(errors.mutex);
    errors.sink = std::move(sink);
}

void reportUnhandledError(const QByteArray& what) noexcept {
    logCurrentError(what);
    try {
        UnhandledErrors& errors = unhandledErrors();
        const std::lock_guard lock(errors.mutex);
        // The sink runs while the lock is held, which keeps calls one at a time. It must therefore
        // neither set a sink nor report an error itself, as the mutex is not recursive.
        if (errors.sink) errors.sink(std::current_exception(), what);
    } catch (...) {
        // It is in the log.
    }
}

}  // namespace quillo
