/*
 * Builds pose layers and unified images: new layers with a mesh around existing image layers. Both
 * builds filter the ids, collect outlines, wait for the mesh, wait for first meshes of the layers
 * that need them, and then push everything as one command. The document can change during each
 * wait, so the builder's lifetime and the layers are checked again before going on. A unified
 * image also has its mesh tested against the vertices of its members and takes over their pose
 * links. Failures are logged or reported as notices and end in false.
 */
#include "app/rig/mesh/mesh_layer_builder.h"

#include <algorithm>
#include <cmath>

#include <QCoroFuture>
#include <QPromise>

#include "app/base/ids.h"
#include "app/base/listed.h"
#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/document_messages.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/mesh/add_mesh_layer_command.h"
#include "app/rig/mesh/mesh_binding.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

constexpr char kPoseLayer[] = "[PoseLayer]";
constexpr char kUnifiedImage[] = "[UnifiedImage]";

QString described(const HuggingMesh& mesh) {
    return QStringLiteral("%1x%2 at (%3,%4), %5 verts, %6 tris")
        .arg(mesh.width)
        .arg(mesh.height)
        .arg(mesh.topLeft.x())
        .arg(mesh.topLeft.y())
        .arg(mesh.vertices.size() / 2)
        .arg(mesh.indices.size() / 3);
}

// Ids of other kinds of layers, and ids that name no layer, are dropped without a word. The order
// of the rest stays.
std::vector<int> imageLayersOf(const LayerModel& layers, std::vector<int> ids) {
    std::erase_if(ids, [&](int id) { return !layerAs<ImageLayer>(layers.layerNodeById(id)); });
    return ids;
}

/// What moves the layers: the unified image that a layer belongs to, else the layer itself.
struct Drivers {
    std::vector<int> unified;
    std::vector<int> direct;

    std::vector<int> all() const {
        std::vector<int> all = unified;
        all.insert(all.end(), direct.begin(), direct.end());
        return all;
    }
};

// With layers 1, 2 and 9, where 1 and 2 are members of image 20, the result is unified {20} and
// direct {9}. If several images held the same layer, the first in tree order would count.
Drivers driversOf(const LayerList& tree, const std::vector<int>& layers) {
    Drivers drivers;
    for (const int layer : layers) {
        std::optional<int> driver;
        forEachLayer(tree, [&](const LayerNode& node) {
            const auto* unified = layerAs<UnifiedImageLayer>(&node);
            if (!driver && unified && unified->memberLayerIds.contains(layer)) driver = node.id;
        });
        // Several members can lead to the same image, which must be bound only once.
        if (!driver) drivers.direct.push_back(layer);
        else if (std::find(drivers.unified.begin(), drivers.unified.end(), *driver) == drivers.unified.end())
            drivers.unified.push_back(*driver);
    }
    return drivers;
}

QString nextName(const LayerList& tree, const QString& english, const QString& localised) {
    std::vector<QString> names;
    forEachLayer(tree, [&](const LayerNode& layer) { names.push_back(layer.name); });
    return nextNumberedName(names, english, [&](qint64 number) { return localised + u' ' + QString::number(number); });
}

// Runs in a worker with that worker's engine, so it works purely on its arguments and never
// touches the document.
int countPointsOutside(const EngineBindings& engine, const std::vector<float>& meshVertices,
                       const std::vector<std::uint16_t>& triangles, const std::vector<float>& points) {
    const MeshBinding binding = bindMeshVerticesToCdt(engine, meshVertices, triangles, points);
    int outside = 0;
    for (std::size_t i = 0; i < binding.pointCount(); ++i) outside += !binding.isInside(i);
    return outside;
}

LayerFields fieldsFor(int id, QString name, const HuggingMesh& mesh) {
    return {.id = id,
            .name = std::move(name),
            .width = mesh.width,
            .height = mesh.height,
            .x = mesh.topLeft.x(),
            .y = mesh.topLeft.y(),
            .boundaryIndices = mesh.boundary};
}

}  // namespace

// Expects a list that went through imageLayersOf, so that ids of other layers do not count towards
// the two.
bool MeshLayerBuilder::canBuild(const char* what, const std::vector<int>& layers) const {
    if (!context_.document.layers.document()) {
        logLine(what, "no document open — aborting");
        return false;
    }
    if (layers.size() < 2) {
        logLine(what, QStringLiteral("need >= 2 ImageLayers, got %1 — aborting").arg(layers.size()));
        return false;
    }
    return true;
}

// The list held image layers alone when the build began, so a shorter result means that at least
// one has gone since.
bool MeshLayerBuilder::areStillThere(const std::vector<int>& layers) const {
    return context_.document.layers.document() &&
           imageLayersOf(context_.document.layers, layers).size() == layers.size();
}

Task<bool> MeshLayerBuilder::buildPoseLayer(std::vector<int> layers, MeshSpacing spacing) {
    // After each wait this has to be tested before anything else, because both the members and the
    // document are reached through the builder.
    const WeakGuard alive = guard_.watch();
    try {
        DocumentState& document = context_.document;
        layers = imageLayersOf(document.layers, std::move(layers));
        if (!canBuild(kPoseLayer, layers)) co_return false;
        const Drivers drivers = driversOf(document.layers.document()->rootLayers, layers);
        if (!drivers.unified.empty())
            logLine(kPoseLayer, QStringLiteral("redirecting member binds to unified layer(s) %1 (single-driver rule)")
                                    .arg(listed(drivers.unified)));

        // The unified images are outlined along with the members, so the mesh encloses the shapes
        // of what it will really move.
        std::vector<int> outlined = layers;
        outlined.insert(outlined.end(), drivers.unified.begin(), drivers.unified.end());
        std::vector<QPainterPath> outlines = outlinesOf(outlined);
        if (outlines.empty()) {
            logLine(kPoseLayer, "no boundary paths available — aborting");
            co_return false;
        }
        logLine(kPoseLayer, QStringLiteral("collected %1 boundary path(s)").arg(outlines.size()));

        // The outlines belong to this revision. If the document has changed by the time the mesh
        // is ready, the mesh may no longer fit and is thrown away.
        const int revision = document.layers.documentRevision();
        std::optional<HuggingMesh> mesh = co_await buildHuggingPoseMesh(workers_, std::move(outlines), spacing);
        if (!alive || document.layers.documentRevision() != revision || !areStillThere(layers)) co_return false;
        if (!mesh) {
            logLine(kPoseLayer,
                    "buildHuggingPoseMesh returned null (degenerate bounds or empty silhouette) — aborting");
            co_return false;
        }
        logLine(QStringLiteral("[PoseLayer] built mesh"), described(*mesh));

        // Members of a unified image are left out, as that image is bound in their place. No
        // result here ends the build.
        std::optional<NewMeshes> meshes = co_await remesh_.firstMeshes(drivers.direct);
        if (!alive || !meshes || !areStillThere(layers)) co_return false;

        // The tree, the name and the id are read after the last wait, so that layers added in the
        // meantime count in the numbering.
        const LayerList& tree = document.layers.document()->rootLayers;
        const QString name = nextName(tree, QStringLiteral("Pose layer"), documentMessages().poseLayer());
        auto layer = std::make_unique<PoseLayerNode>(fieldsFor(document.layers.newLayerId(), name, *mesh));
        // Kept for the log, since the layer itself is moved into the command.
        const int id = layer->id;
        // An edit still in progress is closed first, so that it does not mix with the step pushed
        // next.
        context_.commands.commitOpenEdits();
        // The first meshes and the new layer form a single step: one undo takes back both, and no
        // layer is left with a new mesh but without its pose layer.
        context_.commands.push(asOneStep(
            std::move(*meshes),
            std::make_unique<AddMeshLayerCommand>(context_, std::move(layer), std::move(*mesh), drivers.all())));
        logLine(kPoseLayer, QStringLiteral("created layer %1 \"%2\" bound to unified %3 + direct %4")
                                .arg(QString::number(id), name, listed(drivers.unified), listed(drivers.direct)));
        co_return true;
    } catch (...) {
        // If the builder is gone, its context must not be touched, so the failure is passed on
        // without a document.
        tellMeshFailure(alive ? &context_.document : nullptr, "[PoseLayer] FAILED");
    }
    co_return false;
}

// The key is a set, so neither the order of the ids nor repeated ones matter: {1, 2} and {2, 1}
// are the same request.
bool MeshLayerBuilder::isUniting(const std::vector<int>& members) const {
    return uniting_.contains(std::set<int>(members.begin(), members.end()));
}

Task<bool> MeshLayerBuilder::createUnifiedImage(std::vector<int> members, CageShape cage) {
    const std::set<int> images(members.begin(), members.end());
    if (const auto first = uniting_.find(images); first != uniting_.end()) {
        // A copy of the future, because the first call erases the map entry while this one is
        // still waiting.
        const QFuture<void> isMade = first->second;
        co_await isMade;
        // False even if the first call succeeded, since this call made no image.
        co_return false;
    }
    QPromise<void> done;
    done.start();
    // Entered before this call first waits, so that a second request for the same layers finds it.
    uniting_[images] = done.future();
    const WeakGuard alive = guard_.watch();
    const bool isMade = co_await unite(std::move(members), std::move(cage));
    // The entry goes before the waiting calls are released, so the layers are free again once they
    // resume. If the builder is gone, so is the map, but the promise is local and is finished in
    // either case.
    if (alive) uniting_.erase(images);
    done.finish();
    co_return isMade;
}

// Takes the same course as buildPoseLayer, with the mesh verified first. Exceptions are caught
// here, which lets createUnifiedImage go on to its cleanup.
Task<bool> MeshLayerBuilder::unite(std::vector<int> members, CageShape cage) {
    const WeakGuard alive = guard_.watch();
    try {
        DocumentState& document = context_.document;
        members = imageLayersOf(document.layers, std::move(members));
        if (!canBuild(kUnifiedImage, members)) co_return false;

        const int revision = document.layers.documentRevision();
        std::optional<VerifiedMesh> verified = co_await buildVerifiedMesh(members);
        if (!alive || document.layers.documentRevision() != revision || !areStillThere(members)) co_return false;
        if (!verified) {
            logLine(kUnifiedImage,
                    "buildVerifiedMesh returned null (no boundary paths, or buildHuggingPoseMesh failed) — aborting");
            co_return false;
        }
        HuggingMesh& mesh = verified->mesh;
        logLine(QStringLiteral("[UnifiedImage] built mesh"),
                described(mesh) + QStringLiteral(", padding %1").arg(verified->padding, 0, 'f', 1));

        // Every member gets its first mesh if it needs one, because the new image bends them
        // through their vertices.
        std::optional<NewMeshes> meshes = co_await remesh_.firstMeshes(members);
        if (!alive || !meshes || !areStillThere(members)) co_return false;

        const LayerList& tree = document.layers.document()->rootLayers;
        const QString name = nextName(tree, QStringLiteral("Unified layer"), documentMessages().unifiedLayer());
        LayerFields fields = fieldsFor(document.layers.newLayerId(), name, mesh);
        fields.meshPadding = verified->padding;
        auto layer =
            std::make_unique<UnifiedImageLayer>(std::move(fields), OrderedSet<int>(members.begin(), members.end()));
        const int id = layer->id;
        std::optional<Cage> ownCage;
        // The points come in document pixels and are stored from the corner of the new layer: with
        // the corner at (30, 20), a point at (120, 140) becomes (90, 120). Without points the
        // image gets no cage.
        if (!cage.points.empty()) {
            for (QPointF& point : cage.points) point -= mesh.topLeft;
            ownCage.emplace(makeTimestampedId("cage_"), id, std::move(cage.points), std::move(cage.edges),
                            std::move(cage.breakpoints), std::vector<CageTriangle>());
        }
        context_.commands.commitOpenEdits();
        // The poses that the members follow now are gathered before the command runs, because it
        // hands them to the image. A pose shared by several members appears once.
        OrderedSet<int> parents;
        for (const int member : members) parents.insertAll(document.part<PoseBindings>().linkedIds(member));
        // The list of drivers is empty: a unified image knows its members by their ids and needs
        // no pose links to them.
        context_.commands.push(asOneStep(std::move(*meshes), std::make_unique<AddMeshLayerCommand>(
                                                                 context_, std::move(layer), std::move(mesh),
                                                                 std::vector<int>(), parents, std::move(ownCage))));
        logLine(
            kUnifiedImage,
            QStringLiteral("created layer %1 \"%2\" with members %3").arg(QString::number(id), name, listed(members)));
        co_return true;
    } catch (...) {
        tellMeshFailure(alive ? &context_.document : nullptr, "[UnifiedImage] FAILED");
    }
    co_return false;
}

// Tries a growing padding until no member vertex lies outside. None comes back if a mesh cannot be
// made or the builder is gone; a mesh that still leaves vertices outside after the last attempt is
// returned all the same.
Task<std::optional<MeshLayerBuilder::VerifiedMesh>> MeshLayerBuilder::buildVerifiedMesh(std::vector<int> members) {
    constexpr int kAttempts = 4;
    const std::vector<QPainterPath> outlines = outlinesOf(members);
    const QRectF bounds = boundsOf(outlines);
    const double area = bounds.width() * bounds.height();
    MeshSpacing spacing = adaptiveMeshDefaults(area).standard;

    const WeakGuard alive = guard_.watch();
    std::optional<VerifiedMesh> verified;
    for (int attempt = 1; attempt <= kAttempts; ++attempt) {
        // For a drawing of 400 by 400 the attempts use 4, 6, 8 and 10 pixels. At 100 by 100 the
        // lower limit makes the first three 2, and only the fourth reaches 2.5.
        spacing.padding = std::clamp(std::sqrt(area) * (0.01 + 0.005 * (attempt - 1)), 2.0, 24.0);
        std::optional<HuggingMesh> mesh = co_await buildHuggingPoseMesh(workers_, outlines, spacing);
        if (!alive || !mesh) co_return std::nullopt;
        // Mesh vertices are counted from the mesh's corner, so the members' vertices have to be as
        // well before the two can be compared.
        std::vector<float> vertices = verticesFrom(mesh->topLeft, members);
        const int outside = co_await workers_.runWithEngineInWorker(countPointsOutside, mesh->vertices, mesh->indices,
                                                                    std::move(vertices));
        if (!alive) co_return std::nullopt;
        // Stored before the test, so that the latest attempt is at hand if none passes.
        verified = VerifiedMesh{std::move(*mesh), spacing.padding};
        if (outside == 0) {
            logLine(QStringLiteral("[UnifiedMesh] verified"),
                    QStringLiteral("all member vertices inside at padding=%1 (attempt %2)")
                        .arg(spacing.padding, 0, 'f', 1)
                        .arg(attempt));
            co_return verified;
        }
        logLine("[UnifiedMesh]", QStringLiteral("%1 %2 outside at padding=%3 — growing (attempt %4/%5)")
                                     .arg(outside)
                                     .arg(outside == 1 ? QStringLiteral("vertex") : QStringLiteral("vertices"))
                                     .arg(spacing.padding, 0, 'f', 2)
                                     .arg(attempt)
                                     .arg(kAttempts));
    }
    logLine("[UnifiedMesh]",
            QStringLiteral("gave up growing after %1 attempts — proceeding with padding=%2; some member vertices may "
                           "sit outside the mesh and stay unbound until remeshed.")
                .arg(kAttempts)
                .arg(spacing.padding, 0, 'f', 1));
    co_return verified;
}

/// What the new mesh has to enclose.
std::vector<QPainterPath> MeshLayerBuilder::outlinesOf(const std::vector<int>& layers) const {
    // The ids must name existing layers, because their nodes are read directly below. A layer
    // without a boundary is enclosed by the rectangle around its vertices.
    std::vector<QPainterPath> outlines = layerOutlines(context_.document, layers);
    // The corners of a layer without a mesh of its own stand off from its drawing; so will the vertices of its first one.
    for (const int layer : layers)
        if (const auto& boundary = context_.document.layers.layerNodeById(layer)->boundaryIndices;
            !boundary || boundary->empty())
            outlines.push_back(cornersOf(layer));
    return outlines;
}

QPainterPath MeshLayerBuilder::cornersOf(int layer) const {
    QPolygonF corners;
    // Counted from the document's origin, which puts the rectangle in the same space as the other
    // outlines.
    const std::vector<float> vertices = verticesFrom({}, {layer});
    for (std::size_t i = 0; i + 1 < vertices.size(); i += 2) corners << QPointF(vertices[i], vertices[i + 1]);
    QPainterPath path;
    path.addRect(corners.boundingRect());
    return path;
}

/// The vertices of the layers' meshes as they were drawn, counted from a point of the document.
std::vector<float> MeshLayerBuilder::verticesFrom(QPoint topLeft, const std::vector<int>& layers) const {
    // One flat list of x, y pairs, layer after layer. Layers without a mesh add nothing, so a
    // place in the list does not tell which layer it came from.
    std::vector<float> points;
    for (const int layer : layers) {
        const auto mesh = context_.document.meshes.of(layer);
        if (!mesh) continue;
        const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(layer);
        // The rest shape is used on purpose: a layer that is bent by a pose is measured as it was
        // drawn.
        const std::vector<float>& vertices = mesh->restVertices();
        for (std::size_t i = 0; i + 1 < vertices.size(); i += 2) {
            const QPointF point = placement.toDocument({vertices[i], vertices[i + 1]}) - topLeft;
            points.insert(points.end(), {float(point.x()), float(point.y())});
        }
    }
    return points;
}

}  // namespace quillo
