/*
 * Answers the routes for finding people, connecting with them and running organisations. A
 * connection is one record with a from and a to, pending until the one who was asked accepts;
 * declining or removing erases it. An organisation holds its members with their roles, while its
 * invites lie in a family of their own and point back by organisation_id. Those concerned are told
 * of changes, and as the member list is read at that moment, telling before or after a change to
 * it decides who hears. Connections and members keep handles in lowercase, to be compared with
 * call.user.
 */
#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

void World::addPeopleRoutes() {
    on("GET", "/users/search", [this](const Call& call) {
        const std::string query = lowered(call.queryValue("q"));
        if (query.size() < 2) throw Refusal(422, "Type at least two letters.");
        Json found = Json::array();
        // Handle and name are searched as one text: for "mira" with the name "Mira Stone" it is
        // "mira mira stone", which "sto" finds. Accounts that aren't listed are left out, though
        // the lookup below still finds them.
        for (auto& [handle, user] : users_)
            if (user["directory_listed"] == true &&
                (handle + " " + lowered(user["name"])).find(query) != std::string::npos)
                found.push_back(card(handle));
        return found;
    });
    on("GET", "/users/lookup", [this](const Call& call) {
        if (call.query.contains("handle")) {
            const std::string handle = call.queryValue("handle");
            if (handle.find(' ') != std::string::npos) throw Refusal(422, "A handle has no blanks.");
            // The way through user() matters: it throws 404 for an unknown handle, where card()
            // alone would show a closed account.
            return card(user(handle)["handle"]);
        }
        for (auto& [handle, user] : users_)
            if (user["connect_code"] == call.queryValue("connect_code")) return card(handle);
        throw Refusal(404, "Nobody has that code.");
    });

    // The same record looks different to each side: when A asked B, A sees B as the peer and
    // "outgoing", B sees A and "incoming".
    const auto view = [this](const Json& connection, const std::string& viewer) {
        const bool isMine = connection["from"] == viewer;
        return Json{{"id", connection["id"]},
                    {"status", connection["status"]},
                    {"note", connection["note"]},
                    {"created_at", connection["created_at"]},
                    {"peer", card(connection[isMine ? "to" : "from"])},
                    {"direction", isMine ? "outgoing" : "incoming"}};
    };
    const auto involves = [](const Json& connection, const std::string& handle) {
        return connection["from"] == handle || connection["to"] == handle;
    };
    const auto tellBoth = [this](const Json& connection) {
        for (const char* side : {"from", "to"}) tell(connection[side], "connection", connection["id"]);
    };
    on("GET", "/connections", [=, this](const Call& call) {
        Json list = Json::array();
        for (auto& [id, connection] : family("connections"))
            if (involves(connection, call.user) && connection["status"] == call.queryValue("status"))
                list.push_back(view(connection, call.user));
        return list;
    });
    on("POST", "/connections", [=, this](const Call& call) {
        const std::string to = lowered(user(call.text("handle"))["handle"]);
        if (to == call.user) throw Refusal(422, "That is you.");
        // Either direction counts, and so does a request that is still pending. The check for
        // oneself has to come first: with to equal to call.user, any connection of the caller
        // would match.
        for (auto& [id, connection] : family("connections"))
            if (involves(connection, call.user) && involves(connection, to))
                throw Refusal(409, "You are connected already.");
        const std::string id = newId("connection");
        Json& connection = family("connections")[id];
        connection = {{"id", id},
                      {"status", "pending"},
                      {"note", call.textOr("note", "")},
                      {"created_at", now()},
                      {"from", call.user},
                      {"to", to}};
        tellBoth(connection);
        return view(connection, call.user);
    });
    on("POST", "/connections/{}/accept", [=, this](const Call& call) {
        Json& connection = find("connections", call.id());
        if (connection["to"] != call.user) throw Refusal(403, "Only the one who was asked can accept.");
        connection["status"] = "accepted";
        tellBoth(connection);
        return Json();
    });
    // Serves both decline and delete, so either side can use either, in any state: refusing,
    // withdrawing a request and parting are the same erase.
    const Handler remove = [=, this](const Call& call) {
        // A copy, as tellBoth() needs both handles after the record is erased.
        const Json connection = find("connections", call.id());
        if (!involves(connection, call.user)) throw Refusal(404, "Not found.");
        family("connections").erase(call.id());
        tellBoth(connection);
        return Json();
    };
    on("POST", "/connections/{}/decline", remove);
    on("DELETE", "/connections/{}", remove);
}

// ---- Organisations ----

Json World::organisationView(const Json& organisation, const std::string& viewer, bool withPeople) {
    // mine points into this copy, which has to live until the role is read.
    Json members = organisation["members"];
    const Json* mine = findBy(members, "handle", viewer);
    // Being a member is what opens an organisation: anybody else gets 404.
    if (!mine) throw Refusal(404, "Not found.");
    Json view{{"id", organisation["id"]},
              {"name", organisation["name"]},
              {"my_role", (*mine)["role"]},
              {"member_count", members.size()},
              {"created_at", organisation["created_at"]}};
    if (!withPeople) return view;
    view["members"] = Json::array();
    for (const Json& member : members)
        view["members"].push_back(
            {{"user", card(member["handle"])}, {"role", member["role"]}, {"joined_at", member["joined_at"]}});
    view["invites"] = Json::array();
    for (auto& [id, invite] : family("organisation invites"))
        if (invite["organisation_id"] == organisation["id"]) view["invites"].push_back(invite);
    return view;
}

void World::addOrganisationRoutes() {
    // Reaches those who are members at the moment of the call.
    const auto tellAll = [this](const Json& organisation) {
        for (const Json& member : organisation["members"]) tell(member["handle"], "organisation", organisation["id"]);
    };
    // An admin passes without ownerOnly and gets 403 with it; a member gets 403 either way, the
    // owner passes both, and someone who is no member gets 404.
    const auto needRole = [](Json& organisation, const std::string& handle, bool ownerOnly) {
        const Json* member = findBy(organisation["members"], "handle", handle);
        if (!member) throw Refusal(404, "Not found.");
        if ((*member)["role"] == "member" || (ownerOnly && (*member)["role"] != "owner"))
            throw Refusal(403, "Your role does not allow this.");
    };
    const auto joined = [](const std::string& handle, const std::string& role) {
        return Json{{"handle", handle}, {"role", role}, {"joined_at", now()}};
    };

    on("GET", "/organisations", [this](const Call& call) {
        Json list = Json::array();
        for (auto& [id, organisation] : family("organisations"))
            if (findBy(organisation["members"], "handle", call.user))
                list.push_back(organisationView(organisation, call.user, false));
        return list;
    });
    on("GET", "/organisations/invites", [this](const Call& call) {
        Json list = Json::array();
        // The invitee is kept as a card, whose handle may have capitals, so it is lowered first.
        for (auto& [id, invite] : family("organisation invites"))
            if (lowered(invite["invitee"]["handle"]) == call.user) list.push_back(invite);
        return list;
    });
    on("POST", "/organisations", [=, this](const Call& call) {
        const std::string id = newId("organisation");
        Json& organisation = family("organisations")[id];
        // The founder is the owner from the start, so there is somebody for the steps that
        // needRole() leaves to an owner.
        organisation = {{"id", id},
                        {"name", call.text("name")},
                        {"created_at", now()},
                        {"members", Json::array({joined(call.user, "owner")})}};
        tellAll(organisation);
        return organisationView(organisation, call.user, true);
    });
    on("GET", "/organisations/{}",
       [this](const Call& call) { return organisationView(find("organisations", call.id()), call.user, true); });
    on("PATCH", "/organisations/{}", [=, this](const Call& call) {
        Json& organisation = find("organisations", call.id());
        needRole(organisation, call.user, false);
        organisation["name"] = call.text("name");
        tellAll(organisation);
        return Json();
    });
    on("DELETE", "/organisations/{}", [=, this](const Call& call) {
        // A copy, since the members are told after the organisation is erased.
        Json organisation = find("organisations", call.id());
        needRole(organisation, call.user, true);
        family("organisations").erase(call.id());
        // Invites left behind would point to an organisation that is no longer there when they are
        // answered.
        std::erase_if(family("organisation invites"),
                      [&](const auto& invite) { return invite.second["organisation_id"] == call.id(); });
        tellAll(organisation);
        return Json();
    });
    on("POST", "/organisations/{}/invites", [=, this](const Call& call) {
        Json& organisation = find("organisations", call.id());
        // An admin can invite members, but it takes the owner to invite an admin.
        needRole(organisation, call.user, call.text("role") == "admin");
        const std::string invitee = lowered(user(call.text("handle"))["handle"]);
        if (findBy(organisation["members"], "handle", invitee))
            throw Refusal(409, "@" + invitee + " is a member already.");
        const std::string id = newId("invite");
        // The name and the cards are taken as they are now; a later change of name doesn't reach
        // an invite that was sent.
        family("organisation invites")[id] = {{"id", id},
                                              {"organisation_id", organisation["id"]},
                                              {"organisation_name", organisation["name"]},
                                              {"invitee", card(invitee)},
                                              {"invited_by", card(call.user)},
                                              {"role", call.text("role")},
                                              {"status", "pending"},
                                              {"created_at", now()}};
        tellAll(organisation);
        // The invitee is no member yet, so tellAll() doesn't reach them.
        tell(invitee, "organisation", call.id());
        return Json();
    });
    on("DELETE", "/organisations/{}/invites/{}", [=, this](const Call& call) {
        needRole(find("organisations", call.id()), call.user, false);
        // Read before the erase, as the invitee is told afterwards.
        const std::string invitee = lowered(find("organisation invites", call.id(1))["invitee"]["handle"]);
        family("organisation invites").erase(call.id(1));
        tellAll(find("organisations", call.id()));
        tell(invitee, "organisation", call.id());
        return Json();
    });
    on("PATCH", "/organisations/{}/members/{}", [=, this](const Call& call) {
        Json& organisation = find("organisations", call.id());
        needRole(organisation, call.user, true);
        // The path may hold the handle with capitals; members are stored in lowercase.
        Json* member = findBy(organisation["members"], "handle", lowered(call.id(1)));
        if (!member) throw Refusal(404, "Not found.");
        (*member)["role"] = call.text("role");
        tellAll(organisation);
        return Json();
    });
    on("DELETE", "/organisations/{}/members/{}", [=, this](const Call& call) {
        Json& organisation = find("organisations", call.id());
        const std::string leaving = lowered(call.id(1));
        const Json* member = findBy(organisation["members"], "handle", leaving);
        if (!member) throw Refusal(404, "Not found.");
        if ((*member)["role"] == "owner") throw Refusal(409, "The owner cannot leave.");
        // Leaving by oneself needs no role. To remove somebody else, a member takes an admin or
        // the owner, and an admin takes the owner.
        if (leaving != call.user) needRole(organisation, call.user, (*member)["role"] == "admin");
        // Told before the erase, so that the one who leaves hears of it too.
        tellAll(organisation);
        eraseBy(organisation["members"], "handle", leaving);
        return Json();
    });
    on("POST", "/organisations/{}/owner", [=, this](const Call& call) {
        Json& organisation = find("organisations", call.id());
        needRole(organisation, call.user, true);
        Json* heir = findBy(organisation["members"], "handle", lowered(call.text("handle")));
        // An owner who names themselves ends here as well, since their role isn't admin; otherwise
        // the two steps below would make them owner and then admin, and nobody would own the
        // organisation.
        if (!heir || (*heir)["role"] != "admin") throw Refusal(422, "Only an admin can become the owner.");
        (*heir)["role"] = "owner";
        (*findBy(organisation["members"], "handle", call.user))["role"] = "admin";
        tellAll(organisation);
        return Json();
    });
    const auto answerInvite = [=, this](const Call& call, bool accepts) {
        const Json invite = find("organisation invites", call.id());
        if (lowered(invite["invitee"]["handle"]) != call.user) throw Refusal(404, "Not found.");
        Json& organisation = find("organisations", invite["organisation_id"]);
        if (accepts) organisation["members"].push_back(joined(call.user, invite["role"]));
        // Accepted or declined, the invite is used up and can't be answered again.
        family("organisation invites").erase(call.id());
        tellAll(organisation);
        // Having accepted, the caller is a member and hears through tellAll(); after a decline it
        // takes a call of its own.
        if (!accepts) tell(call.user, "organisation", organisation["id"]);
        return Json();
    };
    on("POST", "/organisations/invites/{}/accept", [=](const Call& call) { return answerInvite(call, true); });
    on("POST", "/organisations/invites/{}/decline", [=](const Call& call) { return answerInvite(call, false); });
}

}  // namespace quillo::test_cloud
