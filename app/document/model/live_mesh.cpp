/*
 * Stores the live meshes of layers and reports their changes. New or moved vertices raise the
 * version, and new rest vertices raise the rest version. Both counters rise before listeners are
 * notified, so a listener can compare them with the values it last saw.
 */
#include "app/document/model/live_mesh.h"

namespace quillo {

void LiveMeshRecord::setVertices(std::vector<float> vertices, std::vector<float> uvs,
                                 std::vector<std::uint16_t> indices, bool keepRest) {
    vertices_ = std::move(vertices);
    uvs_ = std::move(uvs);
    indices_ = std::move(indices);
    // A mesh without rest vertices takes them from here even when keepRest is set.
    if (!keepRest || restVertices_.empty()) {
        restVertices_ = vertices_;
        ++restVersion_;
    }
    ++version_;
    notifyListeners();
}

void LiveMeshRecord::moveVertices(std::span<const float> vertices) {
    vertices_.assign(vertices.begin(), vertices.end());
    ++version_;
    notifyListeners();
}

void LiveMeshRecord::setRestVertices(std::vector<float> vertices) {
    restVertices_ = std::move(vertices);
    ++restVersion_;
    notifyListeners();
}

LiveMeshRecord& LiveMeshRecords::create(int layer, double width, double height) {
    auto record = std::make_shared<LiveMeshRecord>(width, height);
    // Taken before the pointer is moved away. The reference stays valid only while the map or
    // another owner keeps the record.
    LiveMeshRecord& created = *record;
    put(layer, std::move(record));
    return created;
}

void LiveMeshRecords::put(int layer, std::shared_ptr<LiveMeshRecord> record) {
    records_.set(layer, std::move(record));
    notifyListeners();
}

void LiveMeshRecords::remove(int layer) {
    if (records_.erase(layer)) notifyListeners();
}

void LiveMeshRecords::clear() {
    if (records_.empty()) return;
    records_.clear();
    notifyListeners();
}

}  // namespace quillo
