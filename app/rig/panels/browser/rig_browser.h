#pragma once

#include <functional>
#include <vector>

#include "app/base/enum_names.h"
#include "app/rig/panels/parts/entry_menu.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

class DocumentState;
struct EditorContext;

/// What the browser shows: everything, or one kind of it.
QUILLO_ENUM(RigBrowserKind, all, pose, expression, key, mocap, animation)

/// Lists the keyframes, expressions, key packages, takes and clips of a rig, to bring them up, rename and delete them.
class RigBrowser final : public Panel {
public:
    explicit RigBrowser(EditorContext& session);

protected:
    View build() override;

private:
    /// A heading with the number of its rows, or a row.
    struct Entry {
        QString id{};
        QString title{};
        QString found{};  // what a search looks at; the title when left out
        int count = -1;   // of a heading
        bool selected = false;
        std::function<Views()> trailing{};
        std::function<void()> onTap{};
        EntryMenu menu{};
    };
    using Entries = std::vector<Entry>;

    void watchAll();
    Entries entries();
    Entries poseEntries();
    Entries eyeEntries();
    Entries expressionEntries();
    Entries keyEntries();
    Entries snapshotEntries();
    Entries takeEntries();
    Entries clipEntries();

    View kindStrip(std::vector<RigBrowserKind> kinds);
    View list(Entries entries);
    View rowOf(const Entry& entry);
    void chooseEntry(const QString& id, const std::function<void()>& tap, const std::function<void()>& remove);
    View headMarks(QPointF head, double roll, std::optional<QPointF> gaze);

    EditorContext& session_;
    DocumentState& document_;
    RigBrowserKind kind_ = RigBrowserKind::all;
    TextController search_;
    QString shownPackage_;
    MocapSourceMode shownSource_ = MocapSourceMode::manual;
};

}  // namespace quillo
