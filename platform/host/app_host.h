#pragma once

#include <chrono>

#include <QString>
#include <QStringList>

class QWidget;
class QWindow;

namespace quillo::platform {

class Messenger;

/// What the host program gives to the app that it runs. Everything belongs to the UI thread.
class AppHost {
public:
    /// The main window's view; panel views have the ids that "createView" answers.
    static constexpr qint64 kMainView = 0;

    virtual ~AppHost() = default;

    /// The command line without the program's name.
    virtual const QStringList& arguments() const = 0;

    /// When the program began to run.
    virtual std::chrono::steady_clock::time_point startTime() const = 0;

    /// The app's side of the method channels.
    virtual Messenger& messenger() = 0;

    /// What "createView" takes as "engineId".
    virtual qint64 engineId() const = 0;

    virtual QWindow& mainWindow() = 0;

    /// Makes a widget the whole content of a view, in place of the one before; the view owns it.
    /// False, with the widget untouched, when there is no such view.
    virtual bool setRootWidget(qint64 viewId, QWidget* root) = 0;

    /// Ends the program with exit code 1 and the reason on standard error, in one line.
    virtual void fail(const QString& reason) = 0;
};

}  // namespace quillo::platform
