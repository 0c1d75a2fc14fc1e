/*
 * Shows how the mesh spacing settings turn out, on a made-up picture that is transparent on the
 * left and opaque on the right. Each paint derives the picture's size and the spacing from the
 * control's size and the props, and generates the mesh anew only when that key has changed. The
 * mesh is then drawn scaled up from picture cells to the control's pixels.
 */
#include "app/tools/mesh/mesh_density_preview.h"

#include <algorithm>
#include <cmath>

#include <QPainter>
#include <QPainterPath>

#include "app/l10n/common_messages.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr int kMostCells = 512;  // along each side: the mesh is made while the artist drags
constexpr int kLeastCells = 4;

/// Transparent at the left, opaque from `padding` on.
QByteArray bandPicture(int columns, int rows, int padding) {
    // Four bytes per pixel, all zero at first; only the fourth, the alpha, is set below.
    QByteArray rgba(qsizetype(columns) * rows * 4, '\0');
    for (int y = 0; y < rows; ++y)
        for (int x = padding; x < columns; ++x) rgba[(qsizetype(y) * columns + x) * 4 + 3] = '\xff';
    return rgba;
}

}  // namespace

MeshDensityPreview::MeshDensityPreview(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void MeshDensityPreview::setProps(Props next) {
    if (replace(props_, std::move(next))) update();
}

ControlInfo MeshDensityPreview::info() const { return {.role = QAccessible::Graphic, .label = commonMessages().preview()}; }

void MeshDensityPreview::updateMesh() {
    // The lower limit also keeps the divisions below from dividing by zero.
    cell_ = std::clamp(props_.zoom, 0.01, 100.0);
    double columns = std::round(width() / cell_), rows = std::round(height() / cell_);
    // Too fine a picture gets fewer but larger cells: 2048 by 1024 at zoom 1 becomes 512 by 256
    // with cells of 4, covering the same area.
    if (const double longest = std::max(columns, rows); longest > kMostCells) {
        columns = std::round(columns * kMostCells / longest);
        rows = std::round(rows * kMostCells / longest);
        cell_ *= longest / kMostCells;
    }
    Key key{.columns = std::clamp(int(columns), kLeastCells, kMostCells),
            .rows = std::clamp(int(rows), kLeastCells, kMostCells),
            .minSpacing = std::clamp(props_.spacing.minSpacing, 0.5, 200.0),
            .maxSpacing = std::clamp(props_.spacing.maxSpacing, props_.spacing.minSpacing, 600.0)};
    // Leaves at least two opaque columns, however large the padding.
    key.padding = std::clamp(int(std::lround(props_.spacing.padding)), 0, key.columns - 2);
    if (key == key_) return;
    // Stored before the mesh is made, so a failure isn't tried again at every paint, only once the
    // key changes.
    key_ = key;
    const MeshSpacing spacing{
        .padding = double(key.padding), .minSpacing = key.minSpacing, .maxSpacing = key.maxSpacing};
    const auto mesh = generatePreviewMesh(*props_.engine, bandPicture(key.columns, key.rows, key.padding), key.columns,
                                          key.rows, spacing);
    // Dropped before the check, so that a failure doesn't leave the mesh of older settings on
    // show.
    mesh_ = {};
    if (!mesh) return;
    mesh_.vertices = std::make_shared<const std::vector<float>>(mesh->vertices);
    mesh_.triangles = std::make_shared<const std::vector<std::uint16_t>>(mesh->indices.begin(), mesh->indices.end());
}

void MeshDensityPreview::paint(QPainter& painter) {
    if (!props_.engine || width() <= 0 || height() <= 0) return;
    updateMesh();
    const ThemeTokens& theme = this->theme();
    painter.setRenderHint(QPainter::Antialiasing);
    const double radius = theme.modal.cornerRadius / 2;
    QPainterPath box;
    // Half a pixel inwards, so that the border one pixel wide fills whole pixels.
    box.addRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.fillPath(box, theme.colors.bgPanel);

    painter.save();
    painter.setClipPath(box);
    // Set at every paint, since the cell size can change while the key, and with it the mesh,
    // stays the same.
    mesh_.scale = cell_;
    mesh_.marker = key_.padding;
    mesh_.width = std::max(theme.wireframe.lineWidth * props_.zoom, 0.7);
    mesh_.paint(painter, size(), theme);
    // Lifts the clip, which would otherwise cut off the outer half of the border.
    painter.restore();
    painter.setPen(QPen(theme.colors.border, 1));
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(box);
}

}  // namespace quillo
