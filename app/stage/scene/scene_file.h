#pragma once

#include <vector>

#include "app/base/json_fwd.h"
#include "app/stage/scene/item_transform.h"

namespace quillo {

/// A stage as it is kept in a `.vscene` file: its documents by their paths.
struct SceneFile {
    struct Item {
        QString path{};  // empty when the file doesn't tell
        StageItemState state{};

        bool operator==(const Item&) const = default;
    };

    QSizeF size{1920, 1080};
    std::vector<Item> items{};

    bool operator==(const SceneFile&) const = default;
};

Json sceneToJson(const SceneFile& scene);
/// Throws JsonError for a file that is none, with the place of the fault.
SceneFile sceneFromJson(const Json& json);

}  // namespace quillo
