/*
 * Brings Enter, leaving the field and Escape together in finish(), which reports the text. The
 * first of them sets finished_, and typing or a new focus clears it, so Enter followed by leaving
 * reports once. value_ is the text that a change is measured against.
 */
#include "app/ui/kit/commit_on_leave_field.h"

#include <QEvent>
#include <QFontDatabase>
#include <QLineEdit>

namespace quillo {

CommitOnLeaveField::CommitOnLeaveField(QWidget* parent) : KTextField(parent) {
    // Qt sends textEdited for the user's edits only, so setText() doesn't open a finished edit
    // again.
    connect(edit(), &QLineEdit::textEdited, this, [this] { finished_ = false; });
}

void CommitOnLeaveField::setProps(Props next) {
    value_ = next.value;
    onCommit_ = std::move(next.onCommit);
    onDone_ = std::move(next.onDone);
    KTextField::setProps({.text = std::move(next.value),
                          .hint = std::move(next.hint),
                          .label = std::move(next.label),
                          .framed = next.framed,
                          .dense = true,
                          .onSubmit = [this](QString text) { finish(std::move(text)); },
                          .endsWithEnter = !onDone_});
    // With the focus, an empty field may be halfway through an edit and is left alone.
    const bool isBlank = !edit()->hasFocus() && edit()->text().trimmed().isEmpty();
    if (isBlank) edit()->setText(value_);  // nothing was typed, and that was refused
    if (std::exchange(monospace_, next.monospace) != next.monospace) applyFont();
}

// Its callbacks may end the field, so they come last.
void CommitOnLeaveField::finish(QString text) {
    if (std::exchange(finished_, true)) return;
    // Copies, because a callback may delete the field or replace its callbacks; no member is
    // touched once commit() has run.
    const auto commit = onCommit_;
    const auto done = onDone_;
    if (std::exchange(value_, text) != text) commit(text);
    done(text);
}

bool CommitOnLeaveField::escaped() {
    const bool changed = edit()->text() != value_;
    // With nothing to put back and nobody waiting for onDone_, the key counts as unused.
    if (!changed && !onDone_) return false;
    edit()->setText(value_);
    // The text equals value_ here, so only onDone_ is called, never onCommit_.
    finish(value_);
    return true;
}

bool CommitOnLeaveField::eventFilter(QObject* object, QEvent* event) {
    if (object == edit() && event->type() == QEvent::FocusIn) finished_ = false;
    // A menu of the field's own, or another window, isn't the end of typing.
    if (object == edit() && event->type() == QEvent::FocusOut &&
        static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason) {
        // The base goes first and its answer is kept in a local, as finish() may end the field.
        const bool used = KTextField::eventFilter(object, event);
        finish(edit()->text());
        return used;
    }
    return KTextField::eventFilter(object, event);
}

void CommitOnLeaveField::changeEvent(QEvent* event) {
    KTextField::changeEvent(event);
    if (event->type() == QEvent::StyleChange) applyFont();
}

void CommitOnLeaveField::applyFont() {
    if (!monospace_) return;
    QFont font = text().bodyPrimary().font();
    font.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
    if (edit()->font() != font) edit()->setFont(font);
}

}  // namespace quillo
