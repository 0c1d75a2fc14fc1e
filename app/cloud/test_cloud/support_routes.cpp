/*
 * Implements the support desk of the test cloud: error reports, feedback, announcements, message
 * threads and polls. Records are Json objects in the stores that family() returns, and
 * addSupportRoutes() registers the handlers that read and change them. announce(), openPoll() and
 * replyAsStaff() act for the service itself: they change the same stores, then call tell() so that
 * the users concerned get an event naming the record. Threads and polls are sent out as views
 * built per request, which add computed values such as the unread count or the caller's own vote.
 */
#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

namespace {

Json messageOf(const std::string& id, const std::string& body, bool isFromStaff) {
    return {{"id", id}, {"body", body}, {"from_staff", isFromStaff}, {"created_at", now()}, {"read_at", nullptr}};
}

}  // namespace

// The thread must hold at least one message, because back() is undefined on an empty array;
// openThread() ensures this by creating a thread together with its first message. The long form
// carries all messages, the short one a preview and the side that wrote last.
Json World::threadView(const Json& thread, bool withMessages) {
    int unread = 0;
    // Only staff messages with a null read_at count, each adding true as 1. Two staff messages,
    // one of them read, and three from the user give unread 1.
    for (const Json& message : thread["messages"])
        unread += message["from_staff"] == true && message["read_at"].is_null();
    const Json& last = thread["messages"].back();
    Json view{{"id", thread["id"]},
              {"kind", thread["kind"]},
              {"subject", thread["subject"]},
              {"last_message_at", last["created_at"]}};
    if (withMessages) view["messages"] = thread["messages"];
    view["unread"] = unread;
    if (withMessages) return view;
    view["preview"] = std::string(last["body"]).substr(0, 80);
    view["last_from_staff"] = last["from_staff"];
    return view;
}

void World::announce(const Json& announcement) {
    Json whole{{"id", newId("announcement")}, {"body", ""},        {"link_url", ""}, {"level", "info"},
               {"starts_at", now()},          {"ends_at", nullptr}};
    // Given fields overwrite the defaults, the id included, so announcing again under a known id
    // replaces the stored entry instead of adding a second.
    whole.update(announcement);
    family("announcements")[whole["id"]] = whole;
    for (const auto& [handle, user] : users_) tell(handle, "announcement", whole["id"]);
}

std::string World::openPoll(const Json& poll) {
    Json whole{
        {"id", newId("poll")},  {"question", ""},           {"kind", "choice"},   {"max_choices", 1},
        {"allow_other", false}, {"options", Json::array()}, {"starts_at", now()}, {"ends_at", "2099-01-01T00:00:00Z"}};
    // A poll given with only a question and "max_choices": 2 keeps the kind "choice", the empty
    // options and the far ends_at from above.
    whole.update(poll);
    family("polls")[whole["id"]] = whole;
    for (const auto& [handle, user] : users_) tell(handle, "poll", whole["id"]);
    return whole["id"];
}

// The new message starts with a null read_at, so it raises the owner's unread count until the read
// route stamps it.
void World::replyAsStaff(const std::string& id, const std::string& body) {
    Json& thread = find("threads", id);
    thread["messages"].push_back(messageOf(newId("message"), body, true));
    tell(thread["owner"], "support", id);
}

void World::addSupportRoutes() {
    // Another user's thread is refused with 404, so the reply does not confirm that the id exists.
    // The result is a reference, so handlers that write through it change the stored thread
    // itself.
    const auto threadOf = [this](const Call& call) -> Json& {
        Json& thread = find("threads", call.id());
        if (thread["owner"] != call.user) throw Refusal(404, "Not found.");
        return thread;
    };
    const auto openThread = [this](const std::string& owner, const std::string& kind, const std::string& subject,
                                   const std::string& body) -> Json& {
        const std::string id = newId("thread");
        Json& thread = family("threads")[id];
        thread = {{"id", id},
                  {"owner", owner},
                  {"kind", kind},
                  {"subject", subject},
                  {"messages", Json::array({messageOf(newId("message"), body, false)})}};
        tell(owner, "support", id);
        return thread;
    };

    on("POST", "/support/reports", [this](const Call& call) {
        for (const char* key : {"product", "client_version", "os", "error", "stack", "log_tail", "note", "occurred_at"})
            call.text(key);
        if (call.text("product") != "studio" || !call.text("os").starts_with("windows"))
            throw Refusal(422, "Unknown product.");
        const std::string id = newId("report");
        family("reports")[id] = call.body;
        return Json{{"id", id}, {"count", 1}};
    });
    // The capture by value copies openThread into the handler. Handlers run after
    // addSupportRoutes() has returned, when a reference to a local lambda would dangle.
    on("POST", "/support/feedback", [=](const Call& call) {
        const std::string kind = call.text("kind");
        if (kind != "bug" && kind != "idea" && kind != "question") throw Refusal(422, "Unknown kind.");
        return Json{{"id", openThread(call.user, "feedback", "", call.text("message"))["id"]}};
    });
    on("GET", "/support/announcements", [this](const Call& call) {
        Json list = Json::array();
        if (call.queryValue("product") != "studio") return list;
        for (const auto& [id, announcement] : family("announcements")) list.push_back(announcement);
        return list;
    }, Caller::anyone);

    on("GET", "/support/threads", [this](const Call& call) {
        Json list = Json::array();
        for (const auto& [id, thread] : family("threads"))
            if (thread["owner"] == call.user) list.push_back(threadView(thread, false));
        return list;
    });
    on("POST", "/support/threads", [=, this](const Call& call) {
        if (call.text("body").empty()) throw Refusal(422, "Write a message first.");
        return threadView(openThread(call.user, "question", call.text("subject"), call.text("body")), true);
    });
    on("GET", "/support/threads/{}", [=, this](const Call& call) { return threadView(threadOf(call), true); });
    on("POST", "/support/threads/{}/messages", [=, this](const Call& call) {
        Json& thread = threadOf(call);
        thread["messages"].push_back(messageOf(newId("message"), call.text("body"), false));
        // The event goes to the writer's own handle, so this user's other open streams hear of the
        // message too.
        tell(call.user, "support", call.id());
        return threadView(thread, true);
    });
    on("POST", "/support/threads/{}/read", [=, this](const Call& call) {
        Json& thread = threadOf(call);
        // A read_at once set is left alone, so repeating the call keeps the time of the first
        // reading. The view returned afterwards has unread 0.
        for (Json& message : thread["messages"])
            if (message["from_staff"] == true && message["read_at"].is_null()) message["read_at"] = now();
        return threadView(thread, true);
    });

    const auto pollView = [this](const Json& poll, const std::string& viewer) {
        Json view = poll;
        const auto& votes = family("votes");
        // Looking up with find() instead of operator[] keeps a mere view from storing an empty
        // vote. Who has not voted gets my_vote null.
        const auto vote = votes.find(std::string(poll["id"]) + " " + viewer);
        view["my_vote"] = vote == votes.end() ? Json() : vote->second;
        return view;
    };
    on("GET", "/support/polls", [=, this](const Call& call) {
        Json list = Json::array();
        if (call.queryValue("product") != "studio") return list;
        for (const auto& [id, poll] : family("polls")) list.push_back(pollView(poll, call.user));
        return list;
    });
    on("POST", "/support/polls/{}/vote", [=, this](const Call& call) {
        const Json& poll = find("polls", call.id());
        const Json& options = call.value("option_ids");
        // Free text counts as one more answer, since the negated empty() adds 0 or 1. With
        // max_choices 1, a single option passes, but an option plus text makes 2 and is refused.
        if (options.size() + !call.text("other_text").empty() > std::size_t(poll["max_choices"]))
            throw Refusal(422, "Too many answers.");
        // The key joins poll id and user, the same way pollView builds it, so voting again
        // replaces the earlier vote.
        family("votes")[call.id() + " " + call.user] = {
            {"option_ids", options}, {"other_text", call.text("other_text")}, {"updated_at", now()}};
        return pollView(poll, call.user);
    });
}

}  // namespace quillo::test_cloud
