#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include <nlohmann/json.hpp>

namespace quillo::test_cloud {

using Json = nlohmann::ordered_json;

/// A call that the service answers with an error.
struct Refusal : std::runtime_error {
    Refusal(int status, const std::string& detail) : std::runtime_error(detail), status(status) {}
    int status;
};

/// One call of the API.
struct Call {
    std::string user;              // the handle of who calls; empty without a token
    std::vector<std::string> ids;  // what stands at the places in braces of the route
    std::map<std::string, std::string> query;
    Json body;

    const std::string& id(std::size_t index = 0) const { return ids.at(index); }
    /// Both refuse a body without the key.
    std::string text(const char* key) const;
    const Json& value(const char* key) const;
    std::string textOr(const char* key, const std::string& fallback) const;
    std::string queryValue(const std::string& key) const;
};

struct Event {
    int id;
    std::string handle;  // whom it is for
    std::string kind;
    std::string ref;
};

/// The accounts and all that the service keeps for them. Not safe for several threads at a time.
class World {
public:
    /// `address` is where the service itself is reached, for the addresses that it gives out.
    explicit World(std::string address);

    using Handler = std::function<Json(const Call&)>;
    enum class Caller { signedIn, anyone };

    /// None for a path that no route answers; `access` is the bearer token. Throws Refusal.
    std::optional<Json> answer(const std::string& method, const std::string& path, const std::string& access,
                               Call call);

    // ---- Accounts ----

    /// `fields` take the place of what a new account has, as in the reply to /users/me.
    void addUser(const std::string& handle, const Json& fields = Json::object());
    /// A token answer, as after a sign-in.
    Json issueTokens(const std::string& handle);
    void answerSignIn(const std::string& userCode, const std::string& handle, bool approved);
    std::string userOf(const std::string& access) const;
    void refuseAccessTokens(const std::string& handle);
    void refuseAllTokens(const std::string& handle);

    // ---- Storage ----

    std::string putBlob(std::string bytes);  // gives its name
    const std::string* blob(const std::string& name) const;
    void dropBlob(const std::string& name) { blobs_.erase(name); }
    void changeBlob(const std::string& name, std::string bytes) { blobs_[name] = std::move(bytes); }
    /// The tag of the stored part.
    std::string putPart(const std::string& upload, int part, std::string bytes);
    std::size_t openUploads() const { return uploads_.size(); }
    std::size_t partSize = 4 << 20;

    // ---- What only the service's own people do ----

    void announce(const Json& announcement);
    std::string openPoll(const Json& poll);
    void replyAsStaff(const std::string& thread, const std::string& body);
    /// {"host", "port", "username", "credential"} of the relay that live sessions are given; null for none.
    Json relay;

    // ---- Events ----

    void tell(const std::string& handle, const std::string& kind, const std::string& ref);
    const std::vector<Event>& events() const { return events_; }
    std::function<void()> onEvent;

    /// Everything of one family, such as "projects" or "reports", by id.
    std::map<std::string, Json>& family(const std::string& name) { return families_[name]; }

private:
    struct Route {
        std::string method;
        std::vector<std::string> path;
        Handler handler;
        Caller caller;
    };
    struct Upload {
        std::string name;
        std::size_t size;
        std::map<int, std::string> parts;
    };

    void on(const std::string& method, const std::string& path, Handler handler, Caller caller = Caller::signedIn);
    void addAccountRoutes();
    void addPeopleRoutes();
    void addOrganisationRoutes();
    void addStorageRoutes();
    void addProjectRoutes();
    void addMocapRoutes();
    void addGroupRoutes();
    void addDeliveryRoutes();
    void addSupportRoutes();
    void addCollabRoutes();

    std::string newId(const std::string& family);
    Json& find(const std::string& family, const std::string& id);
    Json& user(const std::string& handle);
    Json card(const std::string& handle);  // as others see the user
    Json cardOrNull(const Json& handle);
    std::string blobUrl(const std::string& name) const;
    Json blobUrlOrNull(const Json& name) const;
    std::size_t sizeOf(const Json& names) const;
    void needBlobs(const Json& names) const;

    Json organisationView(const Json& organisation, const std::string& viewer, bool withPeople);
    Json mocapView(const Json& set, const std::string& viewer);
    Json& readableMocap(const Call& call);
    Json groupView(const Json& group, const std::string& viewer, bool withPeople);
    Json groupFileView(const Json& group, const Json& file, const std::string& viewer);
    Json& groupOf(const Call& call, const std::string& neededLevel = "read");
    void tellGroup(const Json& group);
    Json deliveryView(const Json& delivery);
    Json threadView(const Json& thread, bool withMessages);
    Json inviteView(const Json& invite, const std::string& viewer);

    const std::string address_;
    std::vector<Route> routes_;
    std::map<std::string, Json> users_;
    std::map<std::string, std::string> accessTokens_;
    std::map<std::string, std::string> refreshTokens_;
    std::map<std::string, Json> signIns_;  // by device code
    std::map<std::string, std::string> blobs_;
    std::map<std::string, Upload> uploads_;
    std::map<std::string, std::map<std::string, Json>> families_;
    std::vector<Event> events_;
    int counter_ = 0;
};

/// The present moment as the API writes it.
std::string now();
std::string sha256Of(const std::string& bytes);
/// A random UUID.
std::string newUuid();
std::string lowered(std::string text);

/// The element of a list whose `key` has that value; null when there is none.
Json* findBy(Json& list, const char* key, const std::string& value);
void eraseBy(Json& list, const char* key, const std::string& value);

}  // namespace quillo::test_cloud
