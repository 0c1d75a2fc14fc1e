#pragma once

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/engine/context/forwarding_layer_view.h"

namespace quillo {

class DocumentState;
class EngineSessionHolder;

/// The document as its editing engine moves it: what painters show while there is no live model. All but
/// the meshes is the editor's.
class LiveMeshMirror final : public ChangeNotifier, public ForwardingLayerView {
public:
    /// All must outlive the mirror.
    LiveMeshMirror(const DocumentState& document, const EngineSessionHolder& engine, LayerViewSource& editor);

    /// A mirror that nobody looks at costs nothing; it keeps the meshes that it gave.
    void pause();
    void resume();

    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override;

private:
    struct Entry {
        std::shared_ptr<LiveMeshRecord> original;
        std::shared_ptr<LiveMeshRecord> mirrored;
        Subscription watch;
    };

    void followRecords();
    void refresh(int layer, const LiveMeshRecord& original, LiveMeshRecord& mirrored) const;

    const DocumentState& document_;
    const EngineSessionHolder& engine_;
    OrderedMap<int, std::shared_ptr<Entry>> entries_;
    Subscription records_;
};

}  // namespace quillo
