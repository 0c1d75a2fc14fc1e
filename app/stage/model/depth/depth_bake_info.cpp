/*
 * Writes the facts of a depth bake to a flat JSON object and reads them back. The working size and
 * the range each travel as a pair of numbers. Missing keys leave the defaults, so incomplete
 * records can still be read.
 */
#include "app/stage/model/depth/depth_bake_info.h"

#include <array>

namespace quillo {

namespace {

// Gives both numbers or nothing: a missing key, another length or an entry that is no number
// spoils the whole pair, so a size never gets only its width.
std::optional<std::array<double, 2>> readPair(const JsonRecord& record, const char* key) {
    const Json* pair = record.value(key);
    if (!pair || !pair->is_array() || pair->size() != 2 || !(*pair)[0].is_number() || !(*pair)[1].is_number()) return std::nullopt;
    return std::array{(*pair)[0].get<double>(), (*pair)[1].get<double>()};
}

}  // namespace

Json bakeInfoToJson(const DepthBakeInfo& info) {
    Json json = Json::object();
    json["source"] = info.source;
    json["matched"] = info.matched;
    json["unmatched"] = info.unmatched;
    json["documentLayers"] = info.documentLayers;
    json["flavour"] = info.flavour;
    json["encoder"] = info.encoder;
    json["workingSize"] = std::array{info.workingWidth, info.workingHeight};
    json["range"] = std::array{info.rangeLow, info.rangeHigh};
    return json;
}

DepthBakeInfo bakeInfoFromJson(const Json& json) {
    const JsonRecord record(json);
    // Counts are read as doubles and cut off, so 2.9 gives 2 and a missing count gives 0.
    const auto count = [&](const char* key) { return truncatedInt(record.get<double>(key, 0)); };
    DepthBakeInfo info{.source = record.get<QString>("source", {}),
                       .matched = count("matched"),
                       .unmatched = count("unmatched"),
                       .documentLayers = count("documentLayers"),
                       .flavour = record.get<QString>("flavour", {}),
                       .encoder = record.get<QString>("encoder", {})};
    if (const auto size = readPair(record, "workingSize")) {
        info.workingWidth = truncatedInt((*size)[0]);
        info.workingHeight = truncatedInt((*size)[1]);
    }
    // Without a usable pair the range stays 0 to 1, as the size above stays 0 by 0.
    if (const auto range = readPair(record, "range")) {
        info.rangeLow = (*range)[0];
        info.rangeHigh = (*range)[1];
    }
    return info;
}

}  // namespace quillo
