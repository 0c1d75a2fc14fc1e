#pragma once

// How a project that was read from its file becomes the open document:
//
//   ProjectBundle bundle = co_await runInBackground(readProjectBundle, path);
//   std::optional<LayerDocument> tree = layerTreeOf(bundle);
//   if (!tree) tree = …;  // an older project: the layers of the artwork at bundle.psdPath
//   openProject(document, pixels, sections, bundle, std::move(*tree), uploadMesh);
//   co_await installBundleDepthMaps(document.part<DepthStore>(), …);

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "app/document/model/layer_tree.h"
#include "app/files/bundle/project_bundle.h"

namespace quillo {

class DocumentState;
class LayerModel;
class LayerPixelStore;
class LiveMeshRecord;
class ProjectSections;

/// None for older projects, whose layers are those of their artwork. Throws BundleDamagedException.
std::optional<LayerDocument> layerTreeOf(const ProjectBundle& bundle);

/// Called for each image layer that has a mesh, for the engine's copy of it.
using MeshUpload = std::function<void(int layer, const LiveMeshRecord& mesh)>;

/// Puts a project in the place of the open document: layers, meshes, pixels and all records. The file state, the
/// depth pictures and what the engine keeps are the caller's. Throws BundleDamagedException; the document is then of
/// no use.
void openProject(DocumentState& document, LayerPixelStore& pixels, const ProjectSections& sections,
                 const ProjectBundle& bundle, LayerDocument tree, const MeshUpload& uploadMesh = {});

/// An autosave has only the textures that had changed; the others come from the project file (readBundleTextures).
/// Gives the layers that got theirs from there.
std::set<int> fillMissingTextures(ProjectBundle& autosave, const std::map<int, DeflatedBytes>& textures);

/// The divisor with which the stored pixels were read, told by the first layer that has some.
int derivedWorkingResolution(const LayerModel& layers, const LayerPixelStore& pixels);

}  // namespace quillo
