/*
 * Sends calls to the cloud service and turns what goes wrong into ApiErrors. The short calls all
 * lead to request(), which sends with or without the account's token and reads the answer as JSON;
 * event streams and signed addresses have their own ways in, with their own clients and time
 * limits. A 401 leads sendAuthorised() to refreshOnce(), where calls that wait share one renewal.
 * During a co_await this client may be destroyed or someone else may sign in, so a WeakGuard and
 * the sign-in number are taken before it and compared after it.
 */
#include "app/cloud/client/qil_api_client.h"

#include <QCoroFuture>
#include <QFuture>
#include <QPromise>

#include "app/base/log.h"
#include "app/cloud/client/api_address.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/app_localizations.h"
#include "app/l10n/common_messages.h"

namespace quillo {

namespace {

/// "0:00:20.000000"
QString durationText(std::chrono::milliseconds time) {
    // 83,450 ms becomes "0:01:23.450000": the last group is milliseconds written as microseconds.
    const qint64 all = time.count();
    return QStringLiteral("%1:%2:%3.%4")
        .arg(all / 3'600'000)
        .arg(all / 60'000 % 60, 2, 10, QLatin1Char('0'))
        .arg(all / 1000 % 60, 2, 10, QLatin1Char('0'))
        .arg(all % 1000 * 1000, 6, 10, QLatin1Char('0'));
}

[[noreturn]] void throwUnreachable() { throw ApiError(0, accountMessages().cantReachQuilloCheckYourConnectionAnd()); }

// Takes the service's "detail", as it is when it's a string and as JSON text otherwise. Without
// one, or with null, the whole body is the message.
QString detailOf(const Json& answer, const QByteArray& body) {
    if (answer.is_object())
        if (const auto detail = answer.find("detail"); detail != answer.end() && !detail->is_null())
            return detail->is_string() ? detail->get<QString>() : QString::fromUtf8(jsonText(*detail));
    return QString::fromUtf8(body);
}

}  // namespace

// Being an ApiError, it is handled wherever those are; its own type lets an upload see that no
// further call makes sense.
SignInEndedError::SignInEndedError() : ApiError(401, accountMessages().notSignedInSentence()) {}

QString builtInApiUrl() { return QStringLiteral("https://cloud.quillo.example/api/v1"); }

QString apiBaseUrl() {
    const QString chosen = qEnvironmentVariable("VANTOR_API_BASE_URL");
    return chosen.isEmpty() ? builtInApiUrl() : chosen;
}

// Leaves out what may grant access: the query with its signature, user names and passwords, and
// whatever follows the shared path.
QString loggableUrl(const QUrl& url) {
    QString text = url.toString(QUrl::RemoveQuery | QUrl::RemoveFragment | QUrl::RemoveUserInfo);
    const QString shared = QStringLiteral("/mocap/shared/");
    if (const qsizetype at = text.indexOf(shared); at >= 0) text.truncate(at + shared.size());
    return text;
}

QilApiClient::QilApiClient(TokenStore& tokens, QString baseUrl) : tokens_(tokens), baseUrl_(std::move(baseUrl)) {}

// ---- Calls ----

Task<Json> QilApiClient::get(QString path, ApiCaller caller) { return request("GET", std::move(path), {}, caller); }
Task<Json> QilApiClient::post(QString path, Json body, ApiCaller caller) {
    return request("POST", std::move(path), std::move(body), caller);
}
Task<Json> QilApiClient::patch(QString path, Json body) { return request("PATCH", std::move(path), std::move(body)); }
Task<Json> QilApiClient::remove(QString path) { return request("DELETE", std::move(path)); }

Task<Json> QilApiClient::request(QByteArray method, QString path, Json body, ApiCaller caller) {
    const WeakGuard alive = guard_.watch();
    const int signIn = tokens_.signInNumber();
    // apiPath() gives an empty path for an id that can't be placed, and such a call ends here,
    // unsent.
    if (!path.startsWith(QLatin1Char('/'))) throw ApiError(0, commonMessages().thatDidNotWorkSentence());
    platform::HttpRequest call = requestTo(path, "application/json");
    const QUrl url = call.url;
    call.method = method;
    // Null stands for no body, as with GET and DELETE.
    if (!body.is_null()) {
        call.headers.emplace_back("Content-Type", "application/json");
        call.body = jsonText(body);
    }
    const bool isAuthorised = caller == ApiCaller::account;
    std::unique_ptr<platform::HttpAnswer> answer;
    if (isAuthorised) answer = co_await sendAuthorised(calls_, call);
    else answer = co_await send(calls_, call);

    QByteArray text;
    bool isWhole = true;
    // A body that breaks off is only noted here, because an ended sign-in has to be reported
    // before a lost connection.
    try {
        text = co_await answer->readAll();
    } catch (const platform::HttpError& error) {
        logLine("QilApiClient",
                QStringLiteral("%1 failed (%2)").arg(loggableUrl(url), QString::fromUtf8(error.what())));
        isWhole = false;
    }
    // A 401 skips this check: a refused renewal may just have dropped the tokens, and the caller
    // should still get the service's answer.
    if (isAuthorised && answer->status() != 401) checkSignIn(alive, signIn);
    if (!isWhole) throwUnreachable();

    Json json;
    try {
        // An empty body leaves the result null. Parsing comes before the status check, so a web
        // page sent with a 502 is reported as not being JSON, with its 502.
        if (!text.isEmpty()) json = parseJson(text);
    } catch (const JsonError&) {
        throw ApiError(answer->status(), QStringLiteral("Not a JSON response from %1.").arg(loggableUrl(url)));
    }
    if (!answer->isSuccess()) throw ApiError(answer->status(), detailOf(json, text));
    co_return json;
}

Task<std::unique_ptr<platform::HttpAnswer>> QilApiClient::openEventStream(QString path) {
    platform::HttpRequest call = requestTo(path, "text/event-stream");
    // A stream may stay open for long, so how long it may be silent is limited separately.
    call.longestSilence = streamSilence;
    auto answer = co_await sendAuthorised(streams_, call);
    if (!answer->isSuccess()) throw ApiError(answer->status(), QStringLiteral("stream refused"));
    co_return answer;
}

// The address carries its own permission, so no token is added. The sign-in is compared all the
// same, so a transfer begun under one account doesn't go on under the next.
Task<std::unique_ptr<platform::HttpAnswer>> QilApiClient::sendToSignedUrl(platform::HttpRequest request) {
    const WeakGuard alive = guard_.watch();
    const int signIn = tokens_.signInNumber();
    request.patience = transferTimeout;
    auto answer = co_await send(transfers_, request);
    checkSignIn(alive, signIn);
    co_return answer;
}

// ---- Sending ----

platform::HttpRequest QilApiClient::requestTo(const QString& path, const QByteArray& accepted) const {
    // Locale names such as "de_AT" become "de-AT", the form the header uses.
    const QByteArray language = currentMessages().localeName().replace(QLatin1Char('_'), QLatin1Char('-')).toLatin1();
    return {.url = QUrl(baseUrl_ + path),
            .headers = {{"Accept", accepted}, {"Accept-Language", language}},
            .patience = requestTimeout};
}

Task<std::unique_ptr<platform::HttpAnswer>> QilApiClient::send(platform::HttpClient& client,
                                                               platform::HttpRequest request) {
    const QString url = loggableUrl(request.url);
    const std::chrono::milliseconds patience = request.patience;
    const WeakGuard alive = guard_.watch();
    try {
        co_return co_await client.send(request);
    } catch (const platform::HttpError& error) {
        logLine("QilApiClient", error.timedOut()
                                    ? QStringLiteral("no answer from %1 in %2").arg(url, durationText(patience))
                                    : QStringLiteral("%1 failed (%2)").arg(url, QString::fromUtf8(error.what())));
    }
    // Destroying the client also breaks off its requests, which must not look like a lost
    // connection.
    if (!alive) throw SignInEndedError();
    throwUnreachable();
}

/// Shows who calls. When the service no longer takes the token, tries once more with a new one.
Task<std::unique_ptr<platform::HttpAnswer>> QilApiClient::sendAuthorised(platform::HttpClient& client,
                                                                         platform::HttpRequest request) {
    const WeakGuard alive = guard_.watch();
    const int signIn = tokens_.signInNumber();
    request.hasCredentials = true;
    // Two rounds at most: a second 401 goes to the caller as it is.
    for (bool isRetry = false;; isRetry = true) {
        if (!tokens_.tokens()) throw ApiError(401, accountMessages().notSignedInSentence());
        // Copied, because refreshOnce() needs to know which token was refused even if another has
        // taken its place meanwhile.
        const QString token = tokens_.tokens()->accessToken;
        // Each round starts from the unsigned request, so the retry doesn't carry two
        // Authorization headers.
        platform::HttpRequest signedRequest = request;
        signedRequest.headers.emplace_back("Authorization", "Bearer " + token.toUtf8());
        auto answer = co_await send(client, signedRequest);
        checkSignIn(alive, signIn);
        if (answer->status() != 401 || isRetry) co_return answer;
        const bool isRefreshed = co_await refreshOnce(token);
        if (!isRefreshed) co_return answer;
        checkSignIn(alive, signIn);
    }
}

void QilApiClient::checkSignIn(const WeakGuard& alive, int signIn) const {
    // The guard has to be asked first: `tokens_` may only be read while the client lives.
    if (!alive || tokens_.signInNumber() != signIn) throw SignInEndedError();
}

// ---- New tokens ----

/// Whoever meets a refused token meanwhile waits for the same refresh.
Task<bool> QilApiClient::refreshOnce(QString refusedToken) {
    if (!tokens_.tokens()) co_return false;
    if (tokens_.tokens()->accessToken != refusedToken)
        co_return true;  // it was renewed while the refusal was on its way
    // A renewal that began under an earlier sign-in isn't joined, since its result says nothing
    // about these tokens.
    if (refresh_ && refreshedSignIn_ == tokens_.signInNumber()) {
        // A copy, which stays valid when `refresh_` is cleared or replaced during the wait.
        const QFuture<bool> running = *refresh_;
        co_return co_await running;
    }
    QPromise<bool> promise;
    promise.start();
    // The pointer also tells this renewal from a later one, which the comparison further down
    // relies on.
    const auto mine = std::make_shared<QFuture<bool>>(promise.future());
    refresh_ = mine;
    refreshedSignIn_ = tokens_.signInNumber();
    const WeakGuard alive = guard_.watch();
    bool isRefreshed = false;
    std::exception_ptr error;
    try {
        isRefreshed = co_await refreshTokens();
    } catch (...) {
        // Held back until those who wait have been told; it is thrown again at the end.
        error = std::current_exception();
    }
    // Cleared before the promise finishes, so that nobody joins a renewal that is over. If another
    // sign-in has put its own here, that one stays.
    if (alive && refresh_ == mine) refresh_ = nullptr;
    if (error) promise.setException(error);
    else promise.addResult(isRefreshed);
    promise.finish();
    if (error) std::rethrow_exception(error);
    co_return isRefreshed;
}

Task<bool> QilApiClient::refreshTokens() {
    const WeakGuard alive = guard_.watch();
    const int signIn = tokens_.signInNumber();
    const QString refused = tokens_.tokens()->accessToken;
    // Held until this coroutine ends, so the turn covers both the request and the storing of its
    // result.
    const std::shared_ptr<const void> turn = co_await tokens_.beginRenewal();
    if (!alive || tokens_.signInNumber() != signIn) co_return false;
    // Read again after the wait, during which the tokens may have been renewed elsewhere.
    const TokenSet current = *tokens_.tokens();
    if (current.accessToken != refused && current.expiresAt > QDateTime::currentDateTime())
        co_return true;  // another studio renewed it
    const Json body{{"refresh_token", current.refreshToken}};
    const QString path = QStringLiteral("/auth/token/refresh");
    bool isRefused = false;
    try {
        // Sent without the access token. A 401 here therefore can't start another renewal and wait
        // for itself.
        const Json answer = co_await post(path, body, ApiCaller::anyone);
        // Tokens of an earlier sign-in must not overwrite those of the present one.
        if (!alive || tokens_.signInNumber() != signIn) co_return false;
        tokens_.setTokens(readTokenAnswer(answer));
        co_return true;
    } catch (const ApiError& error) {
        // Only these say that the refresh token itself is refused. After a 503 or a lost
        // connection the tokens stay, and a later call can try again.
        isRefused = error.status() == 400 || error.status() == 401 || error.status() == 403;
    }
    // From here on calls fail as not signed in, without being sent.
    if (isRefused && alive && tokens_.signInNumber() == signIn) tokens_.setTokens(std::nullopt);
    co_return false;
}

}  // namespace quillo
