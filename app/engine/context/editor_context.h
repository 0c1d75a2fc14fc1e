#pragma once

#include "app/engine/context/session_parts.h"

namespace quillo {

class CommandStack;
class DocumentState;
class EngineSessionHolder;
class LayerImageCache;
class LayerPixelStore;
class LiveRigPort;
class Viewport;
class WorkspacePort;

/// What a controller or a tool works on in one editing session. Everything here lives as long as the
/// session; opening another document empties it.
///
/// The domains hang their own controllers on it, each made when it is first asked for:
///   auto& poses = context.part<PoseController>();
struct EditorContext {
    DocumentState& document;
    LayerPixelStore& pixels;
    LayerImageCache& images;
    CommandStack& commands;       // every edit goes through it
    EngineSessionHolder& engine;  // may hold no engine: then steps of the engine do nothing
    LiveRigPort& liveRig;
    Viewport& viewport;
    WorkspacePort& workspace;  // the window around the session

    /// The session's one `Part`, made by Part(EditorContext&) unless the composition root has given or provided it.
    /// An EditorPart is reset with the document and disposed with the session.
    template <class Part>
    Part& part() {
        return parts.part<Part>(*this);
    }

    SessionParts parts{};
};

}  // namespace quillo
