/*
 * Gives each meshed layer of the document a second mesh record, whose vertices are then moved to
 * where the engine has them. followRecords matches the copies to the document's records, and
 * refresh fills a copy from its original and the engine. The mirror's own listeners are told after
 * later changes, so that they read mesh again.
 */
#include "app/engine/live/live_mesh_mirror.h"

#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/session/engine_session_holder.h"

namespace quillo {

LiveMeshMirror::LiveMeshMirror(const DocumentState& document, const EngineSessionHolder& engine,
                               LayerViewSource& editor)
    : ForwardingLayerView(editor), document_(document), engine_(engine) {
    resume();
}

void LiveMeshMirror::pause() {
    records_.reset();
    for (auto& [layer, entry] : entries_) entry->watch.reset();
}

void LiveMeshMirror::resume() {
    // Entries kept over a pause have lost their watch, and followRecords would skip them as known.
    entries_.clear();
    followRecords();
    records_ = document_.meshes.listen([this] {
        followRecords();
        notifyListeners();
    });
}

std::shared_ptr<const LiveMeshRecord> LiveMeshMirror::mesh(int layer) const {
    const auto* entry = entries_.get(layer);
    return entry ? (*entry)->mirrored : nullptr;
}

void LiveMeshMirror::followRecords() {
    entries_.eraseIf([&](int layer, const auto& entry) { return document_.meshes.of(layer) != entry->original; });
    for (const auto& [layer, record] : document_.meshes.all()) {
        if (entries_.contains(layer)) continue;
        auto entry = std::make_shared<Entry>();
        entry->original = record;
        entry->mirrored = std::make_shared<LiveMeshRecord>(record->width(), record->height());
        refresh(layer, *record, *entry->mirrored);
        // The callback takes the entry as a plain pointer: the subscription lives in the entry,
        // and owning it here would be a cycle.
        entry->watch = record->listen([this, layer = layer, entry = entry.get()] {
            refresh(layer, *entry->original, *entry->mirrored);
            notifyListeners();
        });
        entries_.set(layer, std::move(entry));
    }
}

void LiveMeshMirror::refresh(int layer, const LiveMeshRecord& original, LiveMeshRecord& mirrored) const {
    const bool keepRest = original.vertices().size() == mirrored.vertices().size();
    mirrored.setVertices(original.vertices(), original.uvs(), original.indices(), keepRest);
    if (!engine_.engine()) return;
    const auto moved = enginePoints(engine_.bindings().Frame_LayerVertices, engine_.engine(), layer);
    // Points of another count belong to another shape of the mesh; the document's own vertices
    // then stay.
    if (!moved.empty() && moved.size() == original.vertices().size()) mirrored.moveVertices(moved);
}

}  // namespace quillo
