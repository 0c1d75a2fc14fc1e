#pragma once

#include <QPointer>
#include <QWidget>

#include "app/ui/kit/scopes.h"
#include "app/ui/view/callback.h"

namespace quillo {

/// Lies over a whole window and holds what floats there: a menu, a dialog. The controls behind it rest,
/// pointer, keys and Tab belong to it. It ends with the control that opened it and with its window, and gives the focus
/// back.
class KOverlay : public QWidget {
    Q_OBJECT

public:
    /// Without an owner it belongs to the window in use. Shown by open().
    explicit KOverlay(QWidget* owner);
    ~KOverlay() override;

    void open();
    /// Ends it. Safe to be called more than once, and by what lies in it.
    void dismiss();
    bool isOpen() const { return open_; }

    /// Whether all keys belong to an open menu or dialog, or to a control that asked for them: none of them
    /// is a shortcut then.
    static bool hasKeys();

    /// Called once when it ends, in whatever way.
    Callback<void()> onEnded;

protected:
    /// Gives the content its place in the overlay.
    virtual void arrange() = 0;

    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void endWithOwner();

    KOverlayOwnerScope scope_;
    QPointer<QWidget> focusBefore_;
    bool open_ = false;
};

/// While it has the focus and holds the keys, a control gets every key: also Tab and shortcuts.
void holdKeys(QWidget* control, bool hold);

/// What has no owner in this window is asked and told in another one.
void keepForAudience(QWidget* window);
/// The window that the artist is working in; null when there is none.
QWidget* windowInUse();

}  // namespace quillo
