/*
 * Answers the test cloud's requests for storage and for versioned projects. Bytes arrive in
 * numbered parts, and completing an upload joins them into a blob named by its SHA-256. Project
 * versions then refer to blobs by that name: a version is taken only when its manifest and parts
 * are stored, and a download hands out URLs for them. The project handlers share a few lambdas
 * that find the record, check the caller's role, shape the answer and tell the owner and members
 * of a change. Records are JSON objects edited in place through references.
 */
#include <algorithm>

#include "app/cloud/test_cloud/world.h"

namespace quillo::test_cloud {

// ---- Storage: blobs by the hash of their bytes ----

std::string World::putBlob(std::string bytes) {
    // Hashed before the move below empties the argument. Equal bytes give an equal name, so
    // storing them twice keeps one blob.
    const std::string name = sha256Of(bytes);
    blobs_[name] = std::move(bytes);
    return name;
}

// Null means the blob is not stored, and callers use that as their test. The pointer leads into
// blobs_, so it must not outlive the entry.
const std::string* World::blob(const std::string& name) const {
    const auto found = blobs_.find(name);
    return found == blobs_.end() ? nullptr : &found->second;
}

// Sending a part number again replaces its bytes, so a client can retry a part. The tag, with its
// quotes, is the first 32 characters of the hash; completing the upload recomputes it from the
// stored bytes and compares.
std::string World::putPart(const std::string& upload, int part, std::string bytes) {
    const auto found = uploads_.find(upload);
    if (found == uploads_.end()) throw Refusal(404, "There is no such upload.");
    const std::string tag = '"' + sha256Of(bytes).substr(0, 32) + '"';
    found->second.parts[part] = std::move(bytes);
    return tag;
}

// Does not look the blob up, so a caller that promises a working download tests blob() first.
std::string World::blobUrl(const std::string& name) const { return address_ + "/blobs/" + name + "?signature=secret"; }

// A record without a cover holds null, and that null passes through to the client.
Json World::blobUrlOrNull(const Json& name) const { return name.is_string() ? Json(blobUrl(name)) : Json(); }

// Names that are not stored add nothing, and a repeated name counts each time: a 10-byte blob
// listed twice gives 20.
std::size_t World::sizeOf(const Json& names) const {
    std::size_t size = 0;
    for (const Json& name : names)
        if (const std::string* bytes = blob(name)) size += bytes->size();
    return size;
}

// Stops at the first entry that is not a stored blob; an empty list passes. The type is tested
// first because blob() needs a string.
void World::needBlobs(const Json& names) const {
    for (const Json& name : names)
        if (!name.is_string() || !blob(name)) throw Refusal(422, "The storage lacks " + name.dump() + ".");
}

void World::addStorageRoutes() {
    // The first step of an upload: the client asks what is lacking, opens an upload for each such
    // blob, puts its parts and then completes it.
    on("POST", "/storage/missing", [this](const Call& call) {
        Json missing = Json::array();
        // Each missing hash is reported once: asking for a, b, a when only b is stored gives just
        // a.
        for (const Json& name : call.value("hashes"))
            if (!blob(name) && std::find(missing.begin(), missing.end(), name) == missing.end())
                missing.push_back(name);
        return Json{{"missing", missing}};
    });
    on("POST", "/storage/uploads", [this](const Call& call) {
        const std::size_t size = call.value("size_bytes");
        call.text("content_type");
        // The number is kept as text in uploads_, since the later routes look it up by the text of
        // the path.
        const int number = ++counter_;
        uploads_[std::to_string(number)] = {call.text("sha256"), size, {}};
        // Rounds up, so one byte more than partSize makes two parts, exactly partSize makes one,
        // and an empty blob makes none. Part numbers start at 1.
        const std::size_t count = (size + partSize - 1) / partSize;
        Json urls = Json::object();
        for (std::size_t part = 1; part <= count; ++part)
            urls[std::to_string(part)] =
                address_ + "/uploads/" + std::to_string(number) + "/" + std::to_string(part) + "?signature=secret";
        return Json{{"upload_id", number}, {"part_size", partSize}, {"part_count", count}, {"part_urls", urls}};
    });
    on("POST", "/storage/uploads/{}/complete", [this](const Call& call) {
        const auto found = uploads_.find(call.id());
        if (found == uploads_.end()) throw Refusal(404, "There is no such upload.");
        std::string whole;
        // The parts must be listed as 1, 2, 3 without a gap, because they are joined in the order
        // of the list. A list cut short at its end passes this loop but fails the size test below.
        int expected = 1;
        for (const Json& part : call.value("parts")) {
            const std::string& bytes = found->second.parts[part.at("PartNumber")];
            if (part["PartNumber"] != expected++ || part.at("ETag") != '"' + sha256Of(bytes).substr(0, 32) + '"')
                throw Refusal(422, "The parts do not match.");
            whole += bytes;
        }
        // Both values are taken before the erase, which ends the life of what the iterator points
        // to.
        const std::string name = found->second.name;
        const bool isWhole = whole.size() == found->second.size && sha256Of(whole) == name;
        // The upload is dropped even when the whole turns out wrong, so the client must open a new
        // one. A mismatch in a single part throws earlier and leaves the upload open for another
        // try.
        uploads_.erase(found);
        if (!isWhole) throw Refusal(422, "The bytes do not match their hash.");
        putBlob(std::move(whole));
        return Json();
    });
    // Erasing an unknown number changes nothing, so cancelling twice succeeds as well.
    on("DELETE", "/storage/uploads/{}", [this](const Call& call) {
        uploads_.erase(call.id());
        return Json();
    });
}

// ---- Projects and their versions ----

void World::addProjectRoutes() {
    // The head is the last element of versions, which works because new versions are appended. A
    // project without versions shows null for the head and the thumbnail.
    const auto view = [this](const Json& project, const std::string& viewer) {
        const Json& versions = project["versions"];
        return Json{{"id", project["id"]},
                    {"name", project["name"]},
                    {"description", project["description"]},
                    {"head_seq", versions.empty() ? Json() : versions.back()["seq"]},
                    {"updated_at", project["updated_at"]},
                    {"thumbnail_url", versions.empty() ? Json() : blobUrlOrNull(versions.back()["cover"])},
                    {"owner", card(project["owner"])},
                    {"is_mine", project["owner"] == viewer}};
    };
    // Membership is tested before ownership, so an outsider gets 404 even on owner-only calls,
    // while a member gets 403 there. The explicit return type matters: without it the lambda would
    // return a copy and edits would be lost.
    const auto projectOf = [this](const Call& call, bool ownerOnly) -> Json& {
        Json& project = find("projects", call.id());
        const bool isMine = project["owner"] == call.user;
        if (!isMine && !findBy(project["members"], "handle", call.user)) throw Refusal(404, "Not found.");
        if (!isMine && ownerOnly) throw Refusal(403, "Only the owner can do this.");
        return project;
    };
    // The second id of the path is the version's seq, not its "id". It is compared as text, so "3"
    // finds seq 3 but "03" finds nothing.
    const auto versionOf = [projectOf](const Call& call) -> Json& {
        for (Json& version : projectOf(call, false)["versions"])
            if (std::to_string(int(version["seq"])) == call.id(1)) return version;
        throw Refusal(404, "There is no such version.");
    };
    // Reads the people from the record it is given, so it has to run while they are still listed
    // there.
    const auto tellAll = [this](const Json& project) {
        tell(project["owner"], "project", project["id"]);
        for (const Json& member : project["members"]) tell(member["handle"], "project", project["id"]);
    };

    on("GET", "/projects", [=, this](const Call& call) {
        Json list = Json::array();
        for (auto& [id, project] : family("projects"))
            if (project["owner"] == call.user || findBy(project["members"], "handle", call.user))
                list.push_back(view(project, call.user));
        return list;
    });
    on("POST", "/projects", [=, this](const Call& call) {
        const std::string id = newId("project");
        Json& project = family("projects")[id];
        project = {{"id", id},
                   {"name", call.text("name")},
                   {"description", call.textOr("description", "")},
                   {"owner", call.user},
                   {"members", Json::array()},
                   {"versions", Json::array()},
                   {"next_seq", 1},
                   {"updated_at", now()}};
        tellAll(project);
        return view(project, call.user);
    });
    on("DELETE", "/projects/{}", [=, this](const Call& call) {
        // A copy, since the record is erased before its owner and members are told.
        const Json project = projectOf(call, true);
        family("projects").erase(call.id());
        tellAll(project);
        return Json();
    });
    on("GET", "/projects/{}/snapshots", [=](const Call& call) {
        Json list = Json::array();
        const Json& versions = projectOf(call, false)["versions"];
        // Walks backwards to list the newest version first. The parts and the cover are left out
        // of the list.
        for (auto version = versions.rbegin(); version != versions.rend(); ++version) {
            Json shown;
            for (const char* key : {"id", "seq", "message", "label", "total_bytes", "manifest_sha256", "created_at"})
                shown[key] = (*version)[key];
            list.push_back(shown);
        }
        return list;
    });
    on("POST", "/projects/{}/snapshots", [=, this](const Call& call) {
        Json& project = projectOf(call, false);
        // The blobs are checked before the counter moves, so a version refused for a missing blob
        // uses up no number.
        Json blobs = call.value("part_hashes");
        needBlobs(blobs);
        needBlobs(Json::array({call.text("manifest_sha256")}));
        // Numbers are not reused: after versions 1, 2 and 3, deleting 3 still makes the next one
        // 4.
        const int seq = project["next_seq"];
        project["next_seq"] = seq + 1;
        project["updated_at"] = now();
        // The total covers the parts but not the manifest. A version sent without a cover stores
        // null.
        project["versions"].push_back(
            {{"id", newId("version")},
             {"seq", seq},
             {"message", call.text("message")},
             {"label", call.text("label")},
             {"total_bytes", sizeOf(blobs)},
             {"manifest_sha256", call.text("manifest_sha256")},
             {"created_at", now()},
             {"parts", blobs},
             {"cover", call.body.contains("cover_sha256") ? call.body["cover_sha256"] : Json()}});
        tellAll(project);
        return Json{{"seq", seq}};
    });
    on("DELETE", "/projects/{}/snapshots/{}", [=, this](const Call& call) {
        // Copied out as a number because the array it comes from is replaced below.
        const int seq = versionOf(call)["seq"];
        Json& project = projectOf(call, true);
        if (project["versions"].size() == 1) throw Refusal(409, "A project keeps its last version.");
        // The order is kept, so deleting the head makes the version before it the new head: 1, 2,
        // 3 without 3 shows head_seq 2.
        Json rest = Json::array();
        for (const Json& version : project["versions"])
            if (version["seq"] != seq) rest.push_back(version);
        project["versions"] = rest;
        tellAll(project);
        return Json();
    });
    on("POST", "/projects/{}/snapshots/{}/download", [=, this](const Call& call) {
        const Json& version = versionOf(call);
        Json urls = Json::object();
        const std::string manifest = version["manifest_sha256"];
        if (blob(manifest)) urls[manifest] = blobUrl(manifest);
        for (const Json& part : call.value("part_hashes")) {
            const std::string name = part;
            const auto& parts = version["parts"];
            // A part gets a URL only if this version lists it and its blob is stored. Others are
            // left out without an error, so the client has to compare the answer with its request.
            if (blob(name) && std::find(parts.begin(), parts.end(), part) != parts.end()) urls[name] = blobUrl(name);
        }
        return Json{{"manifest_sha256", manifest}, {"urls", urls}};
    });

    on("GET", "/projects/{}/members", [=, this](const Call& call) {
        // The owner is not among the members, so this list does not show them.
        Json list = Json::array();
        for (const Json& member : projectOf(call, false)["members"])
            list.push_back(
                {{"user", card(member["handle"])}, {"role", "editor"}, {"created_at", member["created_at"]}});
        return list;
    });
    on("POST", "/projects/{}/members", [=, this](const Call& call) {
        Json& project = projectOf(call, true);
        // The handle is taken from the user's record and lowered, since members are stored and
        // compared in that form.
        const std::string handle = lowered(user(call.text("handle"))["handle"]);
        // The caller is the owner here, so the first test keeps the owner out of the members.
        if (handle == call.user || findBy(project["members"], "handle", handle))
            throw Refusal(409, "@" + handle + " works on it already.");
        project["members"].push_back({{"handle", handle}, {"created_at", now()}});
        tellAll(project);
        return Json();
    });
    on("DELETE", "/projects/{}/members/{}", [=, this](const Call& call) {  // by the user's id
        Json& project = projectOf(call, true);
        for (const Json& member : project["members"]) {
            // A copy, because the member it comes from is erased below. The loop must end right
            // after that, as the array has changed under it.
            const std::string handle = member["handle"];
            if (card(handle)["id"] != call.id(1)) continue;
            // Told before the removal, so that the removed person hears of it too.
            tellAll(project);
            eraseBy(project["members"], "handle", handle);
            return Json();
        }
        throw Refusal(404, "Not found.");
    });
}

}  // namespace quillo::test_cloud
