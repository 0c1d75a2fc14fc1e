/*
 * Opens a real shared library, calls a function taken out of it, and checks that the errors for a
 * wrong name or a wrong file say what the cause is.
 */
#include "platform/library/dynamic_library.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace quillo::platform {

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(DynamicLibrary, FindsFunctionsByName) {
    EXPECT_EQ(programFolder(), QCoreApplication::applicationDirPath());
    // Any library that is surely there: the one of Qt that this test runs on.
    QFile maps("/proc/self/maps");
    ASSERT_TRUE(maps.open(QIODevice::ReadOnly));
    QString path;
    for (const QByteArray& line : maps.readAll().split('\n')) {
        // A line of maps ends with the path of the mapped file, so what begins at the first slash
        // is the absolute path that the constructor asks for.
        if (line.contains("libQt6Core.so")) path = QString::fromUtf8(line.mid(line.indexOf('/')));
    }
    const DynamicLibrary library(path);
    EXPECT_STREQ(library.function<decltype(qVersion)>("qVersion")(), qVersion());
    EXPECT_THAT([&] { library.function<void()>("nobody"); }, ThrowsMessage<LibraryError>(HasSubstr("no function nobody")));
}

TEST(DynamicLibrary, SaysWhatIsWrongWithTheFile) {
    const QTemporaryDir folder;
    const QString damaged = folder.filePath("damaged.so");
    QFile file(damaged);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("not a library");
    file.close();

    // For the damaged file only its name and the colon are compared, not the reason behind them;
    // the other two cases expect a fixed text.
    const struct {
        QString path;
        const char* reason;
    } cases[] = {
        {damaged, "damaged.so: "},
        {folder.filePath("none.so"), "none.so: the file is missing"},
        {"libc.so.6", "not an absolute path"},
    };
    for (const auto& [path, reason] : cases) {
        EXPECT_THAT([&] { DynamicLibrary opened(path); }, ThrowsMessage<LibraryError>(HasSubstr(reason)));
    }
}

}  // namespace quillo::platform
