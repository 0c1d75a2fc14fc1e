// Loads the app from the data folder beside this program and runs it in the main window.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include <QApplication>
#include <QIcon>
#include <QStringDecoder>

#include "platform/host/hosted_app.h"
#include "platform/library/dynamic_library.h"
#include "platform/windows/display.h"
#include "runner/host_window.h"

namespace quillo {

namespace {

// Before main, so that loading the app counts; a script that became this program does not.
const std::chrono::steady_clock::time_point kStartTime = std::chrono::steady_clock::now();

// An argument that is not valid UTF-8 becomes an empty text.
QStringList commandLineArguments(int argc, char** argv) {
    QStringList arguments;
    for (int i = 1; i < argc; ++i) {
        QStringDecoder decode(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
        const QString text = decode(QByteArrayView(argv[i]));
        arguments += decode.hasError() ? QString() : text;
    }
    return arguments;
}

int fail(const char* reason) {
    std::fprintf(stderr, "quillo-studio: %s\n", reason);
    return 1;
}

int run(int argc, char** argv) {
    const QString data = platform::programFolder() + QStringLiteral("/data");
    const QStringList arguments = commandLineArguments(argc, argv);
    const platform::DynamicLibrary library(data + QStringLiteral("/app.so"));
    platform::HostedApp& app = *library.function<platform::HostedApp::Entry>(platform::HostedApp::kEntry)();
    if (app.handleInstallerHooks(arguments)) return 0;
    if (!platform::hasDisplay()) return fail("there is no display; start it in a desktop session");

    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);  // the main window's end is the program's
    QGuiApplication::setDesktopFileName(QStringLiteral("quillo-studio"));
    QGuiApplication::setWindowIcon(QIcon(data + QStringLiteral("/assets/quillo-studio.svg")));

    int code;
    {
        HostWindow window(arguments, kStartTime);
        window.run(app);
        code = QApplication::exec();
        window.clear();
        if (!app.finish()) {
            std::fflush(nullptr);
            std::_Exit(code);
        }
    }
    return code;
}

}  // namespace

}  // namespace quillo

int main(int argc, char** argv) {
    try {
        return quillo::run(argc, argv);
    } catch (const std::exception& error) {
        return quillo::fail(error.what());
    }
}
