/*
 * Builds a layer tree from picture records and holds the two pixel helpers that prepare them. Each
 * visible picture is put into a tree of Folder objects along its group path, which is then turned
 * into groups from the inside out. One counter gives the ids, first to the pictures and then to
 * the groups. A group stands where the first visible picture below it came.
 */
#include "app/document/import/picture_layers.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <unordered_map>

#include <QHash>

namespace quillo {

namespace {

/// A folder while its pictures come in.
struct Folder {
    // One of the two is set, the other null. Both kinds share one list, so layers and folders keep
    // the order in which they came.
    struct Item {
        std::unique_ptr<LayerNode> layer;  // or
        std::unique_ptr<Folder> folder;
    };

    explicit Folder(QString name) : name(std::move(name)) {}

    // A new name gets a null pointer from the map, which is how it is told from a known one. The
    // map only points: `items` owns the folders, each on the heap, so the pointers stay good when
    // the list grows.
    Folder& child(const QString& childName) {
        Folder*& found = children[childName];
        if (!found) {
            items.push_back({nullptr, std::make_unique<Folder>(childName)});
            found = items.back().folder.get();
        }
        return *found;
    }

    QString name;
    std::vector<Item> items;
    std::unordered_map<QString, Folder*> children;
};

QRect placeOf(const LayerNode& layer) { return {layer.x, layer.y, layer.width, layer.height}; }

LayerFields fieldsOf(int id, const QString& name, const QRect& place) {
    return {.id = id, .name = name, .width = place.width(), .height = place.height(), .x = place.x(), .y = place.y()};
}

// Moves the layers out, so a folder can be turned into layers once. The children are made before
// `nextId` is taken, so an inner group has a smaller id than the one around it.
LayerList layersOf(Folder& folder, int& nextId) {
    LayerList layers;
    for (Folder::Item& item : folder.items) {
        if (item.layer) {
            layers.push_back(std::move(item.layer));
            continue;
        }
        LayerList children = layersOf(*item.folder, nextId);
        if (children.empty()) continue;
        QRect place;
        // A union with the null rectangle gives the other one, so the first child needs no special
        // case.
        for (const auto& child : children) place |= placeOf(*child);
        layers.push_back(
            std::make_unique<GroupLayer>(fieldsOf(nextId++, item.folder->name, place), std::move(children)));
    }
    return layers;
}

}  // namespace

std::optional<QRect> visibleBounds(QByteArrayView rgba, int width, int height) {
    // These starting values lose against any visible pixel; `right` still at -1 afterwards means
    // that there was none.
    int left = width, right = -1, top = height, bottom = -1;
    for (int y = 0; y < height; ++y) {
        // The alpha of the row's first pixel, the last of its four bytes; the next ones follow in
        // steps of 4.
        const char* alpha = rgba.data() + qsizetype(y) * width * 4 + 3;
        int first = 0;
        while (first < width && alpha[qsizetype(first) * 4] == 0) ++first;
        if (first == width) continue;
        // Searches from the right, and only down to the furthest column known: what lies left of
        // it can't widen the rectangle. With `right` at 2 in a picture 4 wide, just column 3 is
        // looked at.
        int last = width - 1;
        while (last > right && alpha[qsizetype(last) * 4] == 0) --last;
        left = std::min(left, first);
        right = std::max(right, last);
        top = std::min(top, y);
        bottom = y;
    }
    if (right < 0) return std::nullopt;
    // Both corners belong to the rectangle: left 5 and right 5 make a width of 1.
    return QRect(QPoint(left, top), QPoint(right, bottom));
}

// The rectangle must lie within the picture; nothing is checked here. In a picture 20 wide, a
// rectangle at (1, 1) starts at byte (20 * 1 + 1) * 4 = 84.
QByteArray cropRgba(QByteArrayView rgba, int fullWidth, const QRect& rectangle) {
    const qsizetype rowBytes = qsizetype(rectangle.width()) * 4;
    QByteArray cropped(rowBytes * rectangle.height(), Qt::Uninitialized);
    for (int row = 0; row < rectangle.height(); ++row) {
        const qsizetype from = (qsizetype(fullWidth) * (rectangle.y() + row) + rectangle.x()) * 4;
        std::memcpy(cropped.data() + rowBytes * row, rgba.data() + from, std::size_t(rowBytes));
    }
    return cropped;
}

PictureImport buildPictureLayerTree(std::vector<PictureRecord> pictures) {
    PictureImport import;
    Folder root{QString()};
    int nextId = 1;
    for (PictureRecord& picture : pictures) {
        import.document.width = std::max(import.document.width, picture.width);
        import.document.height = std::max(import.document.height, picture.height);
        // Only now, after the size was counted: a transparent picture may still make the document
        // larger. It takes no id, and its folders aren't made for its sake.
        if (!picture.bounds) continue;
        Folder* folder = &root;
        for (const QString& name : picture.groupPath) folder = &folder->child(name);
        const int id = nextId++;
        import.pixels.set(id, std::move(picture.pixels));
        folder->items.push_back(
            {std::make_unique<ImageLayer>(fieldsOf(id, picture.name, *picture.bounds), true), nullptr});
    }
    import.document.rootLayers = layersOf(root, nextId);
    return import;
}

}  // namespace quillo
