#pragma once

#include <functional>

#include <QScopeGuard>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"

namespace quillo {

class LayerViewSource;
struct EditorContext;

/// Gives a session back as it was when it goes.
using SessionRestorer = QScopeGuard<std::function<void()>>;

/// One editing session as those see it who open, save and close documents. Its listeners hear of every change
/// of the document, its selection and its view.
///
/// Another document is put into it like this:
///   const LoadingScope loading(session);
///   … wait for the file, and look at session.watch() after each wait …
///   session.resetSession();
///   … install the new document …
class EditorSession : public ChangeNotifier {
public:
    virtual ~EditorSession() = default;

    virtual EditorContext& context() = 0;
    /// The document as it is edited; the live rig's status() tells what it looks like in motion.
    virtual LayerViewSource& view() = 0;

    /// Closes the open document: nothing of it stays, in the records or in the engine. Only where it lies on disk
    /// is kept (DocumentFileState). The live preview stands still until the loading is over.
    virtual void resetSession() = 0;

    /// Shows the rig with head and gaze ahead, as files hold it, and puts aside what is only looked at, for as long as
    /// the result lives. Name the result, and keep it while a picture is taken or the document is read for a file.
    [[nodiscard]] virtual SessionRestorer putAtRest() = 0;

    /// The session in front is the active one: what plays by itself moves on, and its preview runs.
    virtual void setActive(bool active) = 0;

    /// Ends the session: frees what the engine holds for it. Nothing but its deletion may follow.
    virtual void dispose() = 0;

    /// A document is on its way: the session is shown as busy, and is not saved.
    bool isLoading() const { return loads_ > 0; }
    /// Reads as dead once the session was disposed.
    WeakGuard watch() const { return guard_.watch(); }

protected:
    virtual void onLoaded() = 0;

    LifetimeGuard guard_;

private:
    friend class LoadingScope;
    int loads_ = 0;
};

/// Marks a session as loading for as long as it lives; the session may end before.
class LoadingScope {
public:
    explicit LoadingScope(EditorSession& session) : session_(session), alive_(session.watch()) {
        if (++session_.loads_ == 1) session_.notifyListeners();
    }
    ~LoadingScope() {
        if (!alive_ || --session_.loads_ > 0) return;
        session_.onLoaded();
        session_.notifyListeners();
    }
    LoadingScope(const LoadingScope&) = delete;
    LoadingScope& operator=(const LoadingScope&) = delete;

private:
    EditorSession& session_;
    const WeakGuard alive_;
};

}  // namespace quillo
