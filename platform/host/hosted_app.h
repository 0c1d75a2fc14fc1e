#pragma once

#include <QStringList>

namespace quillo::platform {

class AppHost;

/// What the app answers to the host program. The app's library exports one function,
///   extern "C" quillo::platform::HostedApp* quilloApp();
class HostedApp {
public:
    static constexpr const char* kEntry = "quilloApp";
    using Entry = HostedApp*();

    /// Serves the installer's call, if the arguments are one; the program then ends with exit code 0.
    /// Called first, when neither a screen nor an event loop is there.
    virtual bool handleInstallerHooks(const QStringList& arguments) = 0;

    /// Begins the start-up, which goes on in the event loop. The host outlives the app.
    virtual void start(AppHost& host) = 0;

    /// Called after the event loop and the last window have ended. False when work still runs in the
    /// background, so that the program must leave without tidying up.
    virtual bool finish() = 0;

protected:
    ~HostedApp() = default;
};

}  // namespace quillo::platform
