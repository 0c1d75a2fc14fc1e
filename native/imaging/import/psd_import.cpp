/*
 * Reads a Photoshop file into layer records and pixels and hands them to the app.
 * loadPsdMetadataJson() calls ReadPsdFile(), which checks the path and lets readDocument() parse
 * the structure; LayerWalk then goes through the layers from the bottom up. It gives out the ids,
 * collects pixels and extents under them and cuts clipped layers to their base, which is ready by
 * then because it lies lower. A layer whose pixels can't be extracted stays in the result without
 * them, while other failures end the import.
 */
#include "native/imaging/import/psd_import.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "native/imaging/import/clipping_bake.h"
#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/layer_extraction.h"
#include "native/imaging/import/layer_place.h"
#include "native/imaging/import/metadata_text.h"
#include "native/imaging/import/psd_layer_store.h"

namespace Vantor::Psd {

namespace {

// Numbers the layers from the bottom up, makes their records and fetches their pixels.
class LayerWalk {
public:
    // `factor_` is declared before `extraction_` and so set first; the extraction gets the value
    // already raised to 1.
    LayerWalk(const LayeredView& view, std::int32_t downsampleFactor, LayerPixelTable& pixels)
        : factor_(std::max(downsampleFactor, 1)), extraction_(view, factor_), pixels_(pixels) {}

    // One level of the nesting, top-most layer first.
    std::vector<PsdLayerInfo> processLayers(const std::vector<Layer>& layers) {
        std::vector<PsdLayerInfo> records;
        records.reserve(layers.size());
        // Starts anew on every level, so a layer inside a group is never cut to one outside it.
        ClippingBase base;
        for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
            records.push_back(processLayer(*layer, base));
        }
        // The walk collected the bottom layer first, but the records are to be top-most first like
        // `layers`.
        std::reverse(records.begin(), records.end());
        return records;
    }

private:
    // What the clipped layers of a level are cut to: the next layer below them that isn't clipped itself.
    struct ClippingBase {
        // Matches no layer, as ids start at 0.
        std::int32_t id = -1;
        std::optional<ClipCoverage> coverage;  // once a layer was clipped to it
    };

    // Makes the record of one layer and, for a group, of all within it. The id is taken before the
    // children get theirs: a group at the very bottom with two layers is 0, its lower child 1 and
    // its upper child 2.
    PsdLayerInfo processLayer(const Layer& layer, ClippingBase& base) {
        PsdLayerInfo record;
        record.id = nextId_++;
        report("---> Processing Layer: ", layer.name, " (ID: ", record.id, ")");
        record.name = layer.name;
        record.width = layer.rect.width();
        record.height = layer.rect.height();
        const LayerPlace place = placeOf(layer.rect);
        record.x = place.x;
        record.y = place.y;
        record.isVisible = layer.isVisible;
        // Brings 0 to 255 into 0 to 1; 128 becomes about 0.502.
        record.opacity = static_cast<float>(layer.opacity) / 255.0f;
        record.isClipped = layer.isClipped;
        record.blendMode = blendModeName(layer.blendMode, layer.name);

        bool canBeBase = true;
        if (layer.kind == LayerKind::Group) {
            report("Step: Group detected. Entering children of ", layer.name);
            record.isGroup = true;
            record.children = processLayers(layer.children);
            PsdLayerExtent extent;
            extent.isGroup = true;
            // Backwards through records that are top-most first, so the ids are listed from the
            // bottom up. The children's own extents are in the table by now.
            for (auto child = record.children.rbegin(); child != record.children.rend(); ++child) {
                extent.childIds.push_back(child->id);
            }
            extents_[record.id] = std::move(extent);
            report("Done: Group ", layer.name, " fully processed.");
        } else {
            report("Step: Extracting pixels for ", layer.name);
            try {
                // next() isn't told which layer is meant. One call for each layer that isn't a
                // group, in this order, keeps pixels and records together, so no such layer may be
                // skipped, not even a hidden one.
                if (std::optional<LayerPixels> pixels = extraction_.next()) keep(std::move(*pixels), record);
            } catch (const std::exception& error) {
                reportError("Failed to extract pixels for layer ", layer.name, ": ", error.what());
            }
            // Must follow keep(), which sets the `hasPixelData` and `downsampleFactor` copied
            // here, and come before clip(), which hands the table on.
            extents_[record.id] = {false,        record.hasPixelData, record.x,                record.y,
                                   record.width, record.height,       record.downsampleFactor, {}};
            if (record.isClipped && record.hasPixelData) clip(record, base);
            canBeBase = record.hasPixelData;
        }
        // A layer without pixels leaves the former base in place: with paint 0, text 1 without
        // pixels and a clipped layer 2 above them, layer 2 is cut to 0. A group can be a base
        // whatever it holds. The new base also drops the old coverage.
        if (canBeBase && !record.isClipped) base = {record.id, {}};
        return record;
    }

    // Stores the pixels under the layer's id. `width` and `height` of the record stay in document
    // pixels; only the line reports the reduced size.
    void keep(LayerPixels pixels, PsdLayerInfo& record) {
        const std::int32_t width = pixels.width;
        const std::int32_t height = pixels.height;
        pixels_[record.id] = std::move(pixels);
        record.downsampleFactor = factor_;
        record.hasPixelData = true;
        report("Extracted ", record.name, " at 1/", factor_, " res (", width, "x", height, ")");
    }

    void clip(const PsdLayerInfo& record, ClippingBase& base) {
        report("Step: Applying Clipping Bake to ", record.name);
        // Made for the first layer clipped to this base and used again for the others. If it is
        // empty, the layer keeps its pixels uncut.
        if (!base.coverage) base.coverage.emplace(base.id, extents_, pixels_);
        if (base.coverage->isEmpty()) {
            report("Layer is clipped but no base layer found below it: ", record.name);
            return;
        }
        bakeClipping(pixels_.at(record.id), record, *base.coverage);
        report("Success: Clipped ", record.name, " using Base ID ", base.id);
    }

    std::int32_t factor_;
    LayerExtraction extraction_;
    LayerPixelTable& pixels_;
    LayerExtentTable extents_;
    std::int32_t nextId_ = 0;
};

PsdDocument readDocument(const std::filesystem::path& path, std::int32_t downsampleFactor) {
    const FileBytes file(path);
    report("ReadPsdFile: Step 1 - Parsing Photoshop structure...");
    FileStructure structure = readStructure(file);
    report("ReadPsdFile: Step 1 Success.");
    report("ReadPsdFile: Step 2 - Building Layered abstraction...");
    const LayeredView view(file, std::move(structure));
    report("ReadPsdFile: Step 2 Success.");

    PsdDocument document;
    document.width = view.width();
    document.height = view.height();
    report("ReadPsdFile: Step 3 - Extracting layers...");
    document.rootLayers = LayerWalk(view, downsampleFactor, document.pixels).processLayers(view.layers());
    report("ReadPsdFile: All steps complete.");
    return document;
}

}  // namespace

PsdDocument ReadPsdFile(const std::string& path, std::int32_t downsampleFactor) {
    report("ReadPsdFile: Initializing stream for ", path);
    // Goes through char8_t so that the path is read as UTF-8 on every platform, not in the
    // system's own encoding.
    const std::filesystem::path file(std::u8string(path.begin(), path.end()));
    std::error_code failure;
    const auto type = std::filesystem::status(file, failure).type();
    // Comes before the test of `failure`, because status() may set the error code for a missing
    // file too.
    if (type == std::filesystem::file_type::not_found) throw std::runtime_error("File does not exist: " + path);
    if (failure) throw std::filesystem::filesystem_error("exists", file, failure);
    try {
        return readDocument(file, downsampleFactor);
    } catch (const std::out_of_range& error) {
        reportError("CRITICAL: Map Key Error (Out of Range): ", error.what());
        throw std::runtime_error("PSD contains malformed layer metadata (Internal Map Error)");
    } catch (const std::exception& error) {
        reportError("ReadPsdFile Failed: ", error.what());
        throw;
    }
}

const char* loadPsdMetadataJson(const std::string& path, std::int32_t downsampleFactor) {
    // Outlives the call, so the returned pointer stays good. All calls share it and so must not
    // overlap.
    static std::string text;
    try {
        report("Calling ReadPsdFile for path: ", path);
        PsdDocument document = ReadPsdFile(path, downsampleFactor);
        report("Serializing metadata to JSON...");
        // Done before the store is touched: a layer name with invalid UTF-8 makes this throw, and
        // the former pixels then stay.
        text = documentText(document);
        report("Moving parsed data to globals...");
        PsdLayerStore::instance().replace(std::move(document.pixels));
        report("Read successful. JSON Size: ", text.size(), " bytes.");
    } catch (const std::exception& error) {
        reportError("Error loading PSD: ", error.what());
        text = errorText(error.what());
    }
    return text.c_str();
}

// The names go into the JSON text as `blendMode`. PassThrough becomes "normal" without a line,
// while modes not listed here are reported with their number.
std::string blendModeName(BlendMode mode, const std::string& layerName) {
    switch (mode) {
    case BlendMode::PassThrough:
    case BlendMode::Normal:
        return "normal";
    case BlendMode::Multiply:
        return "multiply";
    case BlendMode::ColorBurn:
        return "colorBurn";
    case BlendMode::Screen:
        return "screen";
    case BlendMode::ColorDodge:
        return "colorDodge";
    case BlendMode::LinearDodge:
        return "add";
    case BlendMode::Overlay:
        return "overlay";
    case BlendMode::SoftLight:
        return "softLight";
    case BlendMode::HardLight:
        return "hardLight";
    default:
        report("Layer '", layerName, "' uses an unsupported blend mode (enum ", static_cast<int>(mode),
               ") — falling back to normal");
        return "normal";
    }
}

}  // namespace Vantor::Psd
