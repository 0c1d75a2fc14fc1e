#pragma once

#include <chrono>
#include <memory>

#include "app/base/failures.h"
#include "app/base/json.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/cloud/client/token_store.h"
#include "platform/http/http_client.h"

template <class T>
class QFuture;

namespace quillo {

/// The answer came after the user had signed out or in again, and belongs to nobody.
class SignInEndedError : public ApiError {
public:
    SignInEndedError();
};

/// Whether a call shows who is signed in, or is open to anyone.
enum class ApiCaller { account, anyone };

/// The environment's VANTOR_API_BASE_URL, else the address of the cloud service.
QString apiBaseUrl();

/// The one client of the cloud's API. Every failure of a call is an ApiError; without an answer its status is 0.
class QilApiClient {
public:
    /// Borrows the store.
    explicit QilApiClient(TokenStore& tokens, QString baseUrl = apiBaseUrl());

    /// `path` follows the base address directly and begins with "/". A null body sends none; an empty answer gives
    /// null.
    Task<Json> request(QByteArray method, QString path, Json body = {}, ApiCaller caller = ApiCaller::account);
    Task<Json> get(QString path, ApiCaller caller = ApiCaller::account);
    Task<Json> post(QString path, Json body = {}, ApiCaller caller = ApiCaller::account);
    Task<Json> patch(QString path, Json body);
    Task<Json> remove(QString path);

    /// A server-sent event stream, open and at its beginning.
    Task<std::unique_ptr<platform::HttpAnswer>> openEventStream(QString path);

    /// To an address that the service signed; it gets nothing that tells who calls. `transferTimeout` holds.
    Task<std::unique_ptr<platform::HttpAnswer>> sendToSignedUrl(platform::HttpRequest request);

    std::chrono::milliseconds requestTimeout = std::chrono::seconds(20);  // until the headers of the answer
    std::chrono::milliseconds transferTimeout = std::chrono::seconds(180);
    /// A stream that says nothing for so long may have ended unnoticed, as while the machine slept.
    std::chrono::milliseconds streamSilence = std::chrono::minutes(5);

private:
    Task<std::unique_ptr<platform::HttpAnswer>> send(platform::HttpClient& client, platform::HttpRequest request);
    Task<std::unique_ptr<platform::HttpAnswer>> sendAuthorised(platform::HttpClient& client,
                                                               platform::HttpRequest request);
    Task<bool> refreshOnce(QString refusedToken);
    Task<bool> refreshTokens();
    platform::HttpRequest requestTo(const QString& path, const QByteArray& accepted) const;
    void checkSignIn(const WeakGuard& alive, int signIn) const;

    TokenStore& tokens_;
    const QString baseUrl_;
    platform::HttpClient calls_;
    platform::HttpClient transfers_;  // slow ones don't hold up the calls
    platform::HttpClient streams_;
    std::shared_ptr<QFuture<bool>> refresh_;  // the one under way
    int refreshedSignIn_ = 0;                 // whose it is
    LifetimeGuard guard_;
};

/// An address for the log: without what lets its reader in.
QString loggableUrl(const QUrl& url);

}  // namespace quillo
