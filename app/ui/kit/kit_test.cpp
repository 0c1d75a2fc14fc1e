/*
 * Checks the controls from outside, as a user or a screen reader meets them. Most tests describe a
 * small tree in a TestPanel, change the local variables that the description reads, call update
 * and then look at the widgets, their accessible names or the callbacks that ran. Theme and
 * language belong to the whole application, so a test that changes them puts them back at its end.
 */
#include <QAccessible>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

#include "app/ui/kit/badges.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/group_rows.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/kit/panel_header.h"
#include "app/ui/kit/prepare.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/kit/vertical_label.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

struct Assets : testing::Environment {
    void SetUp() override { useBuiltAssets(); }
};
// Registered before the tests run, so that SetUp comes before the first of them makes a control.
// GoogleTest owns the object and deletes it.
const auto* const assets = testing::AddGlobalTestEnvironment(new Assets);

// Shows whatever `describe` returns. The function captures locals of the test by reference and is
// called again at each rebuild, so these must be declared before the panel. The constructor
// already updates once, so the widgets can be looked for right away.
class TestPanel final : public Panel {
public:
    explicit TestPanel(std::function<View()> describe) : describe_(std::move(describe)) {
        resize(400, 300);
        show();
        update();
    }
    // Processes the pending events too, so that the result can be checked as soon as this returns.
    void update() {
        requestRebuild();
        QCoreApplication::processEvents();
    }
    // Joins the accessible names of all descendants with this role, as in "Add|Save & close|Busy";
    // widgets without an accessible interface are left out.
    QString named(QAccessible::Role role) const {
        QStringList names;
        for (QWidget* widget : findChildren<QWidget*>()) {
            QAccessibleInterface* said = QAccessible::queryAccessibleInterface(widget);
            if (said && said->role() == role) names << said->text(QAccessible::Name);
        }
        return names.join('|');
    }

protected:
    View build() override { return describe_(); }

private:
    std::function<View()> describe_;
};

// The field has to remain the same widget although the number of its siblings changes: turn 2 puts
// two texts before it, turn 3 a button and three texts. Its hint, frame and leading icon change as
// well.
TEST(TextField, keepsItsCaretWhileEverythingAroundItChanges) {
    QString value = "Left eye";
    int turn = 0;
    std::vector<QString> submitted;
    TestPanel panel([&] {
        return column({
            when(turn % 2 == 1, [] { return view<KButton>({.label = "Now and then"}); }),
            each(std::vector<int>(std::size_t(turn), 0), [](int) { return view<KText>({.text = "more"}); }),
            view<KTextField>({.text = value,
                              .hint = QString::number(turn),
                              .framed = turn > 2,
                              .leading = {when(turn > 1, [] { return view<KSizedIcon>({.icon = "search"}); })},
                              .onSubmit = [&](QString text) { submitted.push_back(text); }}),
        });
    });
    auto* edit = panel.findChild<QLineEdit*>();
    edit->setFocus();
    edit->end(false);
    // The field now says "Left eye!" while `value` is still "Left eye". The rebuilds below pass
    // the old value again, and that must not undo the typing.
    QTest::keyClicks(edit, "!");
    edit->setCursorPosition(3);
    for (turn = 1; turn < 5; ++turn) {
        panel.update();
        ASSERT_EQ(panel.findChild<QLineEdit*>(), edit);
        QTest::keyClicks(edit, "x");
        // The caret starts at 3 and each turn types one letter, so after turn 4 it stands at 7,
        // behind "Lefxxxx".
        EXPECT_EQ(edit->cursorPosition(), 3 + turn);
    }
    EXPECT_EQ(edit->text(), "Lefxxxxt eye!");

    // Only a value that differs from the last one given replaces the text. The caret stays at 7,
    // which still lies within the nine characters.
    value = "Right eye";  // somebody else renamed it
    panel.update();
    EXPECT_EQ(edit->text(), "Right eye");
    EXPECT_EQ(edit->cursorPosition(), 7);
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_THAT(submitted, testing::ElementsAre("Right eye"));
}

TEST(SearchField, escapeClearsAndThenGoesOn) {
    TextController text("smile");
    QStringList changes;
    TestPanel panel(
        [&] { return view<KSearchField>({.text = text, .onChanged = [&](QString now) { changes << now; }}); });
    auto* edit = panel.findChild<QLineEdit*>();
    QKeyEvent first(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(edit, &first);
    EXPECT_EQ(text.text(), "");
    EXPECT_EQ(changes, QStringList{""});

    // Sees a key press only if the field lets it go on to its parents. The count is above zero
    // after the increment, so the filter returns true and the press ends here.
    struct Above : QObject {
        int escapes = 0;
        bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::KeyPress && ++escapes; }
    } above;
    panel.installEventFilter(&above);
    QTest::keyClick(edit, Qt::Key_Escape);
    EXPECT_EQ(above.escapes, 1);
}

TEST(Controls, sayWhatTheyAreAndCanBePressedWithoutAPointer) {
    int taps = 0;
    bool checked = false;
    const auto tap = [&] { ++taps; };
    TestPanel panel([&] {
        return column({
            view<KText>({.text = "<b>Salt & pepper</b>"}),
            view<KPanelHeader>(
                {.title = "Layers", .actions = {view<KIconButton>({.icon = "plus", .tooltip = "Add", .onTap = tap})}}),
            view<KButton>({.label = "Save & close", .onTap = tap}),
            view<KButton>({.label = "Busy", .busy = true, .onTap = tap}),
            view<KCheckLabel>({.label = "Mirror", .checked = checked, .onChanged = [&](bool now) { checked = now; }}),
            view<KTextField>({.hint = "Name"}),
        });
    });
    EXPECT_EQ(panel.named(QAccessible::StaticText), "<b>Salt & pepper</b>");
    EXPECT_EQ(panel.named(QAccessible::Heading), "Layers");
    EXPECT_EQ(panel.named(QAccessible::Button), "Add|Save & close|Busy");
    EXPECT_EQ(panel.named(QAccessible::CheckBox), "Mirror");
    EXPECT_EQ(panel.named(QAccessible::EditableText), "Name");

    // Space reaches every control, but only "Add" and "Save & close" count a tap: the busy button
    // does not answer, and the check box changes `checked` instead.
    for (auto* control : panel.findChildren<KControl*>()) QTest::keyClick(control, Qt::Key_Space);
    EXPECT_EQ(taps, 2);
    EXPECT_TRUE(checked);
    // Of the two text buttons only "Save & close" answers the mouse, which makes three.
    for (auto* control : panel.findChildren<KButton*>()) QTest::mouseClick(control, Qt::LeftButton);
    EXPECT_EQ(taps, 3);
}

TEST(Controls, mayEndTheirOwnPanelAndThrowInACallback) {
    std::unique_ptr<TestPanel> panel;
    // Destroys the button while its own callback is still running, then throws. press() must
    // neither touch the button afterwards nor let the exception out.
    const auto close = [&] {
        panel.reset();
        throw std::runtime_error("expected by this test");
    };
    panel = std::make_unique<TestPanel>([&] { return view<KButton>({.label = "Close", .onTap = close}); });
    panel->findChild<KButton*>()->press();
    EXPECT_EQ(panel, nullptr);
}

TEST(HoverCell, ignoresThePointerWhileItDoesNothing) {
    bool active = false;
    TestPanel panel([&] {
        return view<KHoverCell>(
            {.contentFor = [](bool hovered) { return view<KText>({.text = hovered ? "over" : "rest"}); },
             .onTap = active ? Callback<void()>([] {}) : nullptr});
    });
    auto* cell = panel.findChild<KHoverCell*>();
    // The same cell gets the same hover event in both rounds; only `onTap` differs. The text is
    // read without another update of the panel, so the cell has to renew its content by itself.
    for (const bool next : {false, true}) {
        active = next;
        panel.update();
        QHoverEvent enter(QEvent::HoverEnter, {1, 1}, {1, 1}, {-1, -1});
        QCoreApplication::sendEvent(cell, &enter);
        EXPECT_EQ(panel.named(QAccessible::StaticText), next ? "over" : "rest");
    }
}

// Both windows ask for the next painting as soon as the last is done, and without a pace they
// would take up nearly all the time. The quick one must still get its turns beside the slow one.
TEST(PaintPace, leavesTimeBetweenSlowPaintingsAlsoToOtherWindows) {
    class MovingWindow final : public QWidget {
    public:
        explicit MovingWindow(int milliseconds) : milliseconds_(milliseconds) { show(); }
        int painted() const { return painted_; }
        int milliseconds() const { return painted_ * milliseconds_; }

    private:
        void paintEvent(QPaintEvent*) override {
            ++painted_;
            QTest::qSleep(milliseconds_);
            QTimer::singleShot(0, this, [this] { update(); });
        }

        const int milliseconds_;
        int painted_ = 0;
    };
    prepareKit();
    MovingWindow slow(40), quick(4);
    QElapsedTimer time;
    time.start();
    QTest::qWait(800);
    EXPECT_GT(slow.painted(), 3);
    EXPECT_GT(quick.painted(), 1.3 * slow.painted());
    // Of 800 ms less than 640 may go into painting. Fourteen slow paintings and nineteen quick
    // ones take 560 + 76 = 636 ms and would just pass, also the ratio above.
    EXPECT_LT(slow.milliseconds() + quick.milliseconds(), 0.8 * double(time.elapsed()));
}

// One painting of 1200 ms must not be followed by a wait of similar length: the next has to begin
// within 500 ms.
TEST(PaintPace, answersSoonAfterAStandstill) {
    struct SlowWindow final : QWidget {
        void paintEvent(QPaintEvent*) override {
            if (sinceStandstill.isValid()) pause = sinceStandstill.elapsed();
            if (standsStill) QTest::qSleep(1200);
            // The clock starts after the sleep, and only once, so the line above measures the wait
            // and not the slow painting itself.
            if (std::exchange(standsStill, false)) sinceStandstill.start();
            update();
        }
        bool standsStill = false;
        QElapsedTimer sinceStandstill;
        std::optional<qint64> pause;
    };
    prepareKit();
    SlowWindow window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    window.standsStill = true;
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.pause.has_value(); }));
    EXPECT_LT(*window.pause, 500);
}

TEST(Theme, reachesControlsAndStockLabelsStayPlain) {
    TestPanel panel([&] { return view<KText>({.text = "text", .style = &TextStyleSet::bodyPrimary}); });
    const int before = panel.findChild<KText*>()->sizeHint().height();
    ThemeTokens larger = appThemeTokens();
    larger.typography.bodySize *= 2;
    const ThemeTokens old = appThemeTokens();
    setAppThemeTokens(larger);
    QCoreApplication::processEvents();
    EXPECT_GT(panel.findChild<KText*>()->height(), before);
    // An EXPECT that fails does not leave the test, so the old theme is put back in that case too.
    setAppThemeTokens(old);

    QLabel label("<b>bold</b>");
    // Polishing normally waits until a widget is shown, which this label never is. A QLabel left
    // at its default format would take the text for markup.
    label.ensurePolished();
    EXPECT_EQ(label.textFormat(), Qt::PlainText);
}

// What is spoken has to match what is seen: a mixed box says so even when it is also on, and a
// badge is named by its tooltip, not by its letters.
TEST(Controls, sayHowTheyStand) {
    TestPanel panel([] {
        return column({
            view<KCollapsibleGroupRow>({.title = "Eyes", .collapsed = true}),
            view<KStateBox>({.on = true, .mixed = true, .tooltip = "Visible"}),
            view<KLetterBadge>({.label = "cage", .tooltip = "Has a cage"}),
        });
    });
    const auto stateOf = [](QWidget* widget) { return QAccessible::queryAccessibleInterface(widget)->state(); };
    EXPECT_TRUE(stateOf(panel.findChild<KCollapsibleGroupRow*>()).collapsed);
    EXPECT_TRUE(stateOf(panel.findChild<KStateBox*>()).checkStateMixed);
    EXPECT_EQ(panel.named(QAccessible::StaticText), "Has a cage");
}

TEST(TextStyle, followsLanguageAndHeadingColors) {
    ThemeTokens theme;
    theme.panel.headingText = QColor(Qt::black);
    EXPECT_EQ(labelForeground(theme, QColor(0x959595)), QColor(Qt::black));  // luminance 0.301
    // One step darker has a luminance of about 0.296, so these two lines hold the limit between
    // them.
    EXPECT_EQ(labelForeground(theme, QColor(0x949494)), theme.colors.textMuted);
    // White by its channels but fully transparent, so it does not count as a light background.
    EXPECT_EQ(labelForeground(theme, QColor(255, 255, 255, 0)), theme.colors.textMuted);
    // The second colour is kept where it can be read on the first, as in the third line; otherwise
    // black or white takes its place.
    EXPECT_EQ(readableOn(QColor(0xF27070), QColor(0xECEDEF)), QColor(Qt::black));
    EXPECT_EQ(readableOn(QColor(0xB3232B), QColor(0x1B1C1F)), QColor(Qt::white));
    EXPECT_EQ(readableOn(QColor(0x202020), QColor(0xECEDEF)), QColor(0xECEDEF));

    theme.typography.normalWeight = 300;
    EXPECT_EQ(TextStyleSet(theme).titleBold().font().weight(), 300);
    applyLanguage({.scale = 1.2, .spacedLabels = false, .verticalStacking = true, .families = {"Noto Sans JP"}});
    const TextStyle style = TextStyleSet(theme).labelMutedStrong();
    // This style measures 9 before the language scales it: 9 × 1.2 = 10.8.
    EXPECT_DOUBLE_EQ(style.size, 10.8);
    EXPECT_EQ(style.letterSpacing, 0.0);
    EXPECT_EQ(style.families, (QStringList{"Geist", "Noto Sans JP"}));

    KVerticalLabel label;
    label.setProps({.text = QStringLiteral("ー"), .gap = 0});
    label.resize(16, 16);
    const QImage dash = label.grab().toImage();
    // Counts the pixels that differ from the top left corner, which is taken for the background.
    const auto inkIn = [&](QRect part) {
        int ink = 0;
        for (int x = part.left(); x <= part.right(); ++x)
            for (int y = part.top(); y <= part.bottom(); ++y) ink += dash.pixel(x, y) != dash.pixel(0, 0);
        return ink;
    };
    // Both strips cover 64 pixels through the middle, one upright and one lying. A dash turned for
    // vertical text fills the first, an unturned one the second.
    EXPECT_GT(inkIn({6, 0, 4, 16}), 2 * inkIn({0, 6, 16, 4})) << "upright, not as the sign for one";
    applyLanguage({});
}

}  // namespace
}  // namespace quillo
