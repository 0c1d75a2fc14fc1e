/*
 * Keeps tokens in memory and gets them from the test cloud by handle, so that a test can start
 * with a signed-in user.
 */
#pragma once

// A signed-in user of the test cloud.

#include "app/cloud/client/qil_api_client.h"
#include "app/cloud/test_cloud/test_cloud.h"

namespace quillo {

/// Tokens that are kept nowhere.
class PlainTokenStore final : public TokenStore {
public:
    const std::optional<TokenSet>& tokens() const override { return tokens_; }
    void setTokens(std::optional<TokenSet> tokens) override {
        // Swapping one set for another is a renewal and keeps the number; only going from none to
        // some or back counts.
        if (tokens.has_value() != tokens_.has_value()) ++signInNumber_;
        tokens_ = std::move(tokens);
    }
    int signInNumber() const override { return signInNumber_; }

    void signIn(test_cloud::TestCloud& cloud, const std::string& handle) {
        // Signing out first makes a repeated sign-in count as a new one: the number rises by two.
        setTokens(std::nullopt);
        const std::string answer =
            cloud.with([&](test_cloud::World& world) { return world.issueTokens(handle).dump(); });
        setTokens(readTokenAnswer(parseJson(answer)));
    }

private:
    std::optional<TokenSet> tokens_;
    int signInNumber_ = 0;
};

}  // namespace quillo
