#include "app/ui/dialogs/file_picker.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

#include "app/base/task_testing.h"

namespace quillo {
namespace {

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
    QTimer::singleShot(300, dialog, &QDialog::reject);
    QTimer::singleShot(1500, qApp, [&] {
        QMessageBox* const message = shown<QMessageBox>();
        wasThere = message && dialog;
        if (message) message->reject();
    });
    QMetaObject::invokeMethod(dialog, "accept");
    EXPECT_TRUE(wasThere);
    EXPECT_EQ(valueOf(std::move(picked)), "");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; })) << "it ends afterwards";
}

}  // namespace
}  // namespace quillo
