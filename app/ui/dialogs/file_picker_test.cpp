/*
 * Drives the real file dialog through its widgets and timers, and checks what the task returns and
 * what becomes of the windows afterwards. Each test starts pickFile, waits until shown() finds the
 * dialog, acts as a user would, and only then takes the value of the task.
 */
#include "app/ui/dialogs/file_picker.h"

#include <QApplication>
#include <QCompleter>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

#include "app/base/task_testing.h"

namespace quillo {
namespace {

// The first visible top-level window of this type, or null, so that it can serve as a condition to
// wait for.
template <class Window>
Window* shown() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* const found = qobject_cast<Window*>(window); found && found->isVisible()) return found;
    return nullptr;
}

TEST(FilePicker, OutlivesItsMessageOfAMissingFile) {
    Task<QString> picked = pickFile({"psd"}, "Open");
    ASSERT_TRUE(QTest::qWaitFor([] { return shown<QFileDialog>(); }));
    const QPointer<QFileDialog> dialog = shown<QFileDialog>();
    dialog->findChild<QLineEdit*>()->setText("missing.psd");
    bool wasThere = false;
    // Both timers must be set before accept, which returns only once the message about the missing
    // file is closed. They fire in the message's own event loop: at 300 ms the dialog is rejected
    // beneath it, at 1500 ms both must still exist.
    QTimer::singleShot(300, dialog, &QDialog::reject);
    QTimer::singleShot(1500, qApp, [&] {
        QMessageBox* const message = shown<QMessageBox>();
        wasThere = message && dialog;
        if (message) message->reject();
    });
    // Called by name, since accept is protected in QFileDialog.
    QMetaObject::invokeMethod(dialog, "accept");
    EXPECT_TRUE(wasThere);
    EXPECT_EQ(valueOf(std::move(picked)), "");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; })) << "it ends afterwards";
}

TEST(FilePicker, GivesTheKeysBackAfterATypedPath) {
    QLineEdit search;
    search.show();
    search.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&search));
    const QTemporaryDir folder;
    for (const char* name : {"face.psd", "face2.psd"}) QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    Task<QString> picked = pickFile({"psd"}, "Open");
    ASSERT_TRUE(QTest::qWaitFor([] { return shown<QFileDialog>(); }));
    auto* const path = shown<QFileDialog>()->findChild<QLineEdit*>();
    ASSERT_TRUE(QTest::qWaitForWindowActive(path->window()));
    QTest::keyClicks(path, folder.filePath("face.psd"));
    // Opens the list of matches, so that Return goes to that popup and not to the line edit.
    path->window()->findChild<QCompleter*>()->complete();
    ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activePopupWidget(); }));
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    EXPECT_EQ(valueOf(std::move(picked)), folder.filePath("face.psd"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::focusWidget() == &search; }));
}

}  // namespace
}  // namespace quillo
