/*
 * Runs the invites to a shared session between a host and one guest, from the first request
 * through lending models and exchanging candidates to the end. Each invite is one record in
 * family("invites"). A typical route gets it from inviteOf(), which checks the caller and the
 * status, changes it in place, tells both sides and answers with inviteView(). An invite starts as
 * pending and becomes accepted, declined or ended; inviteOf() refuses the last two. The view
 * depends on who looks, so the record itself isn't sent.
 */
#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

Json World::inviteView(const Json& invite, const std::string& viewer) {
    const bool isHost = invite["host"] == viewer;
    const bool isLive = invite["status"] == "pending" || invite["status"] == "accepted";
    // The relay's login is given only for a pending or accepted invite; afterwards, or with no
    // relay set, the four fields are null.
    const auto relayValue = [&](const char* key) { return isLive && relay.is_object() ? relay[key] : Json(); };

    // A co-host shows what the host shows: the host's own model and those of the other guests.
    Json models = Json::array();
    if (!isHost && invite["cohost"].is_object()) {
        models.push_back({{"source_invite_id", nullptr}, {"source_handle", invite["host"]}});
        models.back().update(invite["cohost"]);
        // Say a host has the accepted guests A and B, and A has lent a model. With a co-host set
        // for B, B sees the host's model and A's; the invite being viewed is skipped, so B's own
        // model isn't in B's list.
        for (const auto& [id, other] : family("invites")) {
            if (id == invite["id"] || other["host"] != invite["host"] || other["status"] != "accepted" ||
                !other["delivery_id"].is_string())
                continue;
            models.push_back({{"source_invite_id", id},
                              {"source_handle", other["guest"]},
                              {"delivery_id", other["delivery_id"]},
                              {"prop_delivery_ids", other["prop_delivery_ids"]}});
        }
    }
    return {{"id", invite["id"]},
            {"status", invite["status"]},
            {"host", card(invite["host"])},
            {"guest", card(invite["guest"])},
            {"host_address", invite["host_address"]},
            {"host_port", invite["host_port"]},
            {"note", invite["note"]},
            {"delivery_id", invite["delivery_id"]},
            {"prop_delivery_ids", invite["prop_delivery_ids"]},
            {"created_at", invite["created_at"]},
            {"responded_at", invite["responded_at"]},
            {"ended_at", invite["ended_at"]},
            {"turn_host", relayValue("host")},
            {"turn_port", relayValue("port")},
            {"turn_username", relayValue("username")},
            {"turn_credential", relayValue("credential")},
            {"peer_candidates", invite[isHost ? "guest_candidates" : "host_candidates"]},
            {"is_cohost", invite["cohost"].is_object()},
            {"cohost_models", models}};
}

void World::addCollabRoutes() {
    const auto tellBoth = [this](const Json& invite) {
        for (const char* side : {"host", "guest"}) tell(invite[side], "collab", invite["id"]);
    };
    // A null side admits host or guest. The caller is checked before the status, so others get 404
    // and don't learn that the session has ended. The reference leads to the stored record, so
    // what a route writes through it stays.
    const auto inviteOf = [this](const Call& call, const char* side) -> Json& {
        Json& invite = find("invites", call.id());
        const bool isMine =
            side ? invite[side] == call.user : invite["host"] == call.user || invite["guest"] == call.user;
        if (!isMine) throw Refusal(404, "Not found.");
        if (invite["status"] != "pending" && invite["status"] != "accepted")
            throw Refusal(409, "The session has ended.");
        return invite;
    };
    // Has the same two keys as an invite, so that it can be merged into one by update() or kept
    // whole as cohost.
    const auto lentModel = [](const Call& call) {
        return Json{{"delivery_id", call.text("delivery_id")}, {"prop_delivery_ids", call.value("prop_delivery_ids")}};
    };

    on("GET", "/collab/invites", [this](const Call& call) {
        Json list = Json::array();
        for (const auto& [id, invite] : family("invites"))
            if (invite["host"] == call.user || invite["guest"] == call.user)
                list.push_back(inviteView(invite, call.user));
        return list;
    });
    // The helpers are captured by value, as the handlers are called after addCollabRoutes() has
    // returned.
    on("POST", "/collab/invites", [=, this](const Call& call) {
        // user() refuses an unknown handle before a record is made. The stored handle is lowered,
        // as it is compared with call.user later.
        const std::string guest = lowered(user(call.text("handle"))["handle"]);
        if (guest == call.user) throw Refusal(422, "That is you.");
        const std::string id = newUuid();
        Json& invite = family("invites")[id];
        // The empty fields are there from the start because inviteView() reads a const record,
        // where [] can't add a missing key.
        invite = {{"id", id},
                  {"status", "pending"},
                  {"host", call.user},
                  {"guest", guest},
                  {"host_address", call.text("host_address")},
                  {"host_port", call.value("host_port")},
                  {"note", call.text("note")},
                  {"delivery_id", nullptr},
                  {"prop_delivery_ids", Json::array()},
                  {"created_at", now()},
                  {"responded_at", nullptr},
                  {"ended_at", nullptr},
                  {"host_candidates", nullptr},
                  {"guest_candidates", nullptr},
                  {"cohost", nullptr},
                  {"links", Json::array()}};
        tellBoth(invite);
        return inviteView(invite, call.user);
    });
    // Lending alone leaves the status as it is, so the guest can change the model before or after
    // accepting; the new one replaces the last.
    const auto lend = [=, this](const Call& call, bool accepts) {
        Json& invite = inviteOf(call, "guest");
        invite.update(lentModel(call));
        if (accepts) {
            invite["status"] = "accepted";
            invite["responded_at"] = now();
        }
        tellBoth(invite);
        return inviteView(invite, call.user);
    };
    on("POST", "/collab/invites/{}/accept", [=](const Call& call) { return lend(call, true); });
    on("POST", "/collab/invites/{}/lend", [=](const Call& call) { return lend(call, false); });
    on("POST", "/collab/invites/{}/decline", [=, this](const Call& call) {
        Json& invite = inviteOf(call, "guest");
        invite["status"] = "declined";
        invite["responded_at"] = now();
        tellBoth(invite);
        return inviteView(invite, call.user);
    });
    on("POST", "/collab/invites/{}/end", [=, this](const Call& call) {
        Json& invite = inviteOf(call, nullptr);
        // The record stays. With this status the relay's login drops out of the view, and the
        // guest's model out of the lists that co-hosts get.
        invite["status"] = "ended";
        invite["ended_at"] = now();
        tellBoth(invite);
        return inviteView(invite, call.user);
    });
    on("POST", "/collab/invites/{}/cohost", [=, this](const Call& call) {
        Json& invite = inviteOf(call, "host");
        invite["cohost"] = lentModel(call);
        tellBoth(invite);
        return inviteView(invite, call.user);
    });
    on("DELETE", "/collab/invites/{}/cohost", [=, this](const Call& call) {
        Json& invite = inviteOf(call, "host");
        invite["cohost"] = nullptr;
        tellBoth(invite);
        return inviteView(invite, call.user);
    });
    on("POST", "/collab/invites/{}/candidates", [=, this](const Call& call) {
        Json& invite = inviteOf(call, nullptr);
        const bool isHost = invite["host"] == call.user;
        invite[isHost ? "host_candidates" : "guest_candidates"] = {{"relayed", call.text("relayed")},
                                                                   {"reflexive", call.text("reflexive")}};
        tell(invite[isHost ? "guest" : "host"], "collab", invite["id"]);
        // Whoever sends first gets two empty texts, since the other side has nothing yet; the
        // second gets the first one's candidates at once. The first is told and finds the second's
        // as peer_candidates in the view.
        const Json& other = invite[isHost ? "guest_candidates" : "host_candidates"];
        return other.is_null() ? Json{{"relayed", ""}, {"reflexive", ""}} : other;
    });
    on("POST", "/collab/invites/{}/link", [this](const Call& call) {
        Json& invite = find("invites", call.id());  // the end of a link is told after that of the session
        invite["links"].push_back({{"from", call.user}, {"event", call.text("event")}, {"path", call.text("path")}});
        return Json();
    });
}

}  // namespace quillo::test_cloud
