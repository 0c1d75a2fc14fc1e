#pragma once

#include <memory>
#include <optional>

#include <QDateTime>
#include <QString>

#include "app/base/json.h"
#include "app/base/task.h"

namespace quillo {

/// What shows the cloud service who calls.
struct TokenSet {
    QString accessToken{};
    QString refreshToken{};
    QDateTime expiresAt{};
    QString deviceId{};

    bool operator==(const TokenSet&) const = default;
};

/// The service's answer to a sign-in or a refresh. Throws JsonError when a token is missing.
TokenSet readTokenAnswer(const Json& answer);

/// Who keeps the tokens of the signed-in account.
class TokenStore {
public:
    virtual ~TokenStore() = default;

    virtual const std::optional<TokenSet>& tokens() const = 0;
    /// Newer tokens of the same sign-in, or none when the service no longer takes them.
    virtual void setTokens(std::optional<TokenSet> tokens) = 0;
    /// Another number after each sign-in and each sign-out: what was asked for under an earlier one is nobody's
    /// business any more.
    virtual int signInNumber() const = 0;
    /// Before the tokens are renewed. Other studios may share the sign-in, and a refresh token serves once: waits while
    /// one of them renews it, and takes over what it got. They wait for as long as the result lives.
    virtual Task<std::shared_ptr<const void>> beginRenewal() { co_return std::shared_ptr<const void>(); }
};

}  // namespace quillo
