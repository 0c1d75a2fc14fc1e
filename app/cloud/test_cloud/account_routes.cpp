/*
 * Keeps the accounts, tokens and sign-ins of the test cloud in memory and answers the routes for
 * them. A sign-in goes from the start route, which leaves a pending entry, through answerSignIn(),
 * which approves or denies it, to the token route, which hands out tokens once. Accounts are kept
 * under the lowercase handle and tokens point to that same key, so handles are lowered before they
 * are compared. Deleting an account takes its tokens with it.
 */
#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

void World::addUser(const std::string& handle, const Json& fields) {
    Json user{{"name", handle},
              {"is_email_verified", true},
              {"id", newId("user")},
              {"email", handle + "@example.org"},
              {"handle", handle},
              {"display_name", nullptr},
              {"role", "artist"},
              {"bio", nullptr},
              {"connect_code", "CODE-" + handle},
              {"directory_listed", true},
              {"accepts_deliveries_from", "anyone"},
              {"is_verified", false},
              {"date_joined", now()}};
    // The caller's fields win over the defaults. A display_name without a name sets both:
    // {"display_name": "Mira Stone"} gives the name "Mira Stone" instead of the handle.
    user.update(fields);
    if (!fields.contains("name") && user["display_name"].is_string()) user["name"] = user["display_name"];
    users_[lowered(handle)] = std::move(user);
}

Json& World::user(const std::string& handle) {
    const auto found = users_.find(lowered(handle));
    if (found == users_.end()) throw Refusal(404, "There is nobody called @" + handle + ".");
    return found->second;
}

// An account that was deleted still gets a card, so lists that name it can be shown. The email and
// the connect code are left out.
Json World::card(const std::string& handle) {
    const auto found = users_.find(lowered(handle));
    if (found == users_.end()) return {{"name", "Closed account"}, {"handle", handle}};
    Json card;
    for (const char* key : {"name", "id", "handle", "display_name", "role", "bio", "is_verified"})
        card[key] = found->second[key];
    return card;
}

Json World::cardOrNull(const Json& handle) { return handle.is_string() ? card(handle) : Json(); }

// ---- Tokens ----

Json World::issueTokens(const std::string& handle) {
    const std::string number = std::to_string(++counter_);
    const std::string key = lowered(handle);
    accessTokens_["access-" + number] = key;
    refreshTokens_["refresh-" + number] = key;
    // The lifetime is only told: accessTokens_ holds no time, and userOf() accepts a token until
    // it is taken out.
    return {{"access_token", "access-" + number},
            {"refresh_token", "refresh-" + number},
            {"expires_in", 3600.5},
            {"device_id", 7}};
}

std::string World::userOf(const std::string& access) const {
    const auto found = accessTokens_.find(access);
    // The empty text stands for nobody: a token that is unknown, or one whose account is gone.
    return found == accessTokens_.end() || !users_.contains(found->second) ? std::string() : found->second;
}

void World::refuseAccessTokens(const std::string& handle) {
    // The refresh tokens stay, so the app can get a new pair without another sign-in.
    std::erase_if(accessTokens_, [&](const auto& token) { return token.second == lowered(handle); });
}

void World::refuseAllTokens(const std::string& handle) {
    refuseAccessTokens(handle);
    std::erase_if(refreshTokens_, [&](const auto& token) { return token.second == lowered(handle); });
}

void World::answerSignIn(const std::string& userCode, const std::string& handle, bool approved) {
    for (auto& [code, signIn] : signIns_) {
        if (signIn["user_code"] != userCode) continue;
        // user() throws for an unknown handle before anything is changed, so the sign-in stays
        // pending. A denial needs no account and may come with an empty handle.
        if (approved) user(handle);
        signIn["state"] = approved ? "approved" : "denied";
        signIn["handle"] = handle;
        return;
    }
    throw Refusal(404, "There is no such code.");
}

void World::addAccountRoutes() {
    on("POST", "/auth/device/start", [this](const Call& call) {
        for (const char* key : {"name", "platform", "client_version"}) call.text(key);
        const std::string number = std::to_string(++counter_);
        // min() keeps the subtraction from going below zero: "12" gives QUIL-0012, "12345" gives
        // QUIL-12345 with no zeros.
        const std::string userCode = "QUIL-" + std::string(4 - std::min<std::size_t>(4, number.size()), '0') + number;
        signIns_["device-" + number] = {{"user_code", userCode}, {"state", "pending"}};
        return Json{{"device_code", "device-" + number},
                    {"user_code", userCode},
                    {"verification_uri", address_ + "/device"},
                    {"verification_uri_complete", address_ + "/device?code=" + userCode},
                    {"interval", 1},
                    {"expires_in", 600}};
    }, Caller::anyone);
    on("POST", "/auth/device/token", [this](const Call& call) {
        const auto found = signIns_.find(call.text("device_code"));
        if (found == signIns_.end()) throw Refusal(400, "Unknown device code.");
        // A copy, since the entry is erased before its handle is used. Approved or denied, the
        // answer is given once and the next call gets 400; a pending entry stays, and the app can
        // ask again.
        const Json signIn = found->second;
        if (signIn["state"] == "pending") throw Refusal(428, "The sign-in is not approved yet.");
        signIns_.erase(found);
        if (signIn["state"] == "denied") throw Refusal(403, "The sign-in was denied.");
        return issueTokens(signIn["handle"]);
    }, Caller::anyone);
    on("POST", "/auth/token/refresh", [this](const Call& call) {
        const auto found = refreshTokens_.find(call.text("refresh_token"));
        if (found == refreshTokens_.end()) throw Refusal(401, "The refresh token is not valid.");
        // Copied before the erase, which makes found invalid.
        const std::string handle = found->second;
        refreshTokens_.erase(found);  // each serves once
        return issueTokens(handle);
    }, Caller::anyone);

    on("GET", "/users/me", [this](const Call& call) { return user(call.user); });
    on("PATCH", "/users/me", [this](const Call& call) {
        Json& me = user(call.user);
        // A null leaves the field as it was, so it can't be used to clear one.
        for (const char* key : {"display_name", "bio", "role", "directory_listed", "accepts_deliveries_from"})
            if (!call.value(key).is_null()) me[key] = call.body[key];
        tell(call.user, "account", "");
        return me;
    });
    on("POST", "/users/me/connect-code", [this](const Call& call) {
        user(call.user)["connect_code"] = "CODE-" + std::to_string(++counter_);
        return user(call.user);
    });
    on("POST", "/users/me/delete", [this](const Call& call) {
        if (lowered(call.text("handle")) != call.user) throw Refusal(422, "That is not your handle.");
        // Connections and invites that name the handle stay; card() then shows a closed account.
        refuseAllTokens(call.user);
        users_.erase(call.user);
        return Json();
    });
    on("GET", "/storage/quota", [this](const Call&) {
        // The cast comes before the shift: the result is 5368709120, which doesn't fit a 32-bit
        // int.
        constexpr std::size_t kLimit = std::size_t(5) << 30;
        std::size_t used = 0;
        // The blobs of all accounts count together.
        for (const auto& [name, bytes] : blobs_) used += bytes.size();
        // When more is used than the limit, min() makes the rest 0 instead of a huge wrapped
        // number.
        return Json{
            {"bytes_limit", kLimit}, {"bytes_used", used}, {"bytes_available", kLimit - std::min(kLimit, used)}};
    });
    on("POST", "/devices/heartbeat", [this](const Call& call) {
        const Json& beats = call.value("beats");
        for (const Json& beat : beats) {
            if (!beat.at("at").is_string() || !beat.at("client_version").is_string())
                throw Refusal(422, "A beat is incomplete.");
            family("heartbeats")[newId("beat")] = beat;
        }
        return Json{{"recorded", beats.size()}};
    });
}

}  // namespace quillo::test_cloud
