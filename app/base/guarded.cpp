#include "app/base/guarded.h"

#include "app/base/log.h"

namespace quillo {

QString errorText(const std::exception_ptr& error) {
    if (!error) return {};
    try {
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

}  // namespace quillo
