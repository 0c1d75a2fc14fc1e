/*
 * Builds a button that shows whether mirroring is on and flips the document's MirrorSwitch when
 * tapped, the same value CanvasRulers listens to.
 */
#include "app/tools/rulers/mirror_toggle.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/mirror_switch.h"
#include "app/l10n/canvas_messages.h"
#include "app/ui/kit/icon_button.h"

namespace quillo {

MirrorToggle::MirrorToggle(EditorContext& session, QString key, QWidget* parent)
    : Panel(parent), session_(session), key_(std::move(key)) {}

View MirrorToggle::build() {
    auto& mirror = session_.document.part<MirrorSwitch>();
    watch(mirror.on);
    // The handler runs after build() has returned; it refers to the document's own switch, which
    // must outlive the button.
    return view<KIconButton>({.icon = "flip-horizontal",
                              .tooltip = key_.isEmpty() ? canvasMessages().mirror() : canvasMessages().mirrorLabel(key_),
                              .active = mirror.on.value(),
                              .onTap = [&mirror] { mirror.on.set(!mirror.on.value()); }});
}

}  // namespace quillo
