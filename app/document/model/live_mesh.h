#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include <QtGlobal>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// The mesh of one layer as it is drawn now. Lists of points are flat x, y pairs in the layer's pixels.
class LiveMeshRecord : public ChangeNotifier {
public:
    LiveMeshRecord(double width, double height) : width_(width), height_(height) {}

    double width() const { return width_; }
    double height() const { return height_; }
    const std::vector<float>& vertices() const { return vertices_; }
    const std::vector<float>& uvs() const { return uvs_; }
    const std::vector<std::uint16_t>& indices() const { return indices_; }
    const std::vector<float>& restVertices() const { return restVertices_; }

    /// Rises with every change of the mesh.
    qint64 version() const { return version_; }
    /// Rises with every change of the rest vertices.
    qint64 restVersion() const { return restVersion_; }

    /// The vertices also become the rest vertices, unless `keepRest` is set and there are some.
    void setVertices(std::vector<float> vertices, std::vector<float> uvs, std::vector<std::uint16_t> indices,
                     bool keepRest = false);
    /// Moves the vertices and keeps all else. Allocates nothing while their number stays the same.
    void moveVertices(std::span<const float> vertices);
    void setRestVertices(std::vector<float> vertices);

private:
    double width_;
    double height_;
    std::vector<float> vertices_;
    std::vector<float> uvs_;
    std::vector<std::uint16_t> indices_;
    std::vector<float> restVertices_;
    qint64 version_ = 0;
    qint64 restVersion_ = 0;
};

/// The live meshes of a document by layer. Tells of meshes that come and go; each mesh tells of its own
/// changes.
class LiveMeshRecords : public ChangeNotifier {
public:
    /// Null when the layer has none.
    std::shared_ptr<LiveMeshRecord> of(int layer) const { return records_.valueOr(layer, nullptr); }
    const OrderedMap<int, std::shared_ptr<LiveMeshRecord>>& all() const { return records_; }

    /// An empty mesh in place of what the layer had.
    LiveMeshRecord& create(int layer, double width, double height);
    void put(int layer, std::shared_ptr<LiveMeshRecord> record);
    void remove(int layer);
    void clear();

private:
    OrderedMap<int, std::shared_ptr<LiveMeshRecord>> records_;
};

}  // namespace quillo
