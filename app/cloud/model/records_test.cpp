/*
 * Pins down how API records are read from JSON, written back and printed, using records from
 * several headers as samples. The tests separate three outcomes of reading: a fallback value, an
 * empty result for JSON of the wrong outer shape, and a JsonError for a missing or badly typed
 * required field. The writing tests fix key order, nulls and UTC times, and the last test keeps
 * secrets out of printed text.
 */
#include <gmock/gmock.h>

#include "app/cloud/model/collab_records.h"
#include "app/cloud/model/group_records.h"
#include "app/cloud/model/project_records.h"
#include "app/cloud/model/support_records.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

const QByteArray kUser = R"({"name": "Mira", "handle": "mira"})";

// Takes the text by value because replace changes it in place. Each USER is replaced, so the group
// sample below gets its three users from one call.
Json with(QByteArray text) { return parseJson(text.replace("USER", kUser)); }

TEST(ApiRecord, ReadsWithDefaultsAndRefusesWhatLacksARequiredField) {
    // A null role and a number where a bool belongs both fall back to the defaults here and raise
    // no error.
    const PublicUserOut user = *readApiRecord<PublicUserOut>(parseJson(R"({"name": "Mira", "handle": "mira", "role": null, "is_verified": 1})"));
    EXPECT_EQ(user.role, "other");
    EXPECT_FALSE(user.isVerified);
    EXPECT_EQ(user.displayName, std::nullopt);

    const ProjectOut project = *readApiRecord<ProjectOut>(with(R"({"id": "p", "name": "Face", "description": "", "head_seq": null, "updated_at": 0, "owner": USER})"));
    EXPECT_TRUE(project.isMine);
    EXPECT_EQ(project.headSeq, std::nullopt);
    // The number 0 is read as the epoch and written as text with milliseconds in UTC.
    EXPECT_EQ(apiTimeText(project.updatedAt), "1970-01-01T00:00:00.000Z");
    EXPECT_EQ(writeApiRecord(project)["thumbnail_url"], Json());

    // An array in place of an object gives an empty result, not an exception.
    EXPECT_EQ(readApiRecord<QuotaOut>(parseJson("[]")), std::nullopt);
    // One key is missing, one number is sent as a string, and one is written as 12.0, which a
    // whole-number field refuses.
    for (const char* damaged : {R"({"bytes_limit": 1, "bytes_used": 2})", R"({"bytes_limit": 1, "bytes_used": 2, "bytes_available": "3"})",
                                R"({"bytes_limit": 1, "bytes_used": 2, "bytes_available": 12.0})"})
        EXPECT_THROW(readApiRecord<QuotaOut>(parseJson(damaged)), JsonError) << damaged;
    EXPECT_THROW(readApiRecord<ProjectOut>(with(R"({"id": "p", "name": "", "description": "", "updated_at": "soon", "owner": USER})")), JsonError);
}

TEST(ApiRecord, ListsLeaveOutWhatIsNoObjectAndFailWithAnElement) {
    const auto options = [](const char* list) { return readApiList<PollOptionOut>(parseJson(list)); };
    EXPECT_THAT(options(R"([1, "a", {"id": "a", "label": "A"}])"), ElementsAre(PollOptionOut{"a", "A"}));
    EXPECT_THAT(options(R"({"id": "a"})"), ElementsAre());
    // One object without its label fails the whole list, unlike the 1 and "a" above, which are
    // skipped.
    EXPECT_THROW(options(R"([{"id": "a", "label": "A"}, {"id": "b"}])"), JsonError);

    // The first member lacks its level and joining time and is dropped while the group still
    // reads. An object in place of the invites list does not fail it either.
    const GroupDetailOut group = *readApiRecord<GroupDetailOut>(with(
        R"({"id": "g", "name": "G", "description": "", "owner": USER, "my_level": "read", "member_count": 2, "file_count": 0, "total_bytes": 0,
                 "created_at": 0, "updated_at": 0, "members": [{"user": USER}, {"user": USER, "level": "read", "joined_at": 0}], "invites": {}})"));
    EXPECT_EQ(group.members.size(), 1u);
}

TEST(ApiRecord, WritesEveryKeyInOrder) {
    ProfileIn profile;
    profile.acceptsDeliveriesFrom = "nobody";
    EXPECT_EQ(jsonText(writeApiRecord(profile)),
              R"({"display_name":null,"bio":null,"role":null,"directory_listed":null,"accepts_deliveries_from":"nobody"})");

    // 10:30:00.25 at one hour ahead of UTC must come out as 09:30:00.250Z.
    const QDateTime time = QDateTime::fromString("2025-03-01T10:30:00.25+01:00", Qt::ISODateWithMs);
    const PollVoteOut vote{.optionIds = {"a", "b"}, .otherText = "c", .updatedAt = time};
    const Json json = writeApiRecord(vote);
    EXPECT_EQ(jsonText(json), R"({"option_ids":["a","b"],"other_text":"c","updated_at":"2025-03-01T09:30:00.250Z"})");
    // The time read back is in UTC and the original has an offset; they are equal because
    // QDateTime compares the moment, not the notation.
    EXPECT_EQ(readApiRecord<PollVoteOut>(json), vote);
}

TEST(ApiRecord, PrintsItselfWithoutItsSecrets) {
    EXPECT_EQ(apiRecordText(QuotaOut{10, 4, 6}), "QuotaOut[bytesLimit=10, bytesUsed=4, bytesAvailable=6]");
    CollabInviteOut invite;
    invite.turnUsername = "relay-user";
    invite.turnCredential = SecretText{"relay-password"};
    EXPECT_TRUE(apiRecordText(invite).contains("turnUsername=relay-user, turnCredential=•••, peerCandidates=null"));
    EXPECT_EQ(writeApiRecord(invite)["turn_credential"], "relay-password");
}

}  // namespace
