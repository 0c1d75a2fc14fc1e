#include "app/files/bundle/project_sections.h"

#include <gmock/gmock.h>

#include "app/document/model/document_state.h"

using namespace quillo;

namespace {

TEST(ProjectSections, KeepsWhatNobodyKnows) {
    std::string order;
    Json clips;
    ProjectSections sections;
    sections.add({.key = "clips", .write = [&](DocumentState&) { return clips; },
                  .read = [&](DocumentState&, const Json& value) { clips = value, order += "clips "; }});
    sections.add({.key = "oldClips", .read = [&](DocumentState&, const Json& value) { order += value.is_null() ? "none " : "old "; }});
    EXPECT_THROW(sections.add({.key = "clips", .read = {}}), std::logic_error);

    DocumentState document;
    sections.read(document, parseJson(R"({"wings":{"b":1.0,"a":null},"oldClips":[2],"clips":[1]})"));
    EXPECT_EQ(order, "clips old ");
    EXPECT_EQ(encodeCanonicalJson(sections.write(document)), R"({"clips":[1],"wings":{"a":null,"b":1.0}})");

    sections.read(document, Json::object());
    EXPECT_EQ(order, "clips old clips none ");
    EXPECT_EQ(encodeCanonicalJson(sections.write(document)), "{}") << "a new document";
}

}  // namespace
