/*
 * Registers the sections in which a project keeps a document's records, each a key with a function
 * that writes it from the document and one that reads it back into the document. The readers
 * registered here all pass through named(), which replaces null by the section's empty value and
 * reports unreadable JSON under the section's key. Because null is also what writers give when
 * there is nothing to keep, reading it brings a store back to its empty or default state. The
 * order of registration matters, since several readers build on what an earlier one has put into
 * the same document.
 */
#include "app/document/project/project_records.h"

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/failures.h"
#include "app/document/model/document_state.h"
#include "app/document/project/layer_look_sections.h"
#include "app/files/bundle/project_sections.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_loading.h"
#include "app/tracker/library/calibration_pairs.h"

namespace quillo {

namespace {

using Write = std::function<Json(DocumentState&)>;
using Read = std::function<void(DocumentState&, const Json&)>;

/// Nothing is written for an empty list or object.
Json unlessEmpty(Json value) { return value.empty() ? Json() : value; }

// For sections that are written here but whose contents are not taken from them on opening.
void readNothing(DocumentState&, const Json&) {}

/// Reads with `nothing` in place of null, and names the section in its failures.
Read named(const char* key, Read read, Json nothing) {
    // The key is kept as a bare pointer, so it has to outlive the reader; the callers pass string
    // literals. If `nothing` is itself null, the reader gets null and has to handle it.
    return [key, read = std::move(read), nothing = std::move(nothing)](DocumentState& document, const Json& value) {
        try {
            read(document, value.is_null() ? nothing : value);
        } catch (const JsonError& error) {
            // Only JSON failures are translated; other exceptions pass through unchanged.
            throw BundleDamagedException(
                QStringLiteral("%1 is unreadable (%2)").arg(QLatin1StringView(key), QString::fromUtf8(error.what())));
        }
    };
}

// The default suits readers of lists. A reader that expects an object needs Json::object() here,
// or a missing section would reach it as an array. An empty `write` makes a section that is only
// read, for records that are no longer written.
void add(ProjectSections& sections, const char* key, Write write, Read read, Json nothing = Json::array()) {
    sections.add(
        {.key = key, .write = std::move(write), .read = named(key, std::move(read), std::move(nothing))});
}

/// A store that writes and reads itself.
template <class Store>
void addStore(ProjectSections& sections, const char* key, Json nothing = Json::array()) {
    ProjectSection section;
    section.key = key;
    // The first form that the store offers wins: toLateJson(), then toJsonList(), then toJson().
    // The test is made on a const store, so a toLateJson() that is not const would not be found
    // and the choice would fall through to the next form without an error.
    if constexpr (requires(const Store& store) { store.toLateJson(); }) {
        // What a late writer gives is passed on as it is, without unlessEmpty().
        section.writeLate = [](DocumentState& document) { return document.part<Store>().toLateJson(); };
    } else if constexpr (requires(const Store& store) { store.toJsonList(); }) {
        section.write = [](DocumentState& document) { return unlessEmpty(document.part<Store>().toJsonList()); };
    } else {
        section.write = [](DocumentState& document) { return unlessEmpty(document.part<Store>().toJson()); };
    }
    // Whichever way a store writes, it has to read with replaceFromJson(), which gets `nothing`
    // for a null section.
    const auto read = [](DocumentState& document, const Json& value) { document.part<Store>().replaceFromJson(value); };
    section.read = named(key, read, std::move(nothing));
    sections.add(std::move(section));
}

// The layer tree lies in the project once more: older releases look for its special layers there.
Write layersOfKind(LayerKind kind) {
    // The tree is looked up when the section is written, not when it is registered, so the section
    // shows the layers of that moment, nested ones included.
    return [kind](DocumentState& document) {
        Json list = Json::array();
        if (const LayerDocument* tree = document.layers.document())
            forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
                if (layer.kind() == kind) list.push_back(layer.toJson());
            });
        return unlessEmpty(std::move(list));
    };
}

Json writeTree(DocumentState& document) {
    const LayerDocument* tree = document.layers.document();
    return tree ? documentToJson(*tree) : Json();
}

void readBindings(DocumentState& document, const Json& list) {
    // bindChild() takes one pair at a time, so the old bindings have to go first. For a missing
    // section the list is empty and no binding remains.
    document.part<PoseBindings>().clear();
    for (const Json& json : readJson<std::vector<Json>>(list)) {
        const JsonRecord binding(json);
        bindChild(document, binding.get<int>("child"), binding.get<int>("pose"));
    }
}

/// Faces of older releases, which are expressions now.
void readSnapshots(DocumentState& document, const Json& list) {
    // Adds to the list without clearing it, so it has to run after the reader of
    // "expressionKeyframes", which replaces the list.
    for (CagePoseSnapshot& snapshot : readJson<std::vector<CagePoseSnapshot>>(list)) {
        ExpressionKeyframe expression{.name = std::move(snapshot.name), .deltas = std::move(snapshot.layerCageDeltas)};
        // The appearance parts are optional in these records; one that is missing leaves the
        // expression's default.
        if (snapshot.layerOpacity) expression.appearance.opacity = std::move(*snapshot.layerOpacity);
        if (snapshot.layerVisibility) expression.appearance.visibility = std::move(*snapshot.layerVisibility);
        if (snapshot.layerBlendMode) expression.appearance.blendMode = std::move(*snapshot.layerBlendMode);
        document.part<ExpressionList>().add(std::move(expression));
    }
}

void addPoses(ProjectSections& sections) {
    add(
        sections, "poseBindings",
        [](DocumentState& document) { return unlessEmpty(document.part<PoseBindings>().toJson()); }, readBindings);
    // Tells the form of the pose records: a project saved with a document carries true, and one
    // without this section reads as false and is so marked as not current.
    add(
        sections, "poseLayersAtRest",
        [](DocumentState& document) { return document.layers.document() ? Json(true) : Json(); },
        [](DocumentState& document, const Json& json) { document.part<PoseRecordsForm>().isCurrent = readJson<bool>(json); },
        Json(false));
    addStore<PoseKeyframeStore>(sections, "poseKeyframes");
    addStore<EyeKeyframeStore>(sections, "eyePoseKeyframes");
    // Only read. The corrections are applied to the keyframe store, so "poseKeyframes" has to be
    // read before them.
    add(sections, "poseCorrections", {}, [](DocumentState& document, const Json& list) {
        applyLegacyCorrections(document.part<PoseKeyframeStore>(), list);
    });
    add(
        sections, "authoredExpressions",
        [](DocumentState& document) { return unlessEmpty(AuthoredOffsets::of(document).toJson()); },
        [](DocumentState& document, const Json& object) { document.part<AuthoredOffsets>().replaceFromJson(object); },
        Json::object());
}

void addCages(ProjectSections& sections) {
    // addStore() does not fit here: writing the cages also needs the residuals of the pose layer
    // registry, which toLateJson() takes as an argument.
    const auto write = [](DocumentState& document) {
        return document.part<MeshStore>().toLateJson(document.part<PoseLayerRegistry>().residuals());
    };
    const auto read = [](DocumentState& document, const Json& list) {
        document.part<MeshStore>().replaceFromJson(list);
    };
    sections.add({.key = "cages", .writeLate = write, .read = named("cages", read, Json::array())});
}

void addExpressions(ProjectSections& sections) {
    // Has to stay before "snapshots", whose faces would be lost if this store were replaced after
    // them.
    addStore<ExpressionList>(sections, "expressionKeyframes");
    add(sections, "snapshots", {}, readSnapshots);
}

void addKernel(ProjectSections& sections) {
    add(
        sections, "matchedKeyframes",
        [](DocumentState& document) {  // the trained kernel finds its pairs at the beginning
            return unlessEmpty(document.part<PairList>().toJson(document.part<SavedKernelFit>().faces));
        },
        [](DocumentState& document, const Json& list) {
            document.part<PairList>().replaceFromJson(
                list, [](qint64 number) { return poseMessages().pairNumber(number); });
        });
    add(
        sections, "kernelRegions",
        [](DocumentState& document) {
            const auto& regions = document.part<KernelRegionSet>();
            // The regions are tested instead of their JSON. A project without any writes null, and
            // the reader then clears the set.
            return regions.regions().empty() ? Json() : regions.toJson();
        },
        [](DocumentState& document, const Json& json) {
            auto& regions = document.part<KernelRegionSet>();
            json.is_null() ? regions.clear() : regions.replaceFromJson(json);
        },
        Json());

    add(
        sections, "kernelSchema",
        [](DocumentState& document) {
            const auto& fit = document.part<SavedKernelFit>();
            // The default schema is left out only while there is no fit. With fitted values it is
            // written even if it equals the default, so a later change of the default does not
            // alter what the values belong to.
            const bool isUntouched = fit.values.empty() && fit.schema == defaultKernelSchema();
            return isUntouched ? Json() : kernelSchemaToJson(fit.schema);
        },
        [](DocumentState& document, const Json& json) {
            document.part<SavedKernelFit>().schema =
                json.is_null() ? defaultKernelSchema() : readJson<KernelSchema>(json);
        },
        Json());
    add(
        sections, "kernelFit",
        [](DocumentState& document) { return unlessEmpty(Json(document.part<SavedKernelFit>().values)); },
        [](DocumentState& document, const Json& list) {
            const auto values = readJson<std::vector<double>>(list);
            // The list is read as doubles and assigned number by number, so the fit's container
            // can be of another type than the one read.
            document.part<SavedKernelFit>().values.assign(values.begin(), values.end());
        });
    add(
        sections, "kernelCloudPoints",
        [](DocumentState& document) {
            const auto& fit = document.part<SavedKernelFit>();
            Json list = Json::array();
            // Cloud points mean something only beside fitted values and are left out without them.
            // Region 3 with the points 5 and 8 becomes {"region": 3, "points": [5, 8]}, which
            // keeps the region a number where an object's key would be a string.
            if (!fit.values.empty())
                for (const auto& [region, points] : fit.cloudPoints)
                    list.push_back({{"region", region}, {"points", points}});
            return unlessEmpty(std::move(list));
        },
        [](DocumentState& document, const Json& list) {
            std::map<int, std::vector<int>> cloudPoints;
            for (const Json& entry : readJson<std::vector<Json>>(list)) {
                const JsonRecord record(entry);
                // If a region occurs twice, the later entry wins.
                cloudPoints[record.get<int>("region")] = record.get<std::vector<int>>("points");
            }
            // Assigned only after the whole list has been read, so a damaged entry does not leave
            // a half-filled map.
            document.part<SavedKernelFit>().cloudPoints = std::move(cloudPoints);
        });
    add(
        sections, "kernelFaces",
        [](DocumentState& document) {
            const auto& fit = document.part<SavedKernelFit>();
            const bool arePaired = !document.part<PairList>().pairs().empty();  // then the pairs' order tells them
            // The faces are written only for a fit that has values but no pairs. In the other
            // cases the section is null and reading it leaves the list of faces empty.
            return fit.values.empty() || arePaired ? Json() : unlessEmpty(Json(fit.faces));
        },
        [](DocumentState& document, const Json& list) {
            document.part<SavedKernelFit>().faces = readJson<std::vector<QString>>(list);
        });
    add(
        sections, "kernelTrainedAt",
        [](DocumentState& document) {
            const auto& fit = document.part<SavedKernelFit>();
            // A time without fitted values is not written.
            return fit.trainedAt && !fit.values.empty() ? Json(*fit.trainedAt) : Json();
        },
        [](DocumentState& document, const Json& json) {
            auto& trainedAt = document.part<SavedKernelFit>().trainedAt;
            // Emptied first, so that a project without this section does not keep the time of the
            // document before it.
            trainedAt.reset();
            if (!json.is_null()) trainedAt = readJson<QString>(json);
        },
        Json());
}

void addCalibration(ProjectSections& sections) {
    add(
        sections, "calibrationPairs",
        [](DocumentState& document) {
            Json list = Json::array();
            for (const CalibrationPair& pair : document.part<CalibrationPairs>().pairs()) list.push_back(pair.toJson());
            // Without unlessEmpty(), so no pairs are written as an empty list and not as null.
            return list;
        },
        [](DocumentState& document, const Json& list) {
            document.part<CalibrationPairs>().replaceAll(readJson<std::vector<CalibrationPair>>(list));
        });
}

void addJoints(ProjectSections& sections) {
    add(
        sections, "rotationRigs",
        [](DocumentState& document) {
            Json json = document.part<JointRigStore>().toJson();
            // The two members are tested and not the object itself: a rest cache alone, without
            // any rig, is still worth writing.
            return json["rigs"].empty() && json["restCache"].empty() ? Json() : json;
        },
        [](DocumentState& document, const Json& json) {
            auto& joints = document.part<JointRigStore>();
            json.is_null() ? joints.reset() : joints.replaceFromJson(json);
        },
        Json());
}

}  // namespace

// A new section whose reader adds to a store belongs after the one that replaces that store's
// contents, or its records are overwritten.
void addRecordSections(ProjectSections& sections) {
    // openProject() has read the tree when the sections are read.
    add(sections, "docTree", writeTree, readNothing);
    add(sections, "poseLayers", layersOfKind(LayerKind::pose), readNothing);
    add(sections, "unifiedImageLayers", layersOfKind(LayerKind::unifiedImage), readNothing);

    // Bindings come before the cages: binding a layer would take its cage for the artist's part of its shape.
    addPoses(sections);
    addStore<PhysicsModelStore>(sections, "physicsCages");
    addExpressions(sections);
    addKernel(sections);
    addCalibration(sections);
    addStore<LayerGroups>(sections, "editorGroups");
    addCages(sections);
    add(sections, "layerTranslations", layerTranslationsToJson, applyLayerTranslations, Json::object());
    add(
        sections, "layerAppearance",
        [](DocumentState& document) { return unlessEmpty(layerAppearanceToJson(document)); }, applyLayerAppearance,
        Json::object());
    addJoints(sections);
    addStore<ClipStore>(sections, "animationClips");
    addStore<KeyPackageList>(sections, "keyBindings");
}

}  // namespace quillo
