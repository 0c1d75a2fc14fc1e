#pragma once

#include <memory>
#include <optional>

#include <QPointer>

#include "app/base/task.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/container.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The frame of a dialog: a card in the middle of the window; in a narrow window a sheet at its foot.
class KSheetDialog final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        View content = {};
        double contentWidth = 380;
        std::optional<double> contentHeight = {};
        std::optional<Padding> contentPadding = {};
        Views actions = {};  // buttons at the lower right; the one that ends the work comes last
        View aside = {};     // a button apart from them, at the lower left
    };

    using KContainer::KContainer;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Dialog, .label = title_}; }

    /// Whether dialogs in a window of this size are sheets.
    static bool isSheet(const ThemeTokens& theme, const QSize& window);

protected:
    void paint(QPainter& painter) override;

private:
    QString title_;
    bool sheet_ = false;
};

/// The content of a dialog: a panel whose build() gives a KSheetDialog.
class DialogPanel : public Panel {
public:
    /// Ends the dialog without an answer, as Escape does.
    void cancel() { closeDialog(); }

    /// Where it lies in a window of this size.
    virtual QRect placeIn(const QSize& window) const;

protected:
    void closeDialog();
};

/// A dialog that gives an answer. In the panel:
///   class NewClipDialog final : public AnswerPanel<ClipSettings> { … answer(settings_); … };
/// Where it is asked:
///   const std::optional<ClipSettings> settings = co_await showDialog<NewClipDialog>(this, session_);
///   if (!settings) co_return;
template <class Answer>
class AnswerPanel : public DialogPanel {
public:
    const std::shared_ptr<std::optional<Answer>>& given() const { return answer_; }

protected:
    void answer(Answer answer) {
        *answer_ = std::move(answer);
        closeDialog();
    }

private:
    std::shared_ptr<std::optional<Answer>> answer_ = std::make_shared<std::optional<Answer>>();
};

/// Shows a dialog over the window of its owner and waits until it has ended.
Task<> runDialog(QWidget* owner, DialogPanel* dialog);

namespace detail {

template <class Answer>
Task<std::optional<Answer>> awaitAnswer(QPointer<QWidget> owner, AnswerPanel<Answer>* dialog) {
    const bool owned = owner;
    const auto answer = dialog->given();
    co_await runDialog(owner, dialog);
    if (owned && !owner) co_return std::nullopt;
    co_return std::move(*answer);
}

}  // namespace detail

/// For the control of a dialog that has the keys when it opens:  .focus(field_)  with  FocusNode field_ =
/// focusAtOnce();
FocusNode focusAtOnce(Qt::FocusReason reason = Qt::PopupFocusReason);

/// Makes a dialog, shows it and waits for its answer; the app goes on. There is none when it was cancelled
/// or when its owner has gone meanwhile, so after an answer the owner is there. Without an owner it
/// belongs to the window in use.
template <class Dialog, class... Arguments>
auto showDialog(QWidget* owner, Arguments&&... arguments) {
    return detail::awaitAnswer(QPointer<QWidget>(owner), new Dialog(std::forward<Arguments>(arguments)...));
}

/// The same for a dialog that only shows something.
template <class Dialog, class... Arguments>
void openDialog(QWidget* owner, Arguments&&... arguments) {
    spawn(runDialog(owner, new Dialog(std::forward<Arguments>(arguments)...)), "dialog");
}

/// Asks for a line of text: a name. Gives it without blanks around it.
///   const std::optional<QString> name = co_await askText(this, say.rename(), layer.name);
Task<std::optional<QString>> askText(QWidget* owner, QString title, QString text = {}, QString confirm = {},
                                     QString hint = {});

/// Asks whether to do what can't be undone; `action` is the verb on the button.
Task<bool> askWhether(QWidget* owner, QString title, QString text, QString action,
                      KButtonVariant variant = KButtonVariant::danger);

/// Asks for one of several answers, the usual one first; gives its number. The second stands apart.
Task<std::optional<int>> askChoice(QWidget* owner, QString title, QString text, QStringList answers);

}  // namespace quillo
