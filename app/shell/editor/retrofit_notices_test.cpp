/*
 * Checks level and wording of the notice after a cage edit, for a good refit and for one that
 * calls for a warning.
 */
#include "app/shell/editor/retrofit_notices.h"

#include <gtest/gtest.h>

#include "app/document/model/layer_tree.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {
namespace {

TEST(RetrofitNotices, tellHowWellAuthoredThingsFollowedACage) {
    TestEditingSession session;
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 1, .name = "Lip"}));
    session.document.part<ExpressionList>().add({.id = "e", .name = "Smile"});
    const auto text = [&](const CageRetrofitService::LayerReports& edit, bool isTrained = false) {
        const Notice notice = retrofitNotice(session.document, edit, isTrained);
        // The "! " puts the level into the text, so one comparison covers both.
        return (notice.level == AppNoticeKind::warning ? "! " : "") + notice.message.toStdString();
    };
    EXPECT_EQ(text({1, {{"expr:e", {.rmsError = 0.44}}}}),
              "Cage edit on \"Lip\": 1 authored asset refit · worst expression \"Smile\" (rms 0.4px)");
    // Neither layer 7 nor "pose:gone" is in the document, so number and raw id are shown. The
    // worst goes by rms: 0.5 beats 0.4 despite the other's maxError of 3.2.
    EXPECT_EQ(text({7, {{"expr:e", {.rmsError = 0.4, .maxError = 3.2}}, {"pose:gone", {.rmsError = 0.5}}}}, true),
              "! Cage edit on \"#7\": 2 authored assets refit · worst pose:gone (rms 0.5px) · 1 degraded · kernel fit is "
              "stale — re-run Fit");
}

}  // namespace
}  // namespace quillo
