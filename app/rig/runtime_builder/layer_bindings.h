#pragma once

#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "app/files/runtime/layer_chunks.h"

namespace quillo {

class DocumentState;
class EngineSessionHolder;
class LiveMeshRecord;

/// Where the vertices of a layer lie in the meshes that carry it: those of the layers that it is bound to, and
/// that of the unified image that it is a member of. Layers are bound at rest, and anew when one of the two
/// meshes at rest has changed, or when they were moved against each other.
class LayerBindings {
public:
    /// Borrows both.
    LayerBindings(DocumentState& document, const EngineSessionHolder& session)
        : document_(document), session_(session) {}

    /// The bindings among these layers, by child, then by parent. Layers without a mesh have none.
    std::vector<TransformChunk> collectTransportBindings(const std::vector<LayerChunk>& layers);
    /// The same by unified image, then by member. The session's engine is told of new ones.
    std::vector<MembersChunk> collectMemberBindings(const std::vector<LayerChunk>& layers);

    void clear();

private:
    struct RestMesh {
        std::shared_ptr<const LiveMeshRecord> record;
        qint64 version = 0;
        friend bool operator==(const RestMesh&, const RestMesh&) = default;
    };
    template <class Chunk>
    struct Binding {
        RestMesh carried;
        RestMesh carrier;
        std::vector<float> place;  // where three corners of the carried layer lie in the carrier
        Chunk chunk;
    };
    template <class Chunk>
    using BindingsByPair = std::map<std::pair<int, int>, Binding<Chunk>>;  // in the order of the file

    template <class Chunk, class Bind>
    void keepOrBind(BindingsByPair<Chunk>& known, BindingsByPair<Chunk>& current, std::pair<int, int> key, int carried,
                    int carrier, Bind bind);
    RestMesh restMeshOf(int layer) const;
    std::vector<float> pointsIn(int carrier, int carried, std::vector<float> points) const;

    DocumentState& document_;
    const EngineSessionHolder& session_;
    BindingsByPair<TransformChunk> transports_;
    BindingsByPair<MembersChunk> members_;
};

}  // namespace quillo
