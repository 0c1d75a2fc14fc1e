#pragma once

#include <set>

#include "app/files/tracker/tracker_entries.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class MocapLibrary;
class ShownMocapKeyframe;

/// Captured keyframes, first those in groups. A click shows one on the face and puts the rig into its pose.
class MocapKeyframeList final : public Panel {
public:
    explicit MocapKeyframeList(EditorContext& session);

protected:
    View build() override;

private:
    struct Row {
        QString group{};     // of a heading
        QString keyframe{};  // otherwise
        int level = 0;
    };
    std::vector<Row> rows() const;
    View rowView(const Row& row);
    View groupRow(const KeyframeGroup& group);
    View keyframeRow(const TrackedKeyframe& keyframe, int level);
    void show(const QString& id);
    void showMenu(QPoint at, const QString& row, std::function<void()> remove);
    void rename(std::optional<QString> row);

    EditorContext& session_;
    MocapLibrary& library_;
    ShownMocapKeyframe& shown_;
    std::set<QString> folded_;        // groups
    std::optional<QString> renamed_;  // the keyframe whose name is being changed
    std::vector<Row> rows_;           // of the last build
};

}  // namespace quillo
