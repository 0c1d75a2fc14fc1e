#pragma once

namespace quillo {

class CommandStack;
class DocumentState;
class EngineSessionHolder;
class LayerImageCache;
class LayerPixelStore;
class LiveRigPort;
class Viewport;

/// What a controller or a tool works on in one editing session. Everything here lives as long as the
/// session; opening another document empties it.
struct EditorContext {
    DocumentState& document;
    LayerPixelStore& pixels;
    LayerImageCache& images;
    CommandStack& commands;       // every edit goes through it
    EngineSessionHolder& engine;  // may hold no engine: then steps of the engine do nothing
    LiveRigPort& liveRig;
    Viewport& viewport;
};

}  // namespace quillo
