/*
 * A text input of several lines, kept in step with a bound text. A plain Qt editor does the
 * editing, while the area around it paints the frame, sets font and colours and watches its keys
 * and focus. Typing goes through edited() into the bound text; changes from there come back
 * through the listener set up in setProps().
 */
#include "app/ui/kit/text_area.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPlainTextEdit>

#include "app/ui/view/boxes.h"
#include "app/ui/kit/toolkit_theme.h"

namespace quillo {

namespace {

/// The input proper. The area around it paints its frame.
class Lines final : public QPlainTextEdit {
public:
    struct Props {};
    explicit Lines(QWidget* parent) : QPlainTextEdit(parent) {
        setFrameShape(QFrame::NoFrame);
        setTabChangesFocus(true);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }
    void setProps(Props) {}
    QSize minimumSizeHint() const override { return {20, 20}; }
};

}  // namespace

KTextArea::KTextArea(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    // The editor is the only child, which the cast below relies on.
    arrange({}, {view<Lines>().expand().key(0)});
    edit_ = static_cast<QPlainTextEdit*>(child(0));
    setFocusProxy(edit_);
    edit_->installEventFilter(this);
    connect(edit_, &QPlainTextEdit::textChanged, this, &KTextArea::edited);
    applyTheme();
}

void KTextArea::setProps(Props next) {
    // Compared before props_ is overwritten, or nothing would ever differ.
    const bool isSameText = props_.text == next.text;
    const bool isSameSize = props_.lines == next.lines;
    props_ = std::move(next);
    // On the first call there is no subscription yet, so the text is listened to even if it equals
    // the default.
    if (!isSameText || !subscription_) {
        const auto show = [this] {
            // setPlainText() moves the caret to the start and drops the undo history, so text that
            // came from the editor itself must not be set again.
            if (edit_->toPlainText() != props_.text.text()) edit_->setPlainText(props_.text.text());
        };
        subscription_ = props_.text.listen(show);
        show();
    }
    if (edit_->placeholderText() != props_.hint) edit_->setPlaceholderText(props_.hint);
    const QString name = props_.label.isEmpty() ? props_.hint : props_.label;
    if (edit_->accessibleName() != name) edit_->setAccessibleName(name);
    if (!isSameSize) refresh();
}

/// Cuts what is too long, as a paste may be.
void KTextArea::edited() {
    QString text = edit_->toPlainText();
    if (props_.maxLength > 0 && text.size() > props_.maxLength) {
        // Taken before the text is replaced, which resets it. With a limit of 5, a caret at 8 goes
        // to 5 and one at 3 stays.
        const int caret = std::min(edit_->textCursor().position(), props_.maxLength);
        text.truncate(props_.maxLength);
        // Otherwise setting the shortened text would call edited() again from within.
        const QSignalBlocker quiet(edit_);
        edit_->setPlainText(text);
        QTextCursor cursor = edit_->textCursor();
        cursor.setPosition(caret);
        edit_->setTextCursor(cursor);
    }
    props_.text.setText(text);
}

bool KTextArea::eventFilter(QObject* object, QEvent* event) {
    if (object == edit_ && event->type() == QEvent::KeyPress) {
        const auto* key = static_cast<QKeyEvent*>(event);
        const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
        if (isEnter && key->modifiers().testFlag(Qt::ControlModifier) && props_.onSubmit) {
            props_.onSubmit();
            // Swallows the key, so the editor doesn't see it. Without onSubmit it goes on to the
            // editor.
            return true;
        }
    }
    // The frame's colour depends on the editor's focus, so the area has to repaint along with it.
    if (object == edit_ && (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)) update();
    return KContainer::eventFilter(object, event);
}

void KTextArea::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) applyTheme();
    KContainer::changeEvent(event);
}

void KTextArea::applyTheme() {
    const ThemeTokens& theme = this->theme();
    const QFont font = text().bodyPrimary().font();
    if (edit_->font() != font) edit_->setFont(font);
    edit_->document()->setDocumentMargin(theme.spacing.sm);
    QPalette palette = buildDarkToolkitTheme(theme).palette;
    // Lets the box painted by the area show through the editor.
    palette.setColor(QPalette::Base, Qt::transparent);
    if (edit_->palette() != palette) edit_->setPalette(palette);
}

QSize KTextArea::sizeHint() const {
    // With a line spacing of 18, three lines and a margin of 8 this makes 54 + 18 = 72.
    return {180, edit_->fontMetrics().lineSpacing() * props_.lines + qRound(2 * theme().spacing.sm + 2)};
}

void KTextArea::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    paintBox(painter, rect(), theme.colors.bgInput, edit_->hasFocus() ? theme.colors.tick : theme.colors.border, theme.card.borderWidth, 4);
}

}  // namespace quillo
