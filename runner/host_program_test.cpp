// Starts the built program itself.
#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace quillo {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Gives each test its own copy of the program and its own data folder, so that tests can leave
// out, damage or inspect files without touching the build.
class HostProgram : public testing::Test {
protected:
    // Codes below zero come from run() itself: -1 when the program had to be killed, -2 when it
    // crashed. Neither can pass for the 0 or 1 that the tests expect.
    struct Outcome {
        int code;
        QByteArray error;
    };

    // A folder with a copy of the program, to which the rest can be added.
    HostProgram() {
        // EXPECT rather than ASSERT, because ASSERT returns from the function and can't be used in
        // a constructor.
        EXPECT_TRUE(QDir(copy.path()).mkpath("data"));
        EXPECT_TRUE(QFile::copy(built + "/quillo-studio", copy.filePath("quillo-studio")));
    }

    Outcome run(const QStringList& arguments, bool display = true) const {
        QProcess process;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        // All three lead to the temporary folder, so a test can see there what the program has
        // written.
        environment.insert("APPDATA", data.path());
        environment.insert("XDG_DATA_HOME", data.path());
        environment.insert("XDG_RUNTIME_DIR", data.path());
        if (!display) {
            // Both have to go: hasDisplay() is content with either of them and would never try the
            // DISPLAY set below.
            for (const char* name : {"WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) environment.remove(name);
            environment.insert("DISPLAY", ":987");  // nobody answers there
        }
        process.setProcessEnvironment(environment);
        process.start(copy.filePath("quillo-studio"), arguments);
        if (!process.waitForFinished(20000)) {
            process.kill();
            process.waitForFinished();
            return {-1, "did not end"};
        }
        return {process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -2, process.readAllStandardError()};
    }

    const QString built = QCoreApplication::applicationDirPath() + "/../bin";
    const QTemporaryDir copy;
    const QTemporaryDir data;
};

TEST_F(HostProgram, SaysInOneLineWhatIsMissingOrDamaged) {
    const auto expectFailure = [&](const char* text, bool display = true) {
        const auto [code, error] = run({}, display);
        EXPECT_EQ(code, 1) << text;
        // Takes the last line, since other output may come before it. The search starts at -2 to
        // skip the final newline: in "a\nb\n" it finds index 1 and leaves "b\n". With a single
        // line it finds -1, and the whole text is taken.
        const QByteArray line = error.mid(error.lastIndexOf('\n', -2) + 1);
        EXPECT_THAT(line.toStdString(), AllOf(StartsWith("quillo-studio: "), HasSubstr(text), EndsWith("\n")));
        EXPECT_EQ(error.count("quillo-studio: "), 1);
    };
    // The steps build on each other: each one mends what the step before complained about, so the
    // program gets as far as its next check. The order of the expectations is therefore the order
    // of the program's checks.
    const QString app = copy.filePath("data/app.so");
    expectFailure("app.so: the file is missing");
    QFile damaged(app);
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
    damaged.write("\x7f""ELF and no more");
    damaged.close();
    expectFailure("app.so: ");
    ASSERT_TRUE(damaged.remove());
    ASSERT_TRUE(QFile::copy(built + "/data/app.so", app));
    expectFailure("there is no display", false);
    // The display is back, and the next thing wanting is a library that was never put into the
    // copy.
    expectFailure("librigbridge.so: the file is missing");
}

TEST_F(HostProgram, AnswersTheInstallerWithoutAWindowAndTouchesNothing) {
    ASSERT_TRUE(QFile::link(built + "/data/app.so", copy.filePath("data/app.so")));
    // The second case has the hook behind a project file, so its place among the arguments must
    // not matter. Both run without a display, which an ordinary start would fail on.
    for (const QStringList& arguments : {QStringList{"--veloapp-x"}, {"face.qilproject", "--veloapp-install", "1.0.4"}}) {
        const auto [code, error] = run(arguments, false);
        EXPECT_EQ(code, 0);
        EXPECT_EQ(error, "");
        EXPECT_TRUE(QDir(data.path()).isEmpty(QDir::AllEntries | QDir::NoDotAndDotDot | QDir::Hidden));
    }
    // Containing the prefix somewhere is not enough to count as a hook.
    EXPECT_EQ(run({"x--veloapp-x"}, false).code, 1);  // no hook: it wants a display
}

TEST_F(HostProgram, TheUninstallHookRemovesTheFileKinds) {
    ASSERT_TRUE(QFile::link(built + "/data/app.so", copy.filePath("data/app.so")));
    ASSERT_TRUE(QDir(data.path()).mkpath("vantor"));
    QFile registry(data.filePath("vantor/registry.json"));
    ASSERT_TRUE(registry.open(QIODevice::WriteOnly));
    // One entry of the program's own and one of somebody else's: only the first may go. The raw
    // string keeps the doubled backslashes, which JSON reads as single ones.
    registry.write(R"({"Software\\Classes\\.qilproject": {"": "Quillo.Project"}, "Software\\Classes\\.png": {"": "Other"}})");
    registry.close();
    EXPECT_EQ(run({"--veloapp-x", "--veloapp-uninstall"}, false).code, 0);
    ASSERT_TRUE(registry.open(QIODevice::ReadOnly));
    const QByteArray left = registry.readAll();
    EXPECT_FALSE(left.contains("qilproject"));
    EXPECT_TRUE(left.contains(".png"));
}

}  // namespace quillo
