#pragma once

#include <optional>
#include <vector>

#include <QPointF>
#include <QSizeF>
#include <QString>

#include "app/base/json_fwd.h"

namespace quillo {

/// A stage as it is kept in a `.vscene` file: its documents by their paths.
struct SceneFile {
    struct Item {
        QString path{};  // empty when the file doesn't tell
        std::optional<QString> name{};
        QPointF position{};
        double scale = 1;
        double rot = 0;
        double z = 0;
        bool visible = true;
        bool mocap = false;
        bool hotkeys = true;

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
