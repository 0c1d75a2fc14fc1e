/*
 * Answers the test cloud's requests for sharing: mocap sets, groups with their files, and
 * deliveries from one user to another. Handlers find a record through a helper that checks the
 * caller's rights, edit the JSON in place, and answer with a view shaped for the viewer. Sets open
 * to their owner, to grantees and to holders of the link; groups go by member level, which a file
 * can override; deliveries concern a sender and a recipient. Handles are stored in lower case so
 * that they compare directly. People who lose access are told from the list as it was, either
 * before the change or from a copy.
 */
#include <algorithm>

#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

// ---- Mocap sets ----

Json World::mocapView(const Json& set, const std::string& viewer) {
    // Adds up the sizes noted when the clips were added, without asking the storage again.
    std::size_t size = 0;
    for (const Json& clip : set["clips"]) size += std::size_t(clip["size_bytes"]);
    // Only the owner sees the share URL. Visibility depends on the link alone, so a set with
    // grants but no token still reads "private", and a grantee of a linked set sees "link" with a
    // null URL.
    const bool isMine = set["owner"] == viewer;
    return {
        {"id", set["id"]},
        {"name", set["name"]},
        {"description", set["description"]},
        {"visibility", set["token"].is_null() ? "private" : "link"},
        {"owner", card(set["owner"])},
        {"clip_count", set["clips"].size()},
        {"total_bytes", size},
        {"download_count", set["download_count"]},
        {"share_url", isMine && set["token"].is_string() ? Json(address_ + "/m/" + std::string(set["token"])) : Json()},
        {"is_mine", isMine},
        {"created_at", set["created_at"]},
        {"updated_at", set["updated_at"]}};
}

/// The set of the call when the caller owns it, was given access or knows its link.
Json& World::readableMocap(const Call& call) {
    Json& set = find("mocap", call.id());
    // A set without a link holds a null token, and the type test keeps that from matching whatever
    // an absent parameter yields.
    const bool knowsLink = set["token"].is_string() && set["token"] == call.queryValue("share_token");
    if (set["owner"] != call.user && !findBy(set["grants"], "handle", call.user) && !knowsLink)
        throw Refusal(404, "Not found.");
    return set;
}

void World::addMocapRoutes() {
    // Also stamps updated_at, so the handlers that go through it need no stamp of their own. A
    // grantee may read a set but gets 403 here.
    const auto ownSet = [this](const Call& call) -> Json& {
        Json& set = find("mocap", call.id());
        if (set["owner"] != call.user) throw Refusal(403, "Only the owner can do this.");
        set["updated_at"] = now();
        return set;
    };
    // Reaches the owner and the grantees. People who only know the link are recorded nowhere and
    // hear nothing.
    const auto tellAll = [this](const Json& set) {
        tell(set["owner"], "mocap", set["id"]);
        for (const Json& grant : set["grants"]) tell(grant["handle"], "mocap", set["id"]);
    };

    on("GET", "/mocap", [this](const Call& call) {
        Json list = Json::array();
        for (auto& [id, set] : family("mocap"))
            if (set["owner"] == call.user || findBy(set["grants"], "handle", call.user))
                list.push_back(mocapView(set, call.user));
        return list;
    });
    on("GET", "/mocap/shared/{}", [this](const Call& call) {
        // Sets are keyed by id, so the token has to be searched for. The null token of a private
        // set never equals the text of the path.
        for (auto& [id, set] : family("mocap"))
            if (set["token"] == call.id()) return mocapView(set, call.user);
        throw Refusal(404, "That link does not open.");
    });
    on("POST", "/mocap", [=, this](const Call& call) {
        const std::string id = newId("mocap");
        Json& set = family("mocap")[id];
        // A new set is private: it has no grants, and its token stays null until a link is asked
        // for.
        set = {{"id", id},
               {"name", call.text("name")},
               {"description", call.text("description")},
               {"owner", call.user},
               {"clips", Json::array()},
               {"grants", Json::array()},
               {"token", nullptr},
               {"download_count", 0},
               {"created_at", now()},
               {"updated_at", now()}};
        tellAll(set);
        return mocapView(set, call.user);
    });
    on("DELETE", "/mocap/{}", [=, this](const Call& call) {
        // A copy, so that the grantees can still be told once the record is gone.
        const Json set = ownSet(call);
        family("mocap").erase(call.id());
        tellAll(set);
        return Json();
    });
    on("GET", "/mocap/{}/clips", [this](const Call& call) { return readableMocap(call)["clips"]; });
    on("POST", "/mocap/{}/clips", [=, this](const Call& call) {
        Json& set = ownSet(call);
        const std::string name = call.text("sha256");
        // This check also makes it valid to dereference blob(name) further down.
        needBlobs(Json::array({name}));
        Json clip{{"id", newId("clip")}};
        for (const char* key : {"name", "format_version", "duration_ms", "fps", "notes"}) clip[key] = call.value(key);
        // The size comes from the stored bytes, not from the request, and mocapView later adds up
        // these numbers.
        clip["size_bytes"] = blob(name)->size();
        clip["sha256"] = name;
        set["clips"].push_back(clip);
        tellAll(set);
        return clip;
    });
    on("GET", "/mocap/{}/download", [this](const Call& call) {
        Json& set = readableMocap(call);
        // Counts requests for the URLs, whoever makes them, even when no clip has a stored blob.
        set["download_count"] = int(set["download_count"]) + 1;
        // Keyed by the clip's id rather than its hash, so two clips with the same bytes both get
        // an entry.
        Json urls = Json::object();
        for (const Json& clip : set["clips"])
            if (blob(clip["sha256"])) urls[std::string(clip["id"])] = blobUrl(clip["sha256"]);
        return Json{{"urls", urls}};
    });
    on("GET", "/mocap/{}/grants", [=, this](const Call& call) {
        Json list = Json::array();
        for (const Json& grant : ownSet(call)["grants"])
            list.push_back(
                {{"grantee", card(grant["handle"])}, {"note", grant["note"]}, {"created_at", grant["created_at"]}});
        return list;
    });
    on("POST", "/mocap/{}/grants", [=, this](const Call& call) {
        Json& set = ownSet(call);
        // Takes the handle from the user's record and lowers it, the form in which readableMocap
        // compares it with the caller.
        const std::string handle = lowered(user(call.text("handle"))["handle"]);
        if (findBy(set["grants"], "handle", handle)) throw Refusal(409, "@" + handle + " has access already.");
        set["grants"].push_back({{"handle", handle}, {"note", call.text("note")}, {"created_at", now()}});
        tellAll(set);
        return Json();
    });
    on("DELETE", "/mocap/{}/grants/{}", [=, this](const Call& call) {
        Json& set = ownSet(call);
        // Must come before the erase, or the person losing access would not be told.
        tellAll(set);
        eraseBy(set["grants"], "handle", lowered(call.id(1)));
        return Json();
    });
    on("POST", "/mocap/{}/link", [=, this](const Call& call) {
        Json& set = ownSet(call);
        // Asking again returns the same link unless rotate is "true". A new token replaces the old
        // one, so the earlier link stops opening the set at once.
        if (set["token"].is_null() || call.queryValue("rotate") == "true") set["token"] = newUuid();
        return mocapView(set, call.user);
    });
    on("DELETE", "/mocap/{}/sharing", [=, this](const Call& call) {
        Json& set = ownSet(call);
        // Told first, because the grants that name the recipients are cleared below. Both ways in
        // are closed together: the link and the personal grants.
        tellAll(set);
        set["token"] = nullptr;
        set["grants"] = Json::array();
        return mocapView(set, call.user);
    });
}

// ---- Groups ----

namespace {

// Turns levels into numbers so that they can be compared. Everything else, "none" included, ranks
// 0, which callers read as no access or as an unknown level.
int rankOf(const std::string& level) { return level == "admin" ? 3 : level == "write" ? 2 : level == "read" ? 1 : 0; }

// Settles what a member may do with one file. Group admins keep admin whatever the file says.
// Next, a personal grant replaces the group level in either direction: a "write" member with a
// "read" grant may only read, and a "read" member with a "write" grant may write. Without a grant,
// a default of "none" hides the file, and with any other default the member's group level applies.
std::string accessTo(const Json& file, const std::string& level, const std::string& viewer) {
    if (level == "admin") return level;
    Json grants = file["grants"];
    if (const Json* grant = findBy(grants, "handle", viewer)) return (*grant)["level"];
    return file["default_access"] == "none" ? "none" : level;
}

}  // namespace

// The viewer must be a member, since their level is looked up and dereferenced without a test; the
// routes make sure of that first. Members and invites are added only on request, which keeps the
// list of groups short.
Json World::groupView(const Json& group, const std::string& viewer, bool withPeople) {
    Json members = group["members"];
    std::size_t size = 0;
    // Only the manifests are counted, not the parts they stand for: two files with manifests of
    // 200 and 300 bytes give 500.
    for (const Json& file : group["files"]) size += sizeOf(Json::array({file["manifest_sha256"]}));
    Json view{{"id", group["id"]},
              {"name", group["name"]},
              {"description", group["description"]},
              {"owner", card(group["owner"])},
              {"my_level", (*findBy(members, "handle", viewer))["level"]},
              {"member_count", members.size()},
              {"file_count", group["files"].size()},
              {"total_bytes", size},
              {"created_at", group["created_at"]},
              {"updated_at", group["updated_at"]}};
    if (!withPeople) return view;
    view["members"] = Json::array();
    for (const Json& member : members)
        view["members"].push_back(
            {{"user", card(member["handle"])}, {"level", member["level"]}, {"joined_at", member["joined_at"]}});
    view["invites"] = Json::array();
    // Invites live in a family of their own, so those of this group are picked out by its id.
    for (auto& [id, invite] : family("group invites"))
        if (invite["group_id"] == group["id"]) view["invites"].push_back(invite);
    return view;
}

// As in groupView, the viewer must be a member. A hidden file still gets a view, with my_access
// "none"; leaving it out is up to the caller.
Json World::groupFileView(const Json& group, const Json& file, const std::string& viewer) {
    Json members = group["members"];
    Json grants = Json::array();
    for (const Json& grant : file["grants"])
        grants.push_back({{"user", card(grant["handle"])}, {"level", grant["level"]}});
    return {{"id", file["id"]},
            {"group_id", group["id"]},
            {"title", file["title"]},
            {"kind", file["kind"]},
            {"manifest_sha256", file["manifest_sha256"]},
            {"total_bytes", sizeOf(Json::array({file["manifest_sha256"]}))},
            {"added_by", card(file["added_by"])},
            {"default_access", file["default_access"]},
            {"my_access", accessTo(file, (*findBy(members, "handle", viewer))["level"], viewer)},
            {"download_count", file["download_count"]},
            {"thumbnail_url", blobUrlOrNull(file["cover"])},
            {"grants", grants},
            {"created_at", file["created_at"]},
            {"updated_at", file["updated_at"]}};
}

// Gives the stored group if the caller is a member of at least the needed level. Strangers get 404
// and members of too low a level get 403. Handlers change the group through the returned
// reference.
Json& World::groupOf(const Call& call, const std::string& neededLevel) {
    Json& group = find("groups", call.id());
    const Json* member = findBy(group["members"], "handle", call.user);
    if (!member) throw Refusal(404, "Not found.");
    if (rankOf((*member)["level"]) < rankOf(neededLevel))
        throw Refusal(403, "Your level in the group does not allow this.");
    return group;
}

// Tells whoever is a member at the moment of the call, so its place before or after a change of
// the members decides who hears of it.
void World::tellGroup(const Json& group) {
    for (const Json& member : group["members"]) tell(member["handle"], "group", group["id"]);
}

void World::addGroupRoutes() {
    const auto joined = [](const std::string& handle, const std::string& level) {
        return Json{{"handle", handle}, {"level", level}, {"joined_at", now()}};
    };
    // Finds a file of the group by the second id of the path and checks the caller's access to
    // that file, not just their group level.
    const auto fileOf = [this](const Call& call, const std::string& neededAccess) -> Json& {
        Json& group = groupOf(call);
        Json* file = findBy(group["files"], "id", call.id(1));
        // The result needs no null test, as groupOf has already refused anyone who is not a
        // member.
        const std::string level = (*findBy(group["members"], "handle", call.user))["level"];
        const std::string access = file ? accessTo(*file, level, call.user) : "none";
        // A file that does not exist and one hidden from the caller give the same 404. Past this
        // line the pointer cannot be null, because a missing file has access "none" and rank 0.
        if (rankOf(access) == 0) throw Refusal(404, "Not found.");
        if (rankOf(access) < rankOf(neededAccess)) throw Refusal(403, "You may only read this file.");
        return *file;
    };

    on("GET", "/groups", [this](const Call& call) {
        Json list = Json::array();
        // The membership test has to come before groupView, which relies on finding the viewer
        // among the members.
        for (auto& [id, group] : family("groups"))
            if (findBy(group["members"], "handle", call.user)) list.push_back(groupView(group, call.user, false));
        return list;
    });
    on("GET", "/groups/invites", [this](const Call& call) {
        Json list = Json::array();
        // The invitee is stored as a card, so its handle is lowered before it is compared with the
        // caller.
        for (auto& [id, invite] : family("group invites"))
            if (lowered(invite["invitee"]["handle"]) == call.user) list.push_back(invite);
        return list;
    });
    on("POST", "/groups", [=, this](const Call& call) {
        const std::string id = newId("group");
        Json& group = family("groups")[id];
        // The creator joins as an admin. The owner stays one from then on: ownership passes only
        // to an admin, and the routes for levels and removal refuse to touch the owner.
        group = {{"id", id},
                 {"name", call.text("name")},
                 {"description", call.text("description")},
                 {"owner", call.user},
                 {"members", Json::array({joined(call.user, "admin")})},
                 {"files", Json::array()},
                 {"created_at", now()},
                 {"updated_at", now()}};
        tellGroup(group);
        return groupView(group, call.user, false);
    });
    on("GET", "/groups/{}", [this](const Call& call) { return groupView(groupOf(call), call.user, true); });
    on("PATCH", "/groups/{}", [this](const Call& call) {
        Json& group = groupOf(call, "admin");
        // A field that is null keeps its old text, so a name with a null description changes only
        // the name.
        for (const char* key : {"name", "description"})
            if (!call.value(key).is_null()) group[key] = call.body[key];
        tellGroup(group);
        return Json();
    });
    on("DELETE", "/groups/{}", [this](const Call& call) {
        // Any admin may delete the group, not only its owner. The copy keeps the member list for
        // the notice after the erase.
        const Json group = groupOf(call, "admin");
        family("groups").erase(call.id());
        // Open invites go with the group, since answering one looks its group up by id.
        std::erase_if(family("group invites"),
                      [&](const auto& invite) { return invite.second["group_id"] == call.id(); });
        tellGroup(group);
        return Json();
    });
    on("POST", "/groups/{}/leave", [this](const Call& call) {
        Json& group = groupOf(call);
        if (group["owner"] == call.user) throw Refusal(409, "Hand the group over first.");
        // The caller is told as well, being still a member at this point.
        tellGroup(group);
        eraseBy(group["members"], "handle", call.user);
        return Json();
    });
    on("POST", "/groups/{}/owner", [this](const Call& call) {
        Json& group = groupOf(call, "admin");
        // May be null when the handle belongs to no member; that is tested together with the level
        // below, after the check that the caller is the owner.
        const Json* heir = findBy(group["members"], "handle", lowered(call.text("handle")));
        if (group["owner"] != call.user) throw Refusal(403, "Only the owner can do this.");
        if (!heir || (*heir)["level"] != "admin") throw Refusal(422, "Only an admin can become the owner.");
        // The former owner remains an admin member, and is now free to leave.
        group["owner"] = (*heir)["handle"];
        tellGroup(group);
        return Json();
    });
    on("POST", "/groups/{}/invites", [this](const Call& call) {
        const Json& group = groupOf(call, "admin");
        const std::string invitee = lowered(user(call.text("handle"))["handle"]);
        Json members = group["members"];
        if (findBy(members, "handle", invitee)) throw Refusal(409, "@" + invitee + " is a member already.");
        // Accepts exactly "read", "write" and "admin", the levels with a rank above 0.
        if (rankOf(call.text("level")) == 0) throw Refusal(422, "Unknown level.");
        const std::string id = newId("invite");
        family("group invites")[id] = {{"id", id},
                                       {"group_id", group["id"]},
                                       {"group_name", group["name"]},
                                       {"invitee", card(invitee)},
                                       {"invited_by", card(call.user)},
                                       {"level", call.text("level")},
                                       {"status", "pending"},
                                       {"created_at", now()}};
        tellGroup(group);
        // The invitee is not a member yet, so tellGroup does not reach them.
        tell(invitee, "group", call.id());
        return Json();
    });
    // Shared by accept and decline, which differ only in whether the caller joins the members.
    // Either way the invite is used up.
    const auto answerInvite = [=, this](const Call& call, bool accepts) {
        // A copy, because the group id and the level must not depend on the stored invite, which
        // is erased below.
        const Json invite = find("group invites", call.id());
        if (lowered(invite["invitee"]["handle"]) != call.user) throw Refusal(404, "Not found.");
        Json& group = find("groups", invite["group_id"]);
        // Joining comes before tellGroup, so the new member is told with the rest. Someone who
        // declines is not in that list and gets a notice of their own.
        if (accepts) group["members"].push_back(joined(call.user, invite["level"]));
        family("group invites").erase(call.id());
        tellGroup(group);
        if (!accepts) tell(call.user, "group", group["id"]);
        return Json();
    };
    on("POST", "/groups/invites/{}/accept", [=](const Call& call) { return answerInvite(call, true); });
    on("POST", "/groups/invites/{}/decline", [=](const Call& call) { return answerInvite(call, false); });
    on("DELETE", "/groups/invites/{}", [this](const Call& call) {
        const Json invite = find("group invites", call.id());
        // The path holds the invite's id, while groupOf reads a group's id from the same place.
        // The copied call carries the group's id instead and keeps the caller, so the admin check
        // is still made for the right person.
        Call asked = call;
        asked.ids = {invite["group_id"]};
        const Json& group = groupOf(asked, "admin");
        family("group invites").erase(call.id());
        tellGroup(group);
        tell(invite["invitee"]["handle"], "group", group["id"]);
        return Json();
    });
    on("POST", "/groups/{}/members/{}/level", [this](const Call& call) {
        Json& group = groupOf(call, "admin");
        Json* member = findBy(group["members"], "handle", lowered(call.id(1)));
        // A stranger and the owner get the same 409. The owner's level is fixed because the owner
        // has to remain an admin.
        if (!member || group["owner"] == lowered(call.id(1))) throw Refusal(409, "That level cannot be changed.");
        (*member)["level"] = call.text("level");
        tellGroup(group);
        return Json();
    });
    on("DELETE", "/groups/{}/members/{}", [this](const Call& call) {
        Json& group = groupOf(call, "admin");
        if (group["owner"] == lowered(call.id(1))) throw Refusal(409, "The owner cannot be removed.");
        // Before the erase, so that the removed member is told too.
        tellGroup(group);
        eraseBy(group["members"], "handle", lowered(call.id(1)));
        return Json();
    });

    on("GET", "/groups/{}/files", [this](const Call& call) {
        const Json& group = groupOf(call);
        Json list = Json::array();
        // Files hidden from the caller are skipped without a trace, in line with the 404 that
        // fileOf gives for them.
        for (const Json& file : group["files"])
            if (const Json view = groupFileView(group, file, call.user); view["my_access"] != "none")
                list.push_back(view);
        return list;
    });
    on("POST", "/groups/{}/files", [this](const Call& call) {
        Json& group = groupOf(call, "write");
        needBlobs(Json::array({call.text("manifest_sha256")}));
        // The parts are only checked to be in storage. The file record keeps the manifest's hash
        // and not theirs.
        needBlobs(call.value("part_hashes"));
        group["files"].push_back({{"id", newId("file")},
                                  {"title", call.text("title")},
                                  {"kind", call.text("kind")},
                                  {"manifest_sha256", call.text("manifest_sha256")},
                                  {"cover", call.value("cover_sha256")},
                                  {"default_access", call.text("default_access")},
                                  {"added_by", call.user},
                                  {"grants", Json::array()},
                                  {"download_count", 0},
                                  {"created_at", now()},
                                  {"updated_at", now()}});
        group["updated_at"] = now();
        tellGroup(group);
        return groupFileView(group, group["files"].back(), call.user);
    });
    on("DELETE", "/groups/{}/files/{}", [=, this](const Call& call) {
        // Called for its checks alone; the result is not needed. Write access to this file is
        // enough, so a "read" member with a "write" grant may delete it.
        fileOf(call, "write");
        eraseBy(groupOf(call)["files"], "id", call.id(1));
        tellGroup(groupOf(call));
        return Json();
    });
    on("GET", "/groups/{}/files/{}/download", [=, this](const Call& call) {
        Json& file = fileOf(call, "read");
        // Rises with each permitted request, even if the manifest is not stored and the list of
        // URLs is empty.
        file["download_count"] = int(file["download_count"]) + 1;
        const std::string name = file["manifest_sha256"];
        return Json{{"manifest_sha256", name}, {"urls", blob(name) ? Json{{name, blobUrl(name)}} : Json::object()}};
    });
    on("POST", "/groups/{}/files/{}/access", [=, this](const Call& call) {
        fileOf(call, "write")["default_access"] = call.text("default_access");
        tellGroup(groupOf(call));
        return Json();
    });
    on("POST", "/groups/{}/files/{}/grants", [=, this](const Call& call) {
        Json& file = fileOf(call, "write");
        const std::string handle = lowered(call.text("handle"));
        // Grants only adjust the access of members, so anyone outside the group is refused.
        if (!findBy(groupOf(call)["members"], "handle", handle)) throw Refusal(422, "@" + handle + " is no member.");
        // Removing the old grant first keeps one per person, so posting again changes the level
        // instead of adding a second entry.
        eraseBy(file["grants"], "handle", handle);
        file["grants"].push_back({{"handle", handle}, {"level", call.text("level")}});
        tellGroup(groupOf(call));
        return Json();
    });
    on("DELETE", "/groups/{}/files/{}/grants/{}", [=, this](const Call& call) {
        // The third id of the path is the handle. Without the grant, the person falls back to the
        // file's default and their group level.
        eraseBy(fileOf(call, "write")["grants"], "handle", lowered(call.id(2)));
        tellGroup(groupOf(call));
        return Json();
    });
}

// ---- Deliveries ----

Json World::deliveryView(const Json& delivery) {
    // The state is the same for all deliveries; the recipient's answer shows in status and in the
    // two times. The total covers the manifest alone.
    return {{"id", delivery["id"]},
            {"kind", delivery["kind"]},
            {"state", "ready"},
            {"title", delivery["title"]},
            {"message", delivery["message"]},
            {"total_bytes", sizeOf(Json::array({delivery["manifest_sha256"]}))},
            {"declined_at", delivery["declined_at"]},
            {"status", delivery["status"]},
            {"ownership", delivery["ownership"]},
            {"accepted_at", delivery["accepted_at"]},
            {"download_count", delivery["download_count"]},
            {"created_at", delivery["created_at"]},
            {"sender", card(delivery["sender"])},
            {"recipient", card(delivery["recipient"])},
            {"thumbnail_url", blobUrlOrNull(delivery["cover"])}};
}

void World::addDeliveryRoutes() {
    // Builds the handler for one side, so inbox and outbox share their code. The side is captured
    // as a pointer, which stays valid because both callers pass string literals. Deliveries of
    // kind "collab" appear in neither list.
    const auto listOf = [this](const char* side) {
        return [side, this](const Call& call) {
            Json list = Json::array();
            for (auto& [id, delivery] : family("deliveries"))
                if (delivery[side] == call.user && delivery["kind"] != "collab") list.push_back(deliveryView(delivery));
            return list;
        };
    };
    const auto tellBoth = [this](const Json& delivery) {
        for (const char* side : {"sender", "recipient"}) tell(delivery[side], "delivery", delivery["id"]);
    };
    on("GET", "/deliveries/inbox", listOf("recipient"));
    on("GET", "/deliveries/outbox", listOf("sender"));
    on("POST", "/deliveries", [=, this](const Call& call) {
        const std::string recipient = lowered(user(call.text("recipient_handle"))["handle"]);
        // A delivery to oneself skips the recipient's preference and starts as "delivered" with
        // its accepted time set, so it waits for no answer, and a later accept or decline gets
        // 409.
        const bool isToSelf = recipient == call.user;
        if (!isToSelf && user(recipient)["accepts_deliveries_from"] == "nobody")
            throw Refusal(403, "@" + recipient + " takes no deliveries.");
        needBlobs(Json::array({call.text("manifest_sha256")}));
        needBlobs(call.value("part_hashes"));
        const std::string id = newId("delivery");
        Json& delivery = family("deliveries")[id];
        delivery = {{"id", id},
                    {"kind", call.text("kind")},
                    {"title", call.text("title")},
                    {"message", call.text("message")},
                    {"manifest_sha256", call.text("manifest_sha256")},
                    {"cover", call.value("cover_sha256")},
                    {"ownership", call.text("ownership")},
                    {"sender", call.user},
                    {"recipient", recipient},
                    {"status", isToSelf ? "delivered" : "pending"},
                    {"accepted_at", isToSelf ? Json(now()) : Json()},
                    {"declined_at", nullptr},
                    {"download_count", 0},
                    {"created_at", now()}};
        // A "collab" delivery raises no notice, just as it is kept out of the lists.
        if (delivery["kind"] != "collab") tellBoth(delivery);
        return Json{{"delivery", deliveryView(delivery)}, {"claim_token", newUuid()}};
    });
    // Records the recipient's one answer, writing the current time into the field named by the
    // last argument. Anyone else, the sender included, gets 404.
    const auto answerDelivery = [=, this](const Call& call, const char* status, const char* time) {
        Json& delivery = find("deliveries", call.id());
        if (delivery["recipient"] != call.user) throw Refusal(404, "Not found.");
        // Only a pending delivery can be answered, so a second accept or a change of mind is
        // refused and the first time stays.
        if (delivery["status"] != "pending") throw Refusal(409, "It was answered already.");
        delivery["status"] = status;
        delivery[time] = now();
        tellBoth(delivery);
        return Json();
    };
    on("POST", "/deliveries/{}/accept",
       [=](const Call& call) { return answerDelivery(call, "delivered", "accepted_at"); });
    on("POST", "/deliveries/{}/decline",
       [=](const Call& call) { return answerDelivery(call, "declined", "declined_at"); });
    on("DELETE", "/deliveries/{}", [=, this](const Call& call) {
        // Sender and recipient share this one record, so when either deletes it, it is gone for
        // both. The copy lets both be told afterwards.
        const Json delivery = find("deliveries", call.id());
        if (delivery["sender"] != call.user && delivery["recipient"] != call.user) throw Refusal(404, "Not found.");
        family("deliveries").erase(call.id());
        tellBoth(delivery);
        return Json();
    });
    on("GET", "/deliveries/{}/download", [=, this](const Call& call) {
        Json& delivery = find("deliveries", call.id());
        const bool isMine = delivery["recipient"] == call.user || delivery["sender"] == call.user;
        // A "collab" delivery opens for any caller who has its id; the others open only for their
        // two sides.
        if (!isMine && delivery["kind"] != "collab") throw Refusal(404, "Not found.");
        // A pending delivery passes, so the recipient can fetch it before accepting.
        if (delivery["status"] == "declined" || delivery["status"] == "expired")
            throw Refusal(410, "It can no longer be downloaded.");
        delivery["download_count"] = int(delivery["download_count"]) + 1;
        const std::string name = delivery["manifest_sha256"];
        // Without a stored manifest the answer still names it but carries an empty object of URLs.
        return Json{{"manifest_sha256", name}, {"urls", blob(name) ? Json{{name, blobUrl(name)}} : Json::object()}};
    });
}

}  // namespace quillo::test_cloud
