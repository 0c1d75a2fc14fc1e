/*
 * Builds dialogs and runs them as coroutines that go on once the dialog has ended. A request such
 * as askText makes a prompt panel and hands it to runDialog, which puts it on a darkened overlay
 * and waits for a future that the overlay's onEnded finishes. The panel stores its answer in a
 * shared slot before it dismisses the overlay, so the waiting side can read it afterwards; an
 * empty slot means that nobody answered. Frame, placement and ground all ask isSheet whether the
 * dialog is a card or a sheet, so that they agree.
 */
#include "app/ui/kit/dialog.h"

#include <QCoroFuture>
#include <QKeyEvent>
#include <QPainter>
#include <QPromise>

#include "app/l10n/common_messages.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/shadow.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

// A window exactly rackWide wide still gets a card; one pixel less makes it a sheet.
bool KSheetDialog::isSheet(const ThemeTokens& theme, const QSize& window) {
    return window.width() < theme.sizes.rackWide;
}

// The choice between card and sheet is made here from the window's present size and kept for
// paint(). It doesn't follow a resize by itself: DialogGround has to rebuild the panel when the
// window crosses the limit.
void KSheetDialog::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    const ThemeSpacing& spacing = theme.spacing;
    title_ = next.title;
    sheet_ = isSheet(theme, window()->size());
    const Padding around = next.contentPadding.value_or(Padding(spacing.lg, spacing.md, spacing.lg, spacing.sm));
    const QMargins sides = around.margins();
    // contentWidth counts without the padding: 380 with sides of 20 makes a column 420 wide.
    const double width = next.contentWidth + sides.left() + sides.right();

    View content = column({.padding = around}, {std::move(next.content).expand()});
    // A sheet gets no width of its own, because placeIn stretches it over the whole window.
    if (!sheet_) content = std::move(content).width(width);
    // The minimum of zero lets the content give way when placeIn has to cap the height in a low
    // window.
    if (next.contentHeight) content = std::move(content).height(*next.contentHeight + sides.top() + sides.bottom()).minHeight(0);
    View actions;
    if (!next.actions.empty() && sheet_) {
        // In a sheet the buttons lie above the one set apart; in a card the spring pushes the two
        // groups to opposite ends of one row.
        actions = column({.gap = spacing.md, .padding = {spacing.lg, spacing.md, spacing.lg, spacing.sm}},
                         {std::move(next.actions), std::move(next.aside)});
    } else if (!next.actions.empty()) {
        actions = row({.gap = spacing.sm, .padding = {spacing.lg, spacing.sm, spacing.lg, spacing.md}},
                      {std::move(next.aside), spring(), std::move(next.actions)});
    }
    arrange({}, {column({.padding = {spacing.lg, spacing.lg, spacing.lg, 0}},
                        {view<KText>({.text = title_, .style = &TextStyleSet::dialogTitle})}),
                 std::move(content).expand(), std::move(actions)});
    refresh();
}

void KSheetDialog::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double corner = theme.modal.cornerRadius * (sheet_ ? 2 : 1);
    // The box of a sheet reaches below the widget by its corner radius, and the clip cuts that
    // part off together with the lower border. With a theme radius of 8 the corner is 16, and so
    // is the part cut off.
    const double below = sheet_ ? corner : 0;  // the lower corners of a sheet are square
    painter.setClipRect(rect());
    paintBox(painter, QRectF(rect()).adjusted(0, 0, 0, below), theme.colors.bgPanel, theme.colors.border,
             theme.card.borderWidth, corner);
}

// A card is centred: 420 by 300 in a window of 800 by 600 lies at 190, 150. A sheet takes the full
// width and at most nine tenths of the height: if it wants 700 in a window 600 high, it gets 540
// and starts at 60.
QRect DialogPanel::placeIn(const QSize& window) const {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool sheet = KSheetDialog::isSheet(theme, window);
    // This is the sum of both sides, so a centred card that fills its limit keeps spacing.lg free
    // on each.
    const int margin = sheet ? 0 : qRound(2 * theme.spacing.lg);
    const int width = sheet ? window.width() : std::min(sizeHint().width(), window.width() - margin);
    // The height is asked for the final width, since text that wraps in a narrower dialog needs
    // more of it.
    const int wish = hasHeightForWidth() ? heightForWidth(width) : sizeHint().height();
    const int height = std::min(wish, sheet ? window.height() * 9 / 10 : window.height() - margin);
    return {(window.width() - width) / 2, sheet ? window.height() - height : (window.height() - height) / 2, width,
            height};
}

FocusNode focusAtOnce(Qt::FocusReason reason) {
    FocusNode node;
    node.request(reason);
    return node;
}

// Dismisses the nearest overlay above the panel and no other. A panel that lies in no overlay is
// left as it is.
void DialogPanel::closeDialog() {
    for (QWidget* above = parentWidget(); above; above = above->parentWidget()) {
        if (auto* overlay = qobject_cast<KOverlay*>(above)) return overlay->dismiss();
    }
}

namespace {

/// The darkened ground with a dialog on it.
class DialogGround final : public KOverlay {
public:
    // As its Qt parent the ground deletes the dialog along with itself, and closeDialog finds the
    // ground through the same link.
    DialogGround(QWidget* owner, DialogPanel* dialog) : KOverlay(owner), dialog_(dialog) {
        dialog->setParent(this);
        new KShadow(dialog);
    }

protected:
    void arrange() override {
        if (!isVisible()) return;  // only then the dialog knows its window
        const bool sheet = KSheetDialog::isSheet(appThemeTokensOf(this), size());
        // Rebuilds only when the kind has changed, and before placeIn, whose size hints come from
        // the rebuilt frame. sheet_ starts as false, so a first showing in a narrow window
        // rebuilds too.
        if (std::exchange(sheet_, sheet) != sheet) dialog_->rebuildNow();
        const QRect place = dialog_->placeIn(size());
        if (dialog_->geometry() != place) dialog_->setGeometry(place);
    }
    // arrange() does nothing while the ground is hidden, so the first placing has to happen here.
    void showEvent(QShowEvent*) override { arrange(); }
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), QColor(0, 0, 0, 128)); }

private:
    DialogPanel* dialog_;
    bool sheet_ = false;
};

// Return in the field and the confirming button both give the trimmed text. An emptied field gives
// an empty string, which is still an answer, unlike cancelling.
class KTextPrompt final : public AnswerPanel<QString> {
public:
    KTextPrompt(QString title, QString text, QString confirm, QString hint)
        : title_(std::move(title)), text_(std::move(text)), confirm_(std::move(confirm)), hint_(std::move(hint)) {}

protected:
    View build() override {
        const ThemeSpacing& spacing = appThemeTokensOf(this).spacing;
        // What the padding loses here, contentWidth gains below: (380 + 2 sm) + 2 (lg - sm) = 380
        // + 2 lg, the same total as with the default padding.
        const double side = spacing.lg - spacing.sm;  // the field's own frame is inset
        return view<KSheetDialog>({
            .title = title_,
            .content = view<KTextField>({.text = text_,
                                         .hint = hint_,
                                         .label = title_,
                                         .framed = true,
                                         .onSubmit = [this](QString text) { answer(text.trimmed()); }})
                           .focus(field_),
            .contentWidth = 380 + 2 * spacing.sm,
            .contentPadding = Padding(side, spacing.md, side, spacing.sm),
            .actions = {view<KButton>({.label = commonMessages().cancel(),
                                       .variant = KButtonVariant::subtle,
                                       .onTap = [this] { cancel(); }}),
                        view<KButton>({.label = confirm_.isEmpty() ? commonMessages().ok() : confirm_,
                                       .onTap = [this] { answer(text_.text().trimmed()); }})},
        });
    }

private:
    QString title_;
    TextController text_;
    QString confirm_;
    QString hint_;
    FocusNode field_ = focusAtOnce(Qt::TabFocusReason);  // its text is selected
};

// The answer is the index in answers_, whatever the order of the buttons on screen. The list needs
// at least one entry, because the button for index 0 is built without a check.
class ChoicePrompt final : public AnswerPanel<int> {
public:
    ChoicePrompt(QString title, QString text, QStringList answers, KButtonVariant variant)
        : title_(std::move(title)), text_(std::move(text)), answers_(std::move(answers)), variant_(variant) {}

protected:
    View build() override {
        const auto button = [this](int index) {
            return view<KButton>({.label = answers_[index],
                                  .variant = index == 0 ? variant_ : KButtonVariant::subtle,
                                  .onTap = [this, index] { answer(index); }});
        };
        const bool three = answers_.size() > 2;
        Views buttons;
        // Adds the buttons from the last to the first, so that answer 0 ends up rightmost. Two
        // answers give 1, 0; three give 2, 0 with 1 set apart; four give 3, 2, 0 with 1 set apart.
        for (int i = int(answers_.size()) - 1; i > (three ? 1 : 0); --i) buttons.add(button(i));
        buttons.add(button(0).focus(first_));
        return view<KSheetDialog>({
            .title = title_,
            .content = view<KText>({.text = text_, .style = &TextStyleSet::bodySecondary, .maxLines = 0}),
            .actions = {std::move(buttons)},
            .aside = when(three, [&] { return button(1); }),
        });
    }

private:
    QString title_;
    QString text_;
    QStringList answers_;
    KButtonVariant variant_;
    FocusNode first_ = focusAtOnce();
};

}  // namespace

Task<> runDialog(QWidget* owner, DialogPanel* dialog) {
    auto* ground = new DialogGround(owner, dialog);
    // A QPromise can't be copied, so the callback and this coroutine share it through a pointer.
    const auto end = std::make_shared<QPromise<void>>();
    end->start();
    const QFuture<void> ended = end->future();
    // Set before open(), so that no end can come before there is someone to note it.
    ground->onEnded = [end] { end->finish(); };
    ground->open();
    co_await ended;
}

// Not a coroutine itself: the panel is made during this call, and the task of showDialog is passed
// on.
Task<std::optional<QString>> askText(QWidget* owner, QString title, QString text, QString confirm, QString hint) {
    return showDialog<KTextPrompt>(owner, std::move(title), std::move(text), std::move(confirm), std::move(hint));
}

Task<bool> askWhether(QWidget* owner, QString title, QString text, QString action, KButtonVariant variant) {
    const QStringList answers{std::move(action), commonMessages().cancel()};
    const std::optional<int> answer = co_await showDialog<ChoicePrompt>(owner, title, text, answers, variant);
    // Only index 0, the action, counts as yes. The cancel button gives 1, and Escape or a vanished
    // owner gives no value, which doesn't equal 0 either.
    co_return answer == 0;
}

Task<std::optional<int>> askChoice(QWidget* owner, QString title, QString text, QStringList answers) {
    return showDialog<ChoicePrompt>(owner, std::move(title), std::move(text), std::move(answers),
                                    KButtonVariant::primary);
}

}  // namespace quillo
