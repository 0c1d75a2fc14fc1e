/*
 * Works out spacings that suit a picture's size, and turns its RGBA bytes into a triangle mesh
 * with the engine. A job checks the bytes, makes visible pixels opaque, has the engine build and
 * scale a mesh, and copies the lists out before that mesh is destroyed. The preview and the
 * background run both go through runAdaptiveMeshJob(), so its checks hold for both.
 */
#include "app/rig/mesh/adaptive_mesh.h"

#include <algorithm>
#include <cmath>

#include "app/engine/bindings/engine_values.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/l10n/canvas_messages.h"

namespace quillo {

namespace {

/// A mesh of the engine for the time of one job.
class EngineMesh {
public:
    explicit EngineMesh(const EngineBindings& engine) : engine_(engine), id(engine.MeshCreate()) {}
    // Runs on every way out of a job, the early return without a result included.
    ~EngineMesh() { engine_.MeshDestroy(id); }
    // A copy would destroy the same id a second time.
    EngineMesh(const EngineMesh&) = delete;
    EngineMesh& operator=(const EngineMesh&) = delete;

private:
    const EngineBindings& engine_;

public:
    const std::uint64_t id;
};

/// The engine takes nearly transparent pixels for empty ones, and would cut off soft edges.
void makeVisiblePixelsOpaque(QByteArray& rgba) {
    // data() detaches a QByteArray that is shared, so the bytes of other holders stay as they
    // were.
    char* const bytes = rgba.data();
    // Alpha is the last of each four bytes. 0 stays 0 and 1 to 255 become 255, so the outline runs
    // round everything that is at all visible.
    for (qsizetype alpha = 3; alpha < rgba.size(); alpha += 4)
        if (bytes[alpha]) bytes[alpha] = '\xff';
}

}  // namespace

void MeshSpacing::setMinSpacing(double spacing) {
    // A larger minimum pushes the maximum up: 12 on a range of 5 to 10 gives 12 to 12.
    minSpacing = spacing;
    maxSpacing = std::max(maxSpacing, spacing);
}

void MeshSpacing::setMaxSpacing(double spacing) {
    // The other way round, a smaller maximum pulls the minimum down with it.
    maxSpacing = spacing;
    minSpacing = std::min(minSpacing, spacing);
}

// 10 gives 25, and 40 gives 80 instead of 100. The outer max keeps the result from falling below
// the minimum: 100 gives 100.
double maxSpacingFor(double minSpacing) { return std::max(std::min(2.5 * minSpacing, 80.0), minSpacing); }

AdaptiveMeshSettings adaptiveMeshDefaults(double area) {
    // An area of 120000 gives 10. NaN fails the comparison as zero and negative areas do, so it
    // gets 6 as well and never reaches the root.
    const double base = area > 0 ? std::clamp(std::sqrt(area / 1200), 1.0, 20.0) : 6.0;
    const double widest = maxSpacingFor(base);
    // A base of 6 has a widest spacing of 15, which gives a highest maximum of 37.5. As the base
    // ends at 20, widest is at most 50, so the lower bound `widest + 1` stays below 200, as
    // std::clamp requires.
    return {
        .lowest = {.padding = 1, .minSpacing = std::max(base / 4, 0.5), .maxSpacing = base},
        .highest = {.padding = std::clamp(8 * base, 12.0, 150.0),
                    .minSpacing = std::clamp(4 * base, 4.0, 60.0),
                    .maxSpacing = std::clamp(2.5 * widest, widest + 1, 200.0)},
        .standard = {.padding = std::clamp(1.2 * base, 1.0, 40.0), .minSpacing = base, .maxSpacing = widest},
    };
}

// The text is kept as UTF-8, which is what toStdString() gives.
MeshTooFineError::MeshTooFineError(int vertexCount)
    : runtime_error(canvasMessages().remeshRefusedVerticesVerticesTheLimitIs(vertexCount).toStdString()) {}

std::optional<AdaptiveMeshResult> runAdaptiveMeshJob(const EngineBindings& engine, AdaptiveMeshJob job) {
    // The product is taken in 64 bits, since 30000 by 30000 pixels have 3.6 billion bytes, too
    // many for an int. The signs are checked apart because two negative sides have a positive
    // product.
    if (job.width <= 0 || job.height <= 0 || qint64(job.width) * job.height * 4 != job.rgba.size()) return std::nullopt;
    makeVisiblePixelsOpaque(job.rgba);
    const EngineMesh mesh(engine);
    engine.GenerateAdaptiveMeshFromBufferFFI(mesh.id, reinterpret_cast<const std::uint8_t*>(job.rgba.constData()),
                                             job.width, job.height, float(job.minSpacing), job.padding,
                                             float(job.maxSpacing), job.followEdge);
    // Scaling comes after the build, so padding and spacings count in the picture's pixels: a
    // padding of 4 at scale 2 ends up 8 wide.
    if (job.scale != 1) engine.MeshScale(mesh.id, float(job.scale));

    // The vectors own their values and so outlast `mesh`, which goes when this function returns.
    AdaptiveMeshResult result{.vertices = copied(enginePoints(engine.MeshGetVertices, mesh.id)),
                              .uvs = copied(enginePoints(engine.MeshGetUVs, mesh.id)),
                              .indices = copied(engineList(engine.MeshGetIndices, mesh.id)),
                              .boundary = copied(engineList(engine.MeshGetBoundaryIndices, mesh.id))};
    // Both lists hold x, y pairs for the same vertices, so their lengths must agree. An empty
    // boundary is let through.
    if (result.vertices.empty() || result.uvs.size() != result.vertices.size() || result.indices.empty())
        return std::nullopt;
    return result;
}

std::optional<AdaptiveMeshResult> generatePreviewMesh(const EngineBindings& engine, QByteArray rgba, int width, int height,
                                                      const MeshSpacing& spacing) {
    // Padding is rounded to whole pixels, 7.2 to 7, while the spacings keep their fractions. The
    // scale stays at 1.
    return runAdaptiveMeshJob(engine, {.rgba = std::move(rgba),
                                       .width = width,
                                       .height = height,
                                       .padding = int(std::lround(spacing.padding)),
                                       .minSpacing = spacing.minSpacing,
                                       .maxSpacing = spacing.maxSpacing,
                                       .followEdge = true});
}

Task<std::optional<AdaptiveMeshResult>> runAdaptiveMeshJobInBackground(const EngineWorkerService& workers,
                                                                       AdaptiveMeshJob job) {
    // Only the job is handed over; the engine that runAdaptiveMeshJob() takes first comes from the
    // worker service.
    return workers.runWithEngineInWorker(runAdaptiveMeshJob, std::move(job));
}

}  // namespace quillo
