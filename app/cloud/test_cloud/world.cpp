/*
 * Finds the answer to a call of a cloud service kept in memory, and holds the small tools around
 * that. The constructor fills routes_; answer() splits the path, takes the first route that fits,
 * checks who calls and runs its handler. Call hands the handler its input, and its stricter
 * readers throw a Refusal with an HTTP status when the body lacks something. What is stored lies
 * in families_, and tell() appends to events_ before it calls onEvent.
 */
#include "app/cloud/test_cloud/world.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace quillo::test_cloud {

namespace {

// Skips the first character unseen, as a path begins with a slash. "/users/me" gives "users" and
// "me"; a slash at the end adds an empty part, so "/users/" has two parts and can't fit a route of
// one.
std::vector<std::string> splitPath(const std::string& path) {
    std::vector<std::string> parts;
    for (std::size_t at = 1; at <= path.size();) {
        const std::size_t end = std::min(path.find('/', at), path.size());
        parts.push_back(path.substr(at, end - at));
        at = end + 1;
    }
    return parts;
}

std::string hexOf(const unsigned char* bytes, std::size_t size) {
    std::string text;
    for (std::size_t i = 0; i < size; ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", bytes[i]);
        text += digits;
    }
    return text;
}

}  // namespace

// ---- Small tools ----

std::string now() {
    using namespace std::chrono;
    const auto time = system_clock::now();
    const std::time_t seconds = system_clock::to_time_t(time);
    std::tm parts{};
    gmtime_r(&seconds, &parts);
    char date[32];
    char text[48];
    std::strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", &parts);
    std::snprintf(text, sizeof text, "%s.%03dZ", date,
                  int(duration_cast<milliseconds>(time.time_since_epoch()).count() % 1000));
    return text;
}

std::string sha256Of(const std::string& bytes) {
    unsigned char digest[32];
    EVP_Digest(bytes.data(), bytes.size(), digest, nullptr, EVP_sha256(), nullptr);
    return hexOf(digest, sizeof digest);
}

// Of the 32 random digits, those at 12 and 16 give way to a fixed 4 and a, the version and variant
// of a random UUID. The cuts keep the form 8-4-4-4-12.
std::string newUuid() {
    unsigned char bytes[16];
    RAND_bytes(bytes, sizeof bytes);
    const std::string hex = hexOf(bytes, sizeof bytes);
    return hex.substr(0, 8) + "-" + hex.substr(8, 4) + "-4" + hex.substr(13, 3) + "-a" + hex.substr(17, 3) + "-" +
           hex.substr(20);
}

std::string lowered(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

// The pointer leads into the list itself, so it holds only until the list grows or eraseBy()
// rebuilds it.
Json* findBy(Json& list, const char* key, const std::string& value) {
    for (Json& element : list)
        if (element[key] == value) return &element;
    return nullptr;
}

void eraseBy(Json& list, const char* key, const std::string& value) {
    Json rest = Json::array();
    for (Json& element : list)
        if (element[key] != value) rest.push_back(std::move(element));
    list = std::move(rest);
}

const Json& Call::value(const char* key) const {
    // The check has to come first: on a constant Json, [] with a missing key is undefined and adds
    // nothing.
    if (!body.is_object() || !body.contains(key)) throw Refusal(422, std::string("The body lacks \"") + key + "\".");
    return body[key];
}

std::string Call::text(const char* key) const {
    const Json& found = value(key);
    if (!found.is_string()) throw Refusal(422, std::string("\"") + key + "\" is no text.");
    return found.get<std::string>();
}

std::string Call::textOr(const char* key, const std::string& fallback) const {
    // A value of another type, null included, also gives the fallback, where text() would refuse.
    return body.is_object() && body.contains(key) && body[key].is_string() ? body[key].get<std::string>() : fallback;
}

std::string Call::queryValue(const std::string& key) const {
    const auto found = query.find(key);
    return found == query.end() ? std::string() : found->second;
}

// ---- The world ----

World::World(std::string address) : address_(std::move(address)) {
    addAccountRoutes();
    addPeopleRoutes();
    addOrganisationRoutes();
    addStorageRoutes();
    addProjectRoutes();
    addMocapRoutes();
    addGroupRoutes();
    addDeliveryRoutes();
    addSupportRoutes();
    addCollabRoutes();
}

void World::on(const std::string& method, const std::string& path, Handler handler, Caller caller) {
    routes_.push_back({method, splitPath(path), std::move(handler), caller});
}

std::optional<Json> World::answer(const std::string& method, const std::string& path, const std::string& access,
                                  Call call) {
    const std::vector<std::string> parts = splitPath(path);
    const auto matches = [&](const Route& route) {
        if (route.method != method || route.path.size() != parts.size()) return false;
        // A route that failed halfway may have left ids behind, and the handler must see only
        // those of its own route.
        call.ids.clear();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            if (route.path[i] == "{}") call.ids.push_back(parts[i]);
            else if (route.path[i] != parts[i]) return false;
        }
        return true;
    };
    for (const Route& route : routes_) {  // plain words come before places in braces
        if (!matches(route)) continue;
        // Reached only with a matching route, so an unknown path gives nullopt and not 401,
        // whatever the token. Handlers open to anyone can meet an empty user.
        call.user = userOf(access);
        if (route.caller == Caller::signedIn && call.user.empty()) throw Refusal(401, "The token is not valid.");
        return route.handler(call);
    }
    return std::nullopt;
}

std::string World::newId(const std::string& family) { return family + "-" + std::to_string(++counter_); }

Json& World::find(const std::string& family, const std::string& id) {
    auto& all = families_[family];
    const auto found = all.find(id);
    if (found == all.end()) throw Refusal(404, "Not found.");
    return found->second;
}

void World::tell(const std::string& handle, const std::string& kind, const std::string& ref) {
    // Ids are positions counted from 1, so they stay unique only while nothing is taken out of
    // events_.
    events_.push_back({int(events_.size()) + 1, handle, kind, ref});
    if (onEvent) onEvent();
}

}  // namespace quillo::test_cloud
