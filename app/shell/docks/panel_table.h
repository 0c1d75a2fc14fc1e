#pragma once

#include <functional>
#include <map>
#include <memory>

#include "app/base/enum_names.h"
#include "app/base/shell_enums.h"
#include "app/ui/view/view.h"

namespace quillo {

struct EditorContext;

/// The places of the editor screen that hold a panel.
QUILLO_ENUM(PanelPlace,
            // left docks
            layers, scenes, library, cloudTree,
            // centre
            canvasFoot, headView, headTransport, stageView, stageWindow, cloudPage,
            // views of the rig workspace's mocap pane, and what stands below each of them
            mocapView, transitionGraph, transitionMap, mocapTransport,
            // right docks
            imageKeyframes, rigBrowser, rigBrowserFoot, physicalKeyframes, stageMocap, stageLights, stageKeyPairs,
            // control docks, from left to right
            poseLayerSection, poseBinding, newExpression, layerSection, posePanel, expressionPanel, transitionPanel,
            animationPanel, keyPanel, rigModelPanel, stagingPanel, stageLightPanel, stageModelPanel, stageCollabPanel,
            devicePanel)

/// The one table in which each panel of the studio stands. A place without an entry is left out of the screen.
class PanelTable {
public:
    using Make = std::function<std::unique_ptr<QWidget>(EditorContext& session)>;
    using MakeOnce = std::function<std::unique_ptr<QWidget>()>;
    using Condition = std::function<bool(EditorContext& session)>;

    /// A panel of one session, made anew for each. `isWanted` says when it is shown; the dock asks again whenever the
    /// session, its selection, its tools or the workspace tell.
    void add(PanelPlace place, Make make, Condition isWanted = {}) {
        places_[place] = {std::move(make), {}, std::move(isWanted)};
    }
    /// The same for a panel that is made from the session's context alone.
    template <class Panel>
    void add(PanelPlace place, Condition isWanted = {}) {
        add(place, [](EditorContext& session) { return std::make_unique<Panel>(session); }, std::move(isWanted));
    }
    /// A panel of the whole studio, which stays when another document comes to the front.
    void addLasting(PanelPlace place, MakeOnce make) { places_[place] = {{}, std::move(make), {}}; }

    /// What the control dock shows while a tool is active.
    void addToolSettings(AppTool tool, Make make) { tools_[tool] = {std::move(make), {}, {}}; }
    template <class Panel>
    void addToolSettings(AppTool tool) {
        addToolSettings(tool, [](EditorContext& session) { return std::make_unique<Panel>(session); });
    }

    bool has(PanelPlace place) const { return places_.contains(place); }
    bool isWanted(PanelPlace place, EditorContext& session) const;
    bool hasToolSettings(AppTool tool) const { return tools_.contains(tool); }

    /// Describes the panel of a place; an empty view where there is none or where it isn't wanted. `sessionNumber` is
    /// another one for each session, so that no panel is given to the next one. `keepAlive` is held until the panel
    /// has ended.
    struct Session {
        EditorContext& context;
        int number;
        std::shared_ptr<void> keepAlive;
    };
    View view(PanelPlace place, const Session& session) const;
    View toolSettings(AppTool tool, const Session& session) const;

private:
    struct Entry {
        Make make;
        MakeOnce makeOnce;
        Condition isWanted;
    };
    static View viewOf(const Entry& entry, int key, const Session& session);

    std::map<PanelPlace, Entry> places_;
    std::map<AppTool, Entry> tools_;
};

}  // namespace quillo
