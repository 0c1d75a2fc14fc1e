/*
 * Converts a workspace's layout to JSON and back, and gives the layout a workspace starts with.
 * eachField() walks the fields once for both directions: with a Writer it fills a JSON object,
 * with a Reader it overwrites those fields for which a fitting value is stored. Which overload
 * handles a field follows from the field's type. What is missing or of a wrong type therefore
 * keeps the value of the layout passed in, usually a default.
 */
#include "app/settings/layout/workspace_layout.h"

#include <QStringList>

#include "app/base/json.h"
#include "app/base/shell_enums.h"

namespace quillo {

namespace {

struct Writer {
    Json& json;

    template <class T>
    void operator()(const char* key, const T& value) const {
        json[key] = value;
    }
    // An empty value is written as null, not left out, so that a closed panel isn't replaced by
    // the default one on reading.
    void operator()(const char* key, const std::optional<QString>& value) const {
        json[key] = value ? Json(*value) : Json();
    }
    void operator()(const char* key, const OrderedSet<QString>& value) const {
        // Sorted, so that equal sets give the same JSON in whatever order their items were added.
        QStringList sorted(value.begin(), value.end());
        sorted.sort();
        // Made an array before the loop, so that an empty set is stored as an empty list and
        // clears the default when read.
        Json& list = json[key] = Json::array();
        for (const QString& item : sorted) list.push_back(item);
    }
};

// Each overload changes its value only when the stored one fits. The fields are bound by
// reference, so a field of a new type needs an overload of its own here.
struct Reader {
    const Json& json;

    void operator()(const char* key, double& value) const {
        if (const Json* found = find(key); found && found->is_number()) value = found->get<double>();
    }
    void operator()(const char* key, bool& value) const {
        if (const Json* found = find(key); found && found->is_boolean()) value = found->get<bool>();
    }
    void operator()(const char* key, QString& value) const {
        if (const Json* found = find(key); found && found->is_string()) value = found->get<QString>();
    }
    /// A stored null says that there is none, other than a missing key.
    void operator()(const char* key, std::optional<QString>& value) const {
        const Json* found = find(key);
        if (found && found->is_string()) value = found->get<QString>();
        if (found && found->is_null()) value.reset();
    }
    void operator()(const char* key, OrderedSet<QString>& value) const {
        const Json* found = find(key);
        if (!found || !found->is_array()) return;
        // The stored list replaces the set and isn't added to it. This comes after the type check,
        // so a wrong type leaves the set alone.
        value.clear();
        // Items that are no strings are kept as their JSON text: 5 becomes "5".
        for (const Json& item : *found)
            value.insert(item.is_string() ? item.get<QString>() : QString::fromUtf8(jsonText(item)));
    }

private:
    const Json* find(const char* key) const {
        const auto found = json.find(key);
        return found == json.end() ? nullptr : &*found;
    }
};

/// Names every field once, for both ways.
template <class Layout, class Field>
void eachField(Layout& layout, const Field& field) {
    // The keys are the stored format: after renaming one, its old value is no longer found and the
    // default returns. A field that isn't listed here is neither saved nor read.
    field("leftWidth", layout.leftWidth);
    field("leftCollapsed", layout.leftCollapsed);
    field("rightWidth", layout.rightWidth);
    field("rightPanel", layout.rightPanel);
    field("bottomHeight", layout.bottomHeight);
    field("bottomMinimised", layout.bottomMinimised);
    field("rigSplit", layout.rigSplit);
    field("rigEditorCollapsed", layout.rigEditorCollapsed);
    field("rigMocapCollapsed", layout.rigMocapCollapsed);
    field("rigMocapView", layout.rigMocapView);
    field("rigPanels", layout.rigPanels);
    field("rigModelOpen", layout.rigModelOpen);
    field("stageLightOpen", layout.stageLightOpen);
    field("stageModelOpen", layout.stageModelOpen);
    field("stageCollabOpen", layout.stageCollabOpen);
    field("mocapDeviceOpen", layout.mocapDeviceOpen);
}

}  // namespace

// Workspaces other than these two, unknown names included, get the plain defaults of the struct.
WorkspaceLayout defaultLayoutOf(const QString& workspace) {
    WorkspaceLayout layout;
    if (workspace == modeName(AppMode::stage)) {
        layout.rightPanel = panelId(ModeRightPanel::mocap);
        layout.stageLightOpen = true;
        layout.stageModelOpen = true;
    } else if (workspace == modeName(AppMode::physical)) {
        layout.rightPanel = panelId(ModeRightPanel::keyframes);
        layout.mocapDeviceOpen = true;
    }
    return layout;
}

Json layoutToJson(const WorkspaceLayout& layout) {
    Json json = Json::object();
    eachField(layout, Writer{json});
    return json;
}

WorkspaceLayout layoutFromJson(const Json& stored, WorkspaceLayout layout) {
    eachField(layout, Reader{stored});
    return layout;
}

}  // namespace quillo
