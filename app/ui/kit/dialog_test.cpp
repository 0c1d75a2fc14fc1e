/*
 * Drives the text prompt with key and mouse events and checks the answers, the focus and the
 * placement. Each test calls ask(), which starts a coroutine that waits for askText and appends
 * the result to the fixture's answers. The coroutine may go on only after the event loop has run,
 * so the tests wait until the list has grown before they look at it.
 */
#include <QApplication>
#include <QLineEdit>
#include <QTest>
#include <gmock/gmock.h>

#include "app/ui/kit/dialog.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/kit/number_field.h"
#include "app/ui/kit/overlay.h"

namespace quillo {
namespace {

struct Dialogs : testing::Test {
    Dialogs() {
        useBuiltAssets();
        window.resize(800, 600);
        window.show();
        QApplication::setActiveWindow(&window);
    }

    /// Asks for a name and keeps what comes of it.
    void ask(QWidget* owner) {
        // The test and the owner are parameters and not captures: parameters are copied into the
        // coroutine's frame, while captures would go with the temporary lambda at the first
        // suspension.
        spawn(
            [](Dialogs* test, QWidget* owner) -> Task<> {
                const std::optional<QString> name = co_await askText(owner, "Rename", "Left eye");
                test->answers.push_back(name);
            }(this, owner),
            "test");
    }

    QWidget window;
    // One entry for each prompt that has ended; an entry without a value is a prompt that gave no
    // answer.
    std::vector<std::optional<QString>> answers;
};

TEST_F(Dialogs, giveAnswersAndTheFocusBack) {
    QLineEdit before(&window);
    before.show();
    before.setFocus();
    ask(&window);
    ASSERT_TRUE(KOverlay::hasKeys());
    // The old name is selected when the prompt opens, so typing replaces it, and the blanks at
    // both ends must be gone from the answer.
    QTest::keyClicks(QApplication::focusWidget(), " Right eye ");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
    EXPECT_EQ(answers[0], "Right eye");
    EXPECT_FALSE(KOverlay::hasKeys());
    EXPECT_EQ(QApplication::focusWidget(), &before);
}

// Without an owner the dialog has to choose a window itself. The active one is the stage, which is
// kept for the audience, so the prompt must turn up in the fixture's window and not on the stage
// or a dock. Afterwards the stage must be active again.
TEST_F(Dialogs, neverAskTheAudience) {
    QWidget docks[8], stage;
    for (QWidget& dock : docks) {
        dock.setAttribute(Qt::WA_DontShowOnScreen);
        dock.resize(280, 650);
        dock.show();
    }
    keepForAudience(&stage);
    stage.setFocusPolicy(Qt::StrongFocus);
    stage.show();
    stage.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&stage));
    stage.setFocus();
    ask(nullptr);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.isAncestorOf(QApplication::focusWidget()); }));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &stage; })) << "the keys go on there";
}

TEST_F(Dialogs, endWithTheirWindow) {
    ask(&window);
    ASSERT_TRUE(KOverlay::hasKeys());
    // Hiding the window has to end the prompt as a cancel would, or its coroutine would wait on.
    window.hide();
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
    EXPECT_FALSE(answers[0]);
    EXPECT_FALSE(KOverlay::hasKeys());
}

// Return in the number field must end only the typing: the focus goes back to the field itself and
// the dialog stays. Escape from there still reaches the dialog and closes it.
TEST_F(Dialogs, keepTheKeysWhenANumberWasTyped) {
    ask(&window);
    auto* const number = new KNumberField(window.findChild<DialogPanel*>());
    number->setProps({.value = 5.0, .max = 10, .onChanged = [](double) {}});
    number->resize(60, 28);
    number->show();
    QTest::mouseClick(number, Qt::LeftButton);
    QTest::keyClicks(QApplication::focusWidget(), "7");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    ASSERT_EQ(QApplication::focusWidget(), number);
    QTest::keyClick(number, Qt::Key_Escape);
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
}

TEST_F(Dialogs, areSheetsInNarrowWindows) {
    ask(&window);
    const auto* dialog = window.findChild<DialogPanel*>();
    const int wide = qRound(appThemeTokens().sizes.rackWide);
    // Tests both sides of the limit: at rackWide the dialog is centred, one pixel below it lies at
    // the foot and fills the width.
    window.resize(wide, 500);
    QCoreApplication::processEvents();
    EXPECT_EQ(dialog->geometry().center().y(), window.rect().center().y());
    window.resize(wide - 1, 500);
    QCoreApplication::processEvents();
    EXPECT_EQ(dialog->geometry().bottom(), window.rect().bottom());
    EXPECT_EQ(dialog->width(), wide - 1);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
}

TEST_F(Dialogs, endWithoutAnAnswer) {
    ask(&window);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 1u; }));
    EXPECT_EQ(answers[0], std::nullopt);

    auto* owner = new QWidget(&window);
    ask(owner);
    // Here the owner goes while the prompt is still open, which must end it.
    delete owner;
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 2u; }));
    EXPECT_EQ(answers[1], std::nullopt);
    EXPECT_FALSE(KOverlay::hasKeys());

    // Its owner goes between the answer and the return to who asked.
    owner = new QWidget(&window);
    ask(owner);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    // The answer is in its slot by now, but awaitAnswer finds its QPointer to the owner null when
    // it goes on, and gives no value.
    delete owner;
    ASSERT_TRUE(QTest::qWaitFor([&] { return answers.size() == 3u; }));
    EXPECT_EQ(answers[2], std::nullopt);
}

}  // namespace
}  // namespace quillo
