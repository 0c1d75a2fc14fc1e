#pragma once

#include <QString>

#include "app/base/json_record.h"

namespace quillo {

/// How the depth pictures of a document were made.
struct DepthBakeInfo {
    QString source{};
    int matched = 0;         // layers with a depth picture
    int unmatched = 0;
    int documentLayers = 0;  // layers with pixels
    QString flavour{};
    QString encoder{};       // the model's key; bakes are cached by it
    int workingWidth = 0;
    int workingHeight = 0;
    double rangeLow = 0;
    double rangeHigh = 1;

    friend bool operator==(const DepthBakeInfo&, const DepthBakeInfo&) = default;
};

Json bakeInfoToJson(const DepthBakeInfo& info);
/// Throws JsonError for a text or count of the wrong type; a size or range that is none is passed over.
DepthBakeInfo bakeInfoFromJson(const Json& json);

}  // namespace quillo
