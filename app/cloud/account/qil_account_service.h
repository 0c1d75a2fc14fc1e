#pragma once

#include <functional>

#include <QFileSystemWatcher>
#include <QUrl>

#include "app/base/change_notifier.h"
#include "app/base/signal.h"
#include "app/cloud/account/secret_file.h"
#include "app/cloud/client/qil_api_client.h"

namespace quillo {

/// A sign-in that waits for the user's word in the browser.
struct DeviceLogin {
    QString userCode{};
    QUrl verificationUri{};
    QUrl verificationUriComplete{};  // with the code in it; may be missing
    QString deviceCode{};
    std::chrono::milliseconds interval{0};
    QDateTime expiresAt{};

    /// Throws JsonError.
    static DeviceLogin read(const Json& answer);
    const QUrl& pageToOpen() const {
        return verificationUriComplete.isValid() ? verificationUriComplete : verificationUri;
    }
};

/// The cloud account that the studio is signed in with. Listeners hear when it, its handle or the sign-in under way
/// changes.
class QilAccountService final : public ChangeNotifier, public TokenStore {
public:
    struct Inputs {
        SecretFile file;
        std::function<bool(const QUrl&)> openUrl;
        QString clientVersion{};
        QString baseUrl = apiBaseUrl();
    };
    explicit QilAccountService(Inputs inputs);

    QilApiClient& api() { return api_; }

    bool isSignedIn() const { return tokens_.has_value(); }
    /// Empty while it isn't known.
    const QString& handle() const { return handle_; }

    // ---- Signing in ----

    /// Asks for a code, opens the browser and waits until the user has approved it there. True when signed in; else
    /// signInError() tells why not, unless it was cancelled. Nothing happens while another sign-in runs.
    Task<bool> signIn();
    void cancelSignIn();
    bool isSigningIn() const { return isStarting_ || pendingLogin_; }
    /// There once the service gave a code.
    const std::optional<DeviceLogin>& pendingLogin() const { return pendingLogin_; }
    const QString& signInError() const { return signInError_; }

    void signOut();
    /// Tells that the account is signed out, though nobody asked this studio for it.
    const Signal<>& wasSignedOut() const { return wasSignedOut_; }

    /// Accounts can be renamed: asks the service how this one is called now.
    Task<> refreshHandle();
    /// From whoever heard it from the service.
    void learnHandle(const QString& handle);

    const std::optional<TokenSet>& tokens() const override { return tokens_; }
    void setTokens(std::optional<TokenSet> tokens) override;
    int signInNumber() const override { return signInNumber_; }
    Task<std::shared_ptr<const void>> beginRenewal() override;

private:
    void loadAccountFile();
    void saveAccountFile();
    void watchAccountFile();
    void followAccountFile();
    void endSignIn();
    Task<DeviceLogin> startDeviceLogin();
    Task<bool> pollDeviceLogin(int number, DeviceLogin login);
    Task<QString> fetchHandle();
    bool finishLogin(QString error);

    const Inputs with_;
    std::optional<TokenSet> tokens_;
    QString handle_;
    QString formerHandle_;  // until it was renamed
    int signInNumber_ = 0;
    bool isKept_ = false;  // in the file
    QFileSystemWatcher watcher_;
    Signal<> wasSignedOut_;

    bool isStarting_ = false;
    std::optional<DeviceLogin> pendingLogin_;
    int loginNumber_ = 0;  // of the latest attempt; what an earlier one brings is dropped
    QString signInError_;

    LifetimeGuard guard_;
    QilApiClient api_;
};

}  // namespace quillo
