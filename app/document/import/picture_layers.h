#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QRect>
#include <QStringList>

#include "app/base/ordered_map.h"
#include "app/document/model/layer_tree.h"

namespace quillo {

/// One picture of a folder.
struct PictureRecord {
    QString name{};
    QStringList groupPath{};  // the folders that hold it, outermost first
    int width = 0;            // of the whole picture
    int height = 0;
    std::optional<QRect> bounds{};  // of what is visible; none when nothing is
    QByteArray pixels{};            // premultiplied RGBA of that rectangle
};

/// A document made of pictures, with the pixels of its layers.
struct PictureImport {
    LayerDocument document{};
    OrderedMap<int, QByteArray> pixels{};
};

/// The smallest rectangle that holds every pixel that isn't fully transparent.
std::optional<QRect> visibleBounds(QByteArrayView rgba, int width, int height);
QByteArray cropRgba(QByteArrayView rgba, int fullWidth, const QRect& rectangle);

/// Pictures become layers 1, 2, 3 … in their order; folders become groups with the ids after them.
PictureImport buildPictureLayerTree(std::vector<PictureRecord> pictures);

}  // namespace quillo
