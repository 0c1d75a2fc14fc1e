#pragma once

#include "app/engine/context/editor_context.h"
#include "app/tracker/panels/library/mocap_library_panel.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// The document's takes, and below them what plays them: all that a performance needs of them.
class MocapView final : public Panel {
public:
    explicit MocapView(EditorContext& session) : session_(session) {}

protected:
    View build() override {
        return column(
            {widget<MocapLibraryPanel>([this] { return std::make_unique<MocapLibraryPanel>(session_); }).expand(),
             widget<MocapTransportBar>([this] { return std::make_unique<MocapTransportBar>(session_); })});
    }

private:
    EditorContext& session_;
};

}  // namespace quillo
