#pragma once

// Triangle meshes that follow the outline of a picture.

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <vector>

#include <QByteArray>

#include "app/base/task.h"

namespace quillo {

class EngineBindings;
class EngineWorkerService;

/// A mesh's vertices name each other in 16 bits.
constexpr int kMostMeshVertices = 65535;

/// How dense a mesh is, in pixels.
struct MeshSpacing {
    double padding = 0;     // from the outline out to the mesh's border
    double minSpacing = 0;  // between vertices near the outline
    double maxSpacing = 0;  // between vertices deep inside

    // For two linked controls: neither passes the other.
    void setMinSpacing(double spacing);
    void setMaxSpacing(double spacing);

    bool operator==(const MeshSpacing&) const = default;
};

/// What the artist may choose, and what is chosen at first.
struct AdaptiveMeshSettings {
    MeshSpacing lowest{};
    MeshSpacing highest{};
    MeshSpacing standard{};
};
/// For a picture that covers this many square pixels.
AdaptiveMeshSettings adaptiveMeshDefaults(double area);

/// What goes with a spacing that was chosen near the outline.
double maxSpacingFor(double minSpacing);

struct AdaptiveMeshJob {
    QByteArray rgba{};  // rows from top to bottom
    int width = 0;
    int height = 0;
    int padding = 0;  // all in the picture's pixels
    double minSpacing = 0;
    double maxSpacing = 0;
    bool followEdge = false;  // vertices along the outline itself too
    double scale = 1;         // of the finished mesh
};

struct AdaptiveMeshResult {
    std::vector<float> vertices{};  // x, y pairs
    std::vector<float> uvs{};       // as many
    std::vector<int> indices{};
    std::vector<int> boundary{};  // loops of vertices, -1 between two loops

    int vertexCount() const { return int(vertices.size() / 2); }
};

/// A mesh with more vertices than can be drawn; the text is for the user.
class MeshTooFineError : public std::runtime_error {
public:
    explicit MeshTooFineError(int vertexCount);
};

/// None for a picture without a visible part, and for bytes that don't fit the size.
std::optional<AdaptiveMeshResult> runAdaptiveMeshJob(const EngineBindings& engine, AdaptiveMeshJob job);
/// At once, for a small picture that shows what the settings do.
std::optional<AdaptiveMeshResult> generatePreviewMesh(const EngineBindings& engine, QByteArray rgba, int width, int height,
                                                      const MeshSpacing& spacing);
Task<std::optional<AdaptiveMeshResult>> runAdaptiveMeshJobInBackground(const EngineWorkerService& workers,
                                                                       AdaptiveMeshJob job);

}  // namespace quillo
