/*
 * Pins down how enumeration members turn into names, command ids, actions and stored numbers, and
 * back again. Matching has to be exact, and unknown input has to end in an empty optional, `none`,
 * `outside` or `unknown`. The later tests cover equality and hashing of cloud places and the texts
 * that logs show. The tests share no state and may run in any order.
 */
#include <cmath>
#include <limits>

#include <gmock/gmock.h>

#include "app/base/cloud_place.h"
#include "app/base/failures.h"
#include "app/base/shell_enums.h"
#include "app/base/stage_enums.h"
#include "app/base/layer_enums.h"
#include "app/base/tool_enums.h"

using namespace quillo;

namespace {

// The text given here replaces only the type's name in log lines; code still says DragKind. The
// macro also defines a function, so it must stand at namespace scope.
QUILLO_ENUM_AS(DragKind, "_DragKind", none, node, hTan)

TEST(EnumNames, NameTextAndBack) {
    EXPECT_EQ(enumText(AppTool::inverseBrush), "AppTool.inverseBrush");
    EXPECT_EQ(enumText(DragKind::hTan), "_DragKind.hTan");
    EXPECT_EQ(kEnumCount<AppTool>, 11);
    EXPECT_EQ(enumFromName<AppTool>(QStringLiteral("animation")), AppTool::animation);
    EXPECT_EQ(enumFromName<AppTool>("Animation"), std::nullopt);
    EXPECT_EQ(enumFromName<AppTool>(""), std::nullopt);
    // A member's number is its position, so a member inserted before colorBurn would shift it from
    // 8 to 9.
    EXPECT_EQ(int(LayerBlendMode::colorBurn), 8);
}

TEST(AppAction, CommandIdsAreMatchedWhole) {
    const std::pair<const char*, AppAction> cases[] = {
        {"tool_inverse_brush", AppAction::toolInverseBrush},
        {"redo_alt", AppAction::redoAlt},
        {"cancel", AppAction::cancel},
        {"light_aim_right", AppAction::lightAimRight},
        {"Cancel", AppAction::none},
        {"tool_", AppAction::none},
        {"", AppAction::none},
        {"none", AppAction::none},
    };
    for (const auto& [id, action] : cases) EXPECT_EQ(actionOfCommandId(id), action) << id;
    // Counts the actions that have a command id; giving another action an id changes the total
    // below.
    int ids = 0;
    for (const AppAction action : enumMembers<AppAction>()) ids += !commandId(action).isEmpty();
    EXPECT_EQ(ids, 64);
}

TEST(ShellEnums, TextsAndActions) {
    for (const AppMode mode : enumMembers<AppMode>()) {
        EXPECT_EQ(modeOfName(modeName(mode)), mode);
        // Ties two enumerations together by spelling: the action of a mode must be named "mode"
        // followed by the mode's name.
        EXPECT_EQ(enumName(actionOfMode(modeName(mode))), "mode" + modeName(mode));
    }
    EXPECT_EQ(modeOfName("rig"), std::nullopt);
    EXPECT_EQ(rightPanelOfId("Mocap"), ModeRightPanel::mocap);
    EXPECT_EQ(rightPanelOfId("Gone"), std::nullopt);
    EXPECT_EQ(panelAction(RigPanel::key), AppAction::rigPanelKey);
    EXPECT_EQ(latchAction(ToolLatch::stageLight), AppAction::stageLight);
}

TEST(ToolEnums, BindRoleFromStoredWeights) {
    // Five roles stand against four weights: index 4 lies past the end and must give `outside`, as
    // NaN at index 3 does. The anchor range takes in 0.5 but not 0.49.
    const float weights[] = {0.49f, 0.5f, 1.5f, std::numeric_limits<float>::quiet_NaN()};
    const FfdBindRole roles[] = {FfdBindRole::outside, FfdBindRole::cageAnchor, FfdBindRole::interior,
                                 FfdBindRole::outside, FfdBindRole::outside};
    for (std::size_t i = 0; i < std::size(roles); ++i) EXPECT_EQ(ffdBindRole(weights, i), roles[i]) << i;
}

TEST(StageEnums, UnknownBakeStates) {
    EXPECT_EQ(depthBakeState(2), DepthBakeState::failed);
    for (const int status : {3, -1, 99}) EXPECT_EQ(depthBakeState(status), DepthBakeState::unknown);
}

TEST(CloudPlace, ComparesOnlyWhatCounts) {
    // Page and business page are set although a files view uses neither; they must change neither
    // equality nor the hash, since equal keys need equal hashes.
    CloudPlace files = CloudPlace::ofView(CloudView::files);
    files.page = CloudGroupPage::settings;
    files.business = CloudBusinessPage::members;
    EXPECT_EQ(files, CloudPlace());
    EXPECT_EQ(qHash(files), qHash(CloudPlace()));
    EXPECT_FALSE(CloudPlace::ofGroup("g") == CloudPlace::ofGroup("g", CloudGroupPage::settings));
    EXPECT_FALSE(CloudPlace::ofCompany(CloudBusinessPage::info) == CloudPlace::ofCompany(CloudBusinessPage::members));
    EXPECT_EQ(placeText(CloudPlace::ofGroup("g7")),
              "CloudPlace(CloudView.groups, group: g7, page: CloudGroupPage.files, business: CloudBusinessPage.info)");
}

TEST(RecordTexts, AsLogsShowThem) {
    EXPECT_STREQ(ApiError(404, "Not found").what(), "HTTP 404: Not found");
    EXPECT_STREQ(BundleTooNewException("4.0.0").what(), "BundleTooNewException: format 4.0.0");
}

}  // namespace
