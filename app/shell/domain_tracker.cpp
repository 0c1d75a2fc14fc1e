/*
 * Connects face tracking to the studio through one constant of hooks. Its panel hook fills the
 * table with what can be made for a session, and its title bar hook builds a chip for the linked
 * phone. Both hand over factories that run later, so they capture values or the service locator
 * and look up nothing that may change by then.
 */
#include "app/engine/context/editor_context.h"
#include "app/rig/panels/expression/performed_face.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/domains.h"
#include "app/shell/service_locator.h"
#include "app/shell/tracker_services.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/panels/device/phone_link_chip.h"
#include "app/tracker/panels/keyframes/mocap_keyframe_list.h"
#include "app/tracker/panels/library/mocap_library_panel.h"
#include "app/tracker/panels/rack/mocap_rack.h"
#include "app/tracker/panels/rack/mocap_view.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"

namespace quillo {

namespace {

// Two places show the same panel class with a different setting, so the setting is captured by
// value: the factory runs long after this call has returned.
PanelTable::Make faceView(MocapPointCloudView::Shows shows) {
    return [shows](EditorContext& session) { return std::make_unique<PerformedFace>(session, shows); };
}

void addTrackerPanels(ServiceLocator&, PanelTable& panels) {
    panels.add<MocapLibraryPanel>(PanelPlace::library);
    panels.add(PanelPlace::headView, faceView(MocapPointCloudView::Shows::pointsOnly));
    panels.add<MocapTransportBar>(PanelPlace::headTransport);
    panels.add(PanelPlace::mocapView, faceView(MocapPointCloudView::Shows::headAndGaze));
    panels.add<RigTransportBar>(PanelPlace::mocapTransport);
    panels.add<MocapView>(PanelPlace::stageMocap);
    panels.add<MocapKeyframeList>(PanelPlace::physicalKeyframes);
    panels.add<MocapRack>(PanelPlace::devicePanel);
}

// The chip gets a function instead of a session, because the current tab changes while the chip
// stays. The locator is captured by reference and has to outlive the chip, and a tab must be
// current whenever the function is called.
View linkedPhone(ServiceLocator& services) {
    const auto front = [&services] { return &services.get<TabManager>().current()->context(); };
    return widget<PhoneLinkChip>(
        [&services, front] { return std::make_unique<PhoneLinkChip>(services.get<PhoneLinkService>(), front); });
}

}  // namespace

const Domain kTrackerDomain{.addServices = registerTracker,
                            .addSessionParts = addTrackerParts,
                            .addPanels = addTrackerPanels,
                            .titleBarStatus = linkedPhone,
                            .beginSession = beginTracking,
                            .start = startTracker};

}  // namespace quillo
