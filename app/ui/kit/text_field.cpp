/*
 * Puts a QLineEdit into a container that paints the frame around it and ties its text to whoever
 * owns it. Text from outside comes through setProps or the controller's subscription and ends in
 * showText; what the user types goes through edited to the controller and then to the callback.
 * Escape and Enter are caught in eventFilter before the input sees them. KSearchField adds a
 * button inside the input and takes over escaped and textChanged to clear the text and to show or
 * hide that button.
 */
#include "app/ui/kit/text_field.h"

#include <QEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>

#include "app/l10n/common_messages.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/toolkit_theme.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// The input proper. The field around it paints its frame.
class Input final : public QLineEdit {
public:
    // Nothing is handed to the input this way: KTextField sets its hint, font, palette and margins
    // on it directly.
    struct Props {};
    explicit Input(QWidget* parent) : QLineEdit(parent) {
        setFrame(false);
        setAttribute(Qt::WA_MacShowFocusRect, false);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    }
    void setProps(Props) {}
    // As high as its text: the field gives it room, in whatever script it is.
    QSize sizeHint() const override { return {QLineEdit::sizeHint().width(), fontMetrics().height() + 2}; }
    QSize minimumSizeHint() const override { return {20, sizeHint().height()}; }
};

}  // namespace

KTextField::KTextField(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    // The input has to be the first and only child here, as the next line takes it by its index.
    // That pointer is kept for good, so setProps must list the input under the same key again.
    arrange({.direction = Direction::Row}, {view<Input>().expand().key(0)});
    edit_ = static_cast<QLineEdit*>(child(0));
    setFocusProxy(edit_);
    edit_->installEventFilter(this);
    // textEdited comes only from the user's own edits, textChanged from setText as well. Taking
    // the first one here keeps text set by the program from being reported as typed.
    connect(edit_, &QLineEdit::textEdited, this, &KTextField::edited);
    connect(edit_, &QLineEdit::textChanged, this, [this] { textChanged(); });
    applyTheme();
}

void KTextField::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    onChanged_ = std::move(next.onChanged);
    onSubmit_ = std::move(next.onSubmit);
    onEscape_ = std::move(next.onEscape);
    endsWithEnter_ = next.endsWithEnter;
    // The comparison is with the last text handed in, not with what the input shows. If the value
    // is "A" and the user has typed "AB", another "A" changes nothing, but a "C" replaces what was
    // typed. Two controllers are equal when they share their state.
    if (text_ != next.text) {
        text_ = std::move(next.text);
        // The former listener must go: it reads a TextController out of text_, which throws once
        // text_ holds a string.
        subscription_ = {};
        if (const auto* controller = std::get_if<TextController>(&text_)) {
            subscription_ = controller->listen([this] { showText(std::get<TextController>(text_).text()); });
            showText(controller->text());
        } else {
            showText(std::get<QString>(text_));
        }
    }
    if (edit_->placeholderText() != next.hint) edit_->setPlaceholderText(next.hint);
    const QString name = next.label.isEmpty() ? next.hint : next.label;
    if (edit_->accessibleName() != name) edit_->setAccessibleName(name);
    if (edit_->inputMethodHints() != next.keyboard) edit_->setInputMethodHints(next.keyboard);

    arrange({.direction = Direction::Row, .gap = theme.spacing.xs, .padding = {next.dense ? 0 : theme.spacing.sm, 0}},
            {std::move(next.leading), view<Input>().expand().key(0), std::move(next.trailing)});
    // The views on both sides are arranged each time; only these three flags bear on the margins
    // and the painting, so the rest is skipped while they stay the same.
    if (framed_ == next.framed && hairline_ == next.hairline && dense_ == next.dense) return;
    framed_ = next.framed;
    hairline_ = next.hairline;
    dense_ = next.dense;
    applyTheme();
    refresh();
}

// The caret stays behind the same character as far as the new text allows.
void KTextField::showText(const QString& text) {
    // Typing comes back here through the controller's listener. The texts are equal then, and
    // leaving at once keeps the caret and the selection as they are.
    if (edit_->text() == text) return;
    const int caret = edit_->cursorPosition();
    edit_->setText(text);
    // setText moves the caret to the end, so it is put back: a caret at 5 stays at 5 in a longer
    // text and goes to 3 in "abc".
    edit_->setCursorPosition(std::min<int>(caret, int(text.size())));
}

void KTextField::edited(const QString& text) {
    // The controller comes first, so a callback that reads it finds the new text.
    if (auto* controller = std::get_if<TextController>(&text_)) controller->setText(text);
    onChanged_(text);
}

bool KTextField::escaped() {
    if (!onEscape_) return false;
    onEscape_();
    return true;
}

void KTextField::submit() {
    // The callback may close the panel and delete this field with it, so no member is read
    // afterwards unless the pointer still holds.
    const QPointer<KTextField> alive(this);
    onSubmit_(edit_->text());
    // The focus is left alone when the callback has already moved it elsewhere.
    if (!alive || !endsWithEnter_ || !edit_->hasFocus() || KOverlay::hasKeys()) return;
    if (focusShown_) moveFocusInOrder(window(), true);  // who came by keyboard goes on from here
    else edit_->clearFocus();
}

bool KTextField::eventFilter(QObject* object, QEvent* event) {
    if (object == edit_ && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        // When false, the key goes on to the input and from there to the widgets above.
        if (key == Qt::Key_Escape) return escaped();
        // Without a callback Enter is not used up and reaches the input as usual.
        if ((key == Qt::Key_Return || key == Qt::Key_Enter) && onSubmit_) {
            submit();
            return true;
        }
    }
    if (object == edit_ && event->type() == QEvent::FocusIn)
        focusShown_ = showsFocus(*static_cast<QFocusEvent*>(event), focusShown_);
    // The focus frame is drawn by this widget, not by the input, so a change of the input's focus
    // has to repaint it.
    if (object == edit_ && (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)) update();
    return KContainer::eventFilter(object, event);
}

void KTextField::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) applyTheme();
    KContainer::changeEvent(event);
}

void KTextField::applyTheme() {
    const ThemeTokens& theme = this->theme();
    const QFont font = text().bodyPrimary().font();
    if (edit_->font() != font) edit_->setFont(font);
    QPalette palette = buildDarkToolkitTheme(theme).palette;
    // The input would otherwise cover the box that paint draws behind it.
    palette.setColor(QPalette::Base, Qt::transparent);
    if (edit_->palette() != palette) edit_->setPalette(palette);
    const int inset = !framed_ ? 0 : dense_ ? 2 : qRound(theme.spacing.sm) - 2;  // the input has 2 of its own
    // The right margin is passed on unchanged, because KSearchField keeps room for its button
    // there.
    if (edit_->textMargins().left() != inset) edit_->setTextMargins(inset, 0, edit_->textMargins().right(), 0);
}

QSize KTextField::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {180, qRound(std::max(theme.panel.rowSmall, theme.sizes.rowCompact))};
}

void KTextField::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double line = theme.card.borderWidth;
    if (framed_) {
        const QRectF box = QRectF(edit_->geometry()).adjusted(0, 1, 0, -1);
        painter.save();
        painter.setClipRect(box);
        // The box reaches 4 pixels below the clip, so its own lower edge is cut off and the
        // straight line drawn next takes its place.
        paintBox(painter, box.adjusted(0, 0, 0, 4), theme.colors.bgInput, {}, 0, 4);
        painter.restore();
        painter.fillRect(QRectF(box.left(), box.bottom() - line, box.width(), line), theme.colors.border);
    }
    if (hairline_) painter.fillRect(QRectF(0, height() - line, width(), line), theme.colors.borderSubtle);
    if (focusShown_ && edit_->hasFocus())
        paintFocus(painter, QRectF(edit_->geometry()).adjusted(dense_ ? 0 : -3, 0, dense_ ? 0 : 3, 0), 4,
                   theme.colors.tick);
}

// The button is a child of the input, so arrange knows nothing of it and resizeEvent places it by
// hand. Hidden is the right state for the empty text at the start.
KSearchField::KSearchField(QWidget* parent) : KTextField(parent), clear_(new KIconButton(edit())) { clear_->hide(); }

void KSearchField::setProps(Props next) {
    clear_->setProps(
        {.icon = "x", .tooltip = commonMessages().clearEsc(), .size = KIconSize::small, .onTap = [this] { clear(); }});
    KTextField::setProps({
        .text = std::move(next.text),
        .hint = std::move(next.hint),
        .hairline = next.hairline,
        .leading = {view<KSizedIcon>({.icon = "search", .size = KIconSize::small, .color = theme().colors.textMuted})},
        .trailing = std::move(next.trailing),
        .onChanged = std::move(next.onChanged),
        .onSubmit = std::move(next.onSubmit),
    });
    textChanged();
}

void KSearchField::clear() {
    edit()->clear();
    // Clearing by code sends textChanged but not textEdited, so the controller and the callback
    // are told here.
    edited(QString());
}

// Stands in for the base's answer, so onEscape_ is not asked. The first Escape clears the text,
// and a second one finds it empty and goes on to those above.
bool KSearchField::escaped() {
    if (edit()->text().isEmpty()) return false;
    clear();
    return true;
}

void KSearchField::textChanged() {
    const bool shown = !edit()->text().isEmpty();
    // Goes on only when the text turns from empty to not empty or back, not at each letter.
    if (clear_->isHidden() == !shown) return;
    const int room = shown ? clear_->sizeHint().width() + 4 : 0;
    edit()->setTextMargins(edit()->textMargins().left(), 0, room, 0);
    clear_->setVisible(shown);
    // The null event means that only the button is to be placed; the base is left out.
    resizeEvent(nullptr);
}

void KSearchField::resizeEvent(QResizeEvent* event) {
    if (event) KTextField::resizeEvent(event);
    const QSize size = clear_->sizeHint();
    // The button ends 2 pixels before the input's right edge. With a width of 20 the text keeps 24
    // free, so 2 are left on its other side too.
    clear_->setGeometry(edit()->width() - size.width() - 2, (edit()->height() - size.height()) / 2, size.width(),
                        size.height());
}

}  // namespace quillo
