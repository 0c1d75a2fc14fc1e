#include <gtest/gtest.h>

#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/editor/editor_testing.h"
#include "app/shell/service_locator.h"
#include "app/shell/tool_names/tool_names.h"

namespace quillo {
namespace {

TEST(CanvasDomain, eachToolOfTheRackWorksOnTheCanvasAndHasACard) {
    const Domain* const domains[] = {&kCanvasDomain, &kMotionDomain};
    ServiceLocator noServices;
    PanelTable panels;
    for (const Domain* domain : domains) domain->addPanels(noServices, panels);

    ServicesForTests app;
    ActiveTool chosen;
    EditorServices services = app.services(&chosen);
    services.addParts = [&](SessionParts& parts) { parts.lend(app.workers); };
    services.begin = [&](EditorContext& session) {
        for (const Domain* domain : domains) domain->beginSession(session);
    };
    EditorController editor(services);

    for (const AppMode workspace : enumMembers<AppMode>()) {
        for (const auto rack : {firstToolsOf(workspace), toolsOf(workspace)}) {
            for (const AppTool tool : rack) {
                SCOPED_TRACE(enumText(tool).toStdString());
                chosen.set(tool);
                EXPECT_TRUE(editor.tools().active()) << "no domain adds the tool to the session";
                EXPECT_TRUE(panels.hasToolSettings(tool)) << "no domain adds its card to the panels";
            }
        }
    }
}

}  // namespace
}  // namespace quillo
