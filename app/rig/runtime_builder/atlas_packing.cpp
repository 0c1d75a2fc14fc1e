/*
 * Packs the textures of layers, and the normal maps that go with them, into shared atlases and
 * notes where each picture went. packAtlases() collects the pictures by falling height, shares
 * them out among shelves, renders each shelf into one atlas and then puts the atlas chunk among
 * the others. Rendering empties the textures and maps that it copies, and emptied normal maps are
 * dropped afterwards. Layers that cannot be packed keep their own texture.
 */
#include "app/rig/runtime_builder/atlas_packing.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <optional>

namespace quillo {

namespace {

constexpr int kAtlasSide = 4096;
constexpr int kMargin = 2;  // pixels around each picture that stay clear, so that neighbours don't bleed in

// Points into the list of chunks, which must not grow, shrink or be reordered until the atlases
// are rendered.
struct Picture {
    LayerChunk* layer = nullptr;
    DepthChunk* normals = nullptr;  // null when it has none
};

/// Fills an atlas in rows. The pictures come by falling height, so that a row is as high as its first one.
class AtlasShelf {
public:
    struct Placement {
        Picture picture;
        int x = 0;
        int y = 0;
    };

    /// False when there is no room left for the picture.
    bool place(const Picture& picture) {
        // Room is taken with the margins: a picture of 100 by 50 needs 104 by 54. In a new atlas
        // it lands at 2, 2, and the next one in the row starts at 106, four pixels behind it.
        const int width = picture.layer->texW + 2 * kMargin, height = picture.layer->texH + 2 * kMargin;
        if (cursorX_ + width > kAtlasSide) {
            // Asked before the row is closed, so that a refusal leaves the shelf unchanged.
            if (shelfY_ + shelfHeight_ + height > kAtlasSide) return false;
            cursorX_ = 0;
            shelfY_ += shelfHeight_;
            shelfHeight_ = 0;
        }
        if (shelfY_ + height > kAtlasSide) return false;
        placements.push_back({picture, cursorX_ + kMargin, shelfY_ + kMargin});
        cursorX_ += width;
        shelfHeight_ = std::max(shelfHeight_, height);
        usedWidth = std::max(usedWidth, cursorX_);
        usedHeight = std::max(usedHeight, shelfY_ + height);
        return true;
    }

    std::vector<Placement> placements;
    int usedWidth = 0;
    int usedHeight = 0;

private:
    int cursorX_ = 0;
    int shelfY_ = 0;
    int shelfHeight_ = 0;
};

bool fitsAnAtlas(const LayerChunk& layer) {
    // copyRows() reads four bytes per pixel without checking, so the size has to match exactly.
    // With its margins a picture may be at most 4092 pixels wide or high.
    return !layer.texture.isEmpty() && layer.texture.size() == qsizetype(layer.texW) * layer.texH * 4 &&
           std::max(layer.texW, layer.texH) + 2 * kMargin <= kAtlasSide;
}

std::vector<Picture> collectPictures(std::vector<RuntimeChunk>& chunks) {
    std::map<int, DepthChunk*> normals;
    for (RuntimeChunk& chunk : chunks)
        if (auto* const depth = std::get_if<DepthChunk>(&chunk)) normals[depth->layer] = depth;

    std::vector<Picture> pictures;
    for (RuntimeChunk& chunk : chunks) {
        auto* const layer = std::get_if<LayerChunk>(&chunk);
        if (!layer || !fitsAnAtlas(*layer)) continue;
        const auto found = normals.find(layer->id);
        // Normals of another size than the texture stay in their own chunk, and the placement then
        // says that there is no depth.
        const bool fits = found != normals.end() && found->second->pixels.size() == layer->texture.size();
        pictures.push_back({layer, fits ? found->second : nullptr});
    }
    std::sort(pictures.begin(), pictures.end(), [](const Picture& a, const Picture& b) {
        // The id decides between equal heights, since std::sort does not keep their order; the
        // packing would otherwise not be settled.
        return a.layer->texH == b.layer->texH ? a.layer->id < b.layer->id : a.layer->texH > b.layer->texH;
    });
    return pictures;
}

void copyRows(const QByteArray& picture, int width, int height, QByteArray& atlas, int atlasWidth, int x, int y) {
    char* const target = atlas.data();
    // Goes row by row because the rows of the atlas are longer. At 2, 2 in an atlas 128 wide, the
    // first row begins at byte 4 * (2 * 128 + 2) = 1032.
    for (int row = 0; row < height; ++row)
        std::memcpy(target + 4 * (qsizetype(y + row) * atlasWidth + x),
                    picture.constData() + 4 * qsizetype(row) * width, 4 * std::size_t(width));
}

/// Takes the pictures out of the layers.
void renderAtlas(const AtlasShelf& shelf, bool withNormals, AtlasChunk& into) {
    // Taken before the atlas is added, so that it is the index of the new one.
    const int index = int(into.atlases.size());
    AtlasChunk::Atlas& atlas = into.atlases.emplace_back();
    // Rounds up to a power of two, 300 to 512. The limit of 4096 is one itself, so rounding never
    // exceeds it.
    atlas.w = int(std::bit_ceil(unsigned(shelf.usedWidth)));
    atlas.h = int(std::bit_ceil(unsigned(shelf.usedHeight)));
    // Zeros keep the margins and the unused room transparent.
    atlas.color = QByteArray(4 * qsizetype(atlas.w) * atlas.h, '\0');
    // Depends on all pictures, not only those of this shelf: if one has normals, each atlas gets a
    // depth image of the same size, and hasDepth tells which placements use it.
    if (withNormals) atlas.depth = QByteArray(atlas.color.size(), '\0');
    for (const auto& [picture, x, y] : shelf.placements) {
        LayerChunk& layer = *picture.layer;
        copyRows(layer.texture, layer.texW, layer.texH, atlas.color, atlas.w, x, y);
        layer.texture.clear();
        if (picture.normals) {
            copyRows(picture.normals->pixels, layer.texW, layer.texH, atlas.depth, atlas.w, x, y);
            picture.normals->pixels.clear();
        }
        // Fractions of the rounded size, without the margin: 100 pixels at x = 2 in a width of 128
        // go from 0.015625 to 0.796875.
        into.placements.push_back({.layer = layer.id,
                                   .atlas = index,
                                   .left = double(x) / atlas.w,
                                   .top = double(y) / atlas.h,
                                   .right = double(x + layer.texW) / atlas.w,
                                   .bottom = double(y + layer.texH) / atlas.h,
                                   .hasDepth = picture.normals != nullptr});
    }
}

}  // namespace

void packAtlases(std::vector<RuntimeChunk>& chunks) {
    const std::vector<Picture> pictures = collectPictures(chunks);
    if (pictures.empty()) return;
    std::vector<AtlasShelf> shelves(1);
    // Only the newest shelf is tried; room left in earlier ones stays unused. An empty shelf takes
    // any collected picture, as fitsAnAtlas() has checked its size.
    for (const Picture& picture : pictures)
        if (!shelves.back().place(picture)) shelves.emplace_back().place(picture);

    const bool withNormals = std::any_of(pictures.begin(), pictures.end(), [](const auto& p) { return p.normals; });
    AtlasChunk atlases;
    for (const AtlasShelf& shelf : shelves) renderAtlas(shelf, withNormals, atlases);

    // Behind the layers and the normal maps that are left.
    std::erase_if(chunks, [](const RuntimeChunk& chunk) {
        // Rendering leaves the maps that it copied empty, which is how they are known here. Their
        // layers stay, though their textures are empty too.
        const auto* const depth = std::get_if<DepthChunk>(&chunk);
        return depth && depth->pixels.isEmpty();
    });
    // Searching backwards finds the last such chunk, and base() is the position right behind it.
    // There is one, because the packed layers are still in the list.
    const auto place = std::find_if(chunks.rbegin(), chunks.rend(), [](const RuntimeChunk& chunk) {
        return std::holds_alternative<LayerChunk>(chunk) || std::holds_alternative<DepthChunk>(chunk);
    });
    chunks.insert(place.base(), std::move(atlases));
}

}  // namespace quillo
