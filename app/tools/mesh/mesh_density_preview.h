#pragma once

#include "app/rig/mesh/adaptive_mesh.h"
#include "app/ui/charts/motion_charts.h"
#include "app/ui/kit/control.h"

namespace quillo {

/// Below it, single triangles could hardly be made out.
inline constexpr double kLeastPreviewZoom = 1.5;

/// Shows how dense a mesh will be: that of a picture whose opaque part begins at the upright line.
class MeshDensityPreview final : public KControl {
    Q_OBJECT

public:
    struct Props {
        const EngineBindings* engine = nullptr;
        MeshSpacing spacing = {};  // document pixels
        double zoom = 1;           // of the canvas

        bool operator==(const Props&) const = default;
    };

    explicit MeshDensityPreview(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override { return {170, 120}; }
    QSize minimumSizeHint() const override { return {60, 20}; }

protected:
    void paint(QPainter& painter) override;

private:
    void updateMesh();

    Props props_;
    struct Key {
        int columns = 0;
        int rows = 0;
        int padding = 0;
        double minSpacing = 0;
        double maxSpacing = 0;
        bool operator==(const Key&) const = default;
    };
    Key key_;  // of the mesh
    MeshPreviewPainter mesh_;
    double cell_ = 1;  // of the mesh, in pixels of the screen
};

}  // namespace quillo
