/*
 * Keeps the account's tokens and handle in memory and in a file that the user's studios share, and
 * signs in by device code. What this studio changes goes out through saveAccountFile(); what
 * another changes comes in through the watcher and followAccountFile(). signIn() gets a code,
 * opens the page and leaves the rest to pollDeviceLogin(). Much can change during a co_await, so
 * coroutines compare counters afterwards: loginNumber_ rises with each attempt and cancellation,
 * signInNumber_ when somebody signs in or out. A WeakGuard tells them whether the service still
 * exists.
 */
#include "app/cloud/account/qil_account_service.h"

#include <QCoroTimer>
#include <QDeadlineTimer>
#include <QSysInfo>

#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/cloud/client/cloud_error_text.h"
#include "app/l10n/account_messages.h"

namespace quillo {

namespace {

using namespace std::chrono_literals;

constexpr const char* kFormerHandle = "former_handle";  // tells other studios that the account has a new name

Json writeTokenJson(const TokenSet& tokens) {
    return {{"access_token", tokens.accessToken},
            {"refresh_token", tokens.refreshToken},
            {"expires_at", tokens.expiresAt.toString(Qt::ISODateWithMs)},
            {"device_id", tokens.deviceId}};
}

TokenSet readTokenJson(const Json& json) {
    const JsonRecord record(json);
    const QDateTime expiresAt = QDateTime::fromString(record.get<QString>("expires_at"), Qt::ISODateWithMs);
    if (!expiresAt.isValid()) throw JsonError(QStringLiteral("\"expires_at\" is no time"));
    return {record.get<QString>("access_token"), record.get<QString>("refresh_token"), expiresAt,
            record.get<QString>("device_id")};
}

// Fractions are cut off: 2.9 becomes 2 s.
std::chrono::seconds secondsOf(const JsonRecord& record, const char* key) {
    return std::chrono::seconds(qint64(record.get<double>(key)));
}

}  // namespace

DeviceLogin DeviceLogin::read(const Json& answer) {
    const JsonRecord record(answer);
    DeviceLogin login{.userCode = record.get<QString>("user_code"),
                      .verificationUri = QUrl(record.get<QString>("verification_uri")),
                      .deviceCode = record.get<QString>("device_code"),
                      .interval = secondsOf(record, "interval"),
                      .expiresAt = QDateTime::currentDateTime().addSecs(secondsOf(record, "expires_in").count())};
    // A missing or null value leaves this URL invalid, and pageToOpen() falls back to
    // verificationUri.
    if (const Json* complete = record.value("verification_uri_complete"); complete && complete->is_string())
        login.verificationUriComplete = QUrl(complete->get<QString>());
    return login;
}

QilAccountService::QilAccountService(Inputs inputs) : with_(std::move(inputs)), api_(*this, with_.baseUrl) {
    QObject::connect(&watcher_, &QFileSystemWatcher::fileChanged, &watcher_, guarded("QilAccountService", [this] {
                         watchAccountFile();  // first, so that no change is missed
                         followAccountFile();
                     }));
    loadAccountFile();
}

// ---- The account and its file ----

void QilAccountService::setTokens(std::optional<TokenSet> tokens) {
    if (!tokens) {
        signOut();
        return wasSignedOut_.notify();
    }
    // A renewal keeps the number, so that work under way, such as refreshHandle(), stays valid;
    // only tokens that come while signed out count as a new sign-in.
    if (!tokens_) ++signInNumber_;
    tokens_ = std::move(tokens);
    saveAccountFile();
    notifyListeners();
}

void QilAccountService::signOut() {
    endSignIn();
    // With tokens_ gone this removes the file, which is how the other studios learn of it.
    saveAccountFile();
}

/// What the file says is left to whoever wrote it.
void QilAccountService::endSignIn() {
    ++signInNumber_;
    tokens_.reset();
    handle_.clear();
    formerHandle_.clear();
    notifyListeners();
}

void QilAccountService::loadAccountFile() {
    const std::optional<Json> json = with_.file.read();
    if (!json) return;
    try {
        const JsonRecord record(*json);
        tokens_ = readTokenJson(record.get<Json>("tokens"));
        handle_ = record.get<QString>("handle", QString());
        formerHandle_ = record.get<QString>(kFormerHandle, QString());
        isKept_ = true;
        if (with_.file.needsUpgrade()) saveAccountFile();
        watchAccountFile();
    } catch (...) {
        // The tokens may have been read before a later field failed; half an account must not
        // stay.
        tokens_.reset();
        handle_.clear();
        logLine("QilAccountService", QStringLiteral("account file unreadable (%1)").arg(currentErrorText()));
    }
}

void QilAccountService::saveAccountFile() {
    // Stays false when writing fails: the tokens then live in memory only, and followAccountFile()
    // ignores whatever the file still says.
    isKept_ = false;
    try {
        if (!tokens_) return with_.file.remove();
        Json kept{{"tokens", writeTokenJson(*tokens_)}, {"handle", handle_.isEmpty() ? Json() : Json(handle_)}};
        if (!formerHandle_.isEmpty()) kept[kFormerHandle] = formerHandle_;
        with_.file.write(kept);
        isKept_ = true;
        watchAccountFile();
    } catch (...) {
        logLine("QilAccountService", QStringLiteral("could not write account file (%1)").arg(currentErrorText()));
    }
}

Task<std::shared_ptr<const void>> QilAccountService::beginRenewal() {
    const WeakGuard alive = guard_.watch();
    // A copy, as the service may be gone while the loop below sleeps. With a requestTimeout of 10
    // s the loop gives up after 15 s; the pointer returned then holds no lock, but isn't null.
    const SecretFile file = with_.file;
    std::optional<platform::FileLock> lock = file.tryLock();
    // Somebody else may lock files for reasons of their own.
    for (const QDeadlineTimer patience(api_.requestTimeout + 5s); !lock && !patience.hasExpired();
         lock = file.tryLock())
        co_await QCoro::sleepFor(50ms);
    // Whoever had the lock before may have renewed already, so newer tokens are taken over before
    // the caller goes on.
    if (alive) followAccountFile();
    const std::shared_ptr<const void> turn = std::make_shared<const std::optional<platform::FileLock>>(lock);
    co_return turn;
}

/// A watch belongs to a file, not to its name: it ends when another file takes the name.
void QilAccountService::watchAccountFile() {
    watcher_.removePath(with_.file.path());
    if (isKept_ && QFile::exists(with_.file.path())) watcher_.addPath(with_.file.path());
}

/// Other studios of this user share the file: takes over newer tokens and a new name, and signs out with them or when
/// somebody else signed in.
void QilAccountService::followAccountFile() {
    if (!tokens_ || !isKept_) return;
    // A file that exists but can't be read leaves this false, so damage doesn't sign anyone out.
    bool isOver = !QFile::exists(with_.file.path());
    if (const std::optional<Json> json = with_.file.read()) {
        try {
            const JsonRecord record(*json);
            const TokenSet kept = readTokenJson(record.get<Json>("tokens"));
            const QString handle = record.get<QString>("handle", QString());
            if (handle_.isEmpty() || handle.isEmpty()) return;
            // Say this studio knows "mira". A file with handle "miranda" and former_handle "mira"
            // is a rename; one with "theo" ends the sign-in. Once this studio has become
            // "miranda", a file that says "mira" again is late if its device ID is the same, and
            // the sign-in stays.
            const bool isRenamed = record.get<QString>(kFormerHandle, QString()) == handle_;
            // A studio that hadn't heard of the new name yet; somebody else can have the former one by now.
            const bool isLate = handle == formerHandle_ && kept.deviceId == tokens_->deviceId;
            isOver = handle != handle_ && !isRenamed && !isLate;
            // Only a later expiry wins, so older tokens from a late studio are not taken over.
            // Listeners aren't told of new tokens alone.
            if (!isOver && kept.expiresAt > tokens_->expiresAt) tokens_ = kept;
            if (isRenamed) {
                formerHandle_ = std::exchange(handle_, handle);
                notifyListeners();
            }
        } catch (...) {
            logLine("QilAccountService", QStringLiteral("account file unreadable (%1)").arg(currentErrorText()));
        }
    }
    if (!isOver) return;
    // The file is gone or somebody else's by now. Hence endSignIn() and not signOut(), which would
    // remove it.
    isKept_ = false;
    endSignIn();
    wasSignedOut_.notify();
}

Task<> QilAccountService::refreshHandle() {
    if (!isSignedIn()) co_return;
    const WeakGuard alive = guard_.watch();
    // Somebody else may be signed in by the time the answer comes; the name would then belong to
    // the former account.
    const int signIn = signInNumber_;
    const QString handle = co_await fetchHandle();
    if (alive && signInNumber_ == signIn) learnHandle(handle);
}

/// Empty when the service doesn't tell.
Task<QString> QilAccountService::fetchHandle() {
    try {
        const QString path = QStringLiteral("/users/me");
        const Json me = co_await api_.get(path);
        const JsonRecord record(me);
        co_return record.get<QString>("handle", record.get<QString>("name", QString()));
    } catch (...) {
        logLine("QilAccountService", QStringLiteral("/users/me failed (%1)").arg(currentErrorText()));
    }
    co_return QString();
}

void QilAccountService::learnHandle(const QString& handle) {
    if (!isSignedIn() || handle.isEmpty() || handle == handle_) return;
    followAccountFile();  // its tokens may be newer
    // Saving below writes this studio's tokens over the file's, hence the look at the file first.
    // That look may have signed out or brought the new name, so both are checked again.
    if (!isSignedIn() || handle == handle_) return;
    formerHandle_ = std::exchange(handle_, handle);
    saveAccountFile();
    notifyListeners();
}

// ---- Signing in ----

Task<bool> QilAccountService::signIn() {
    if (isSignedIn() || isSigningIn()) co_return false;
    const WeakGuard alive = guard_.watch();
    const int number = ++loginNumber_;
    isStarting_ = true;
    signInError_.clear();
    notifyListeners();

    std::optional<DeviceLogin> login;
    QString error;
    try {
        login = co_await startDeviceLogin();
    } catch (...) {
        error = cloudErrorText();
    }
    // A cancelled or overtaken attempt leaves the state alone, since it may belong to a newer one
    // by now.
    if (!alive || loginNumber_ != number) co_return false;
    isStarting_ = false;
    if (!login) co_return finishLogin(error);

    pendingLogin_ = login;
    notifyListeners();
    // Failing to open the page doesn't end the attempt: pendingLogin() has the code and address,
    // so the user can still approve by hand.
    if (!with_.openUrl(login->pageToOpen())) logLine("QilAccountService", "could not open browser");
    co_return co_await pollDeviceLogin(number, *login);
}

Task<DeviceLogin> QilAccountService::startDeviceLogin() {
    // The service knows the studio under this platform, whatever it runs on.
    const Json body{
        {"name", QSysInfo::machineHostName()}, {"platform", "windows"}, {"client_version", with_.clientVersion}};
    const QString path = QStringLiteral("/auth/device/start");
    const Json answer = co_await api_.post(path, body, ApiCaller::anyone);
    co_return DeviceLogin::read(answer);
}

Task<bool> QilAccountService::pollDeviceLogin(int number, DeviceLogin login) {
    const WeakGuard alive = guard_.watch();
    const Json body{{"device_code", login.deviceCode}};
    const QString path = QStringLiteral("/auth/device/token");
    while (true) {
        if (QDateTime::currentDateTime() > login.expiresAt)
            co_return finishLogin(accountMessages().theSignInCodeExpired());
        std::optional<TokenSet> tokens;
        QString error;
        bool isPending = false;
        try {
            const Json answer = co_await api_.post(path, body, ApiCaller::anyone);
            tokens = readTokenAnswer(answer);
        } catch (const ApiError& failure) {
            // 428 stands for a user who hasn't answered yet. The error text set along with it is
            // not used, as the loop goes on.
            isPending = failure.status() == 428;
            error = failure.status() == 0     ? failure.message()
                    : failure.status() == 403 ? accountMessages().signInWasDenied()
                                              : accountMessages().signInFailedError(failure.message());
        } catch (...) {
            error = cloudErrorText();
        }
        if (!alive || loginNumber_ != number) co_return false;
        if (isPending) {
            co_await QCoro::sleepFor(login.interval);
            if (!alive || loginNumber_ != number) co_return false;
            continue;
        }
        if (!tokens) co_return finishLogin(error);

        // Set first, because /users/me is asked with these tokens, but not saved until the request
        // for the name is over.
        tokens_ = tokens;
        const int signIn = ++signInNumber_;
        const QString handle = co_await fetchHandle();
        if (!alive) co_return false;
        if (loginNumber_ != number) {  // cancelled in the last moment
            // Only while the tokens are still this attempt's; a newer sign-in must not be ended
            // here.
            if (signInNumber_ == signIn) signOut();
            co_return false;
        }
        // Gives false without an error text, as signing out was no failure.
        if (signInNumber_ != signIn) co_return finishLogin({});  // signed out already
        handle_ = handle;
        saveAccountFile();
        co_return finishLogin({});
    }
}

bool QilAccountService::finishLogin(QString error) {
    pendingLogin_.reset();
    signInError_ = std::move(error);
    notifyListeners();
    return signInError_.isEmpty() && isSignedIn();
}

void QilAccountService::cancelSignIn() {
    if (!isSigningIn()) return;
    // The coroutine isn't stopped; it finds the number changed after its co_await and returns
    // false.
    ++loginNumber_;
    isStarting_ = false;
    pendingLogin_.reset();
    notifyListeners();
}

}  // namespace quillo
