#pragma once

#include <vector>

#include "app/rig/mesh/adaptive_mesh.h"
#include "app/ui/view/panel.h"

namespace quillo {

class MeshTool;
struct EditorContext;

/// How the new meshes of some layers will be, and what makes them.
class RemeshForm final : public Panel {
public:
    RemeshForm(EditorContext& session, std::vector<int> layers);

protected:
    View build() override;

private:
    void remesh(bool asChosen);
    void close();

    EditorContext& session_;
    const std::vector<int> layers_;
    const AdaptiveMeshSettings settings_;  // of the first one
    MeshSpacing spacing_;
};

/// The card of the mesh tool.
class MeshSection final : public Panel {
public:
    explicit MeshSection(EditorContext& session);

protected:
    View build() override;

private:
    View modes();
    View remeshSection(const std::vector<int>& layers);

    EditorContext& session_;
    MeshTool& tool_;
};

}  // namespace quillo
