/*
 * Writes a scene as JSON and reads it back. Both directions spell out the same keys, so a key
 * changed in one must change in the other. Reading fills what is absent with defaults, and throws
 * JsonError for values of the wrong kind or a stage smaller than a pixel.
 */
#include "app/stage/scene/scene_file.h"

#include <algorithm>

#include "app/base/json_record.h"
#include "app/stage/scene/item_transform.h"

namespace quillo {

namespace {

Json itemToJson(const SceneFile::Item& item) {
    const StageItemState& state = item.state;
    Json json = Json::object();
    json["path"] = item.path;
    // Without a name of its own the item gets no key, and reading finds none again.
    if (state.name) json["name"] = *state.name;
    json["x"] = state.position.x();
    json["y"] = state.position.y();
    json["scale"] = state.scale;
    json["rot"] = state.rot;
    json["z"] = state.z;
    json["visible"] = state.visible;
    json["mocap"] = state.mocap;
    json["hotkeys"] = state.hotkeys;
    return json;
}

SceneFile::Item itemFromJson(const Json& json) {
    const JsonRecord record(json);
    // The fallbacks repeat the defaults of StageItemState, so that `{}` reads as an untouched
    // item. The scale is held between 0.05 and 10: a 40 in the file becomes 10.
    return {.path = record.get<QString>("path", {}),
            .state = {.name = record.find<QString>("name"),
                      .position = {record.get<double>("x", 0), record.get<double>("y", 0)},
                      .scale = std::clamp(record.get<double>("scale", 1), kSmallestItem, kLargestItem),
                      .rot = record.get<double>("rot", 0),
                      .z = record.get<double>("z", 0),
                      .visible = record.get<bool>("visible", true),
                      .mocap = record.get<bool>("mocap", false),
                      .hotkeys = record.get<bool>("hotkeys", true)}};
}

}  // namespace

Json sceneToJson(const SceneFile& scene) {
    Json items = Json::array();
    for (const SceneFile::Item& item : scene.items) items.push_back(itemToJson(item));
    Json json = Json::object();
    json["w"] = scene.size.width();
    json["h"] = scene.size.height();
    json["items"] = std::move(items);
    return json;
}

SceneFile sceneFromJson(const Json& json) {
    const JsonRecord record(json);
    SceneFile scene;
    const QSizeF size(record.get<double>("w", scene.size.width()), record.get<double>("h", scene.size.height()));
    // Fitting a stage to another size divides by its width and height.
    if (size.width() < 1 || size.height() < 1) throw JsonError("the stage has no size");
    scene.size = size;
    for (const Json& item : record.list("items")) scene.items.push_back(itemFromJson(item));
    return scene;
}

}  // namespace quillo
