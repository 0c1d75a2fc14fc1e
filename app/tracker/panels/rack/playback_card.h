#pragma once

#include "app/base/rig_enums.h"
#include "app/tracker/analysis/take_looks.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class MocapController;
class MocapLibrary;

/// Plays the take, and captures keyframes from it.
class TimelineSection final : public Panel {
public:
    TimelineSection(EditorContext& session, TakeLooks& looks);

protected:
    View build() override;

private:
    void capture(const QString& name);

    EditorContext& session_;
    MocapController& mocap_;
    MocapLibrary& library_;
    TakeLooks& looks_;
    EmotionId mood_ = EmotionId::neutral;  // stands out on the strip, unless it is neutral
};

/// The looks that come back in the take, each with all its times; one can be saved as a group of keyframes.
class GroupsSection final : public Panel {
public:
    GroupsSection(EditorContext& session, TakeLooks& looks);

protected:
    View build() override;

private:
    View lists(const std::vector<TakeState>& states);
    const TakeState* chosen() const;
    void saveGroup(const QString& name);

    EditorContext& session_;
    MocapController& mocap_;
    MocapLibrary& library_;
    TakeLooks& looks_;
};

/// "01:05", "1:02:05"
QString clockText(qint64 milliseconds);

}  // namespace quillo
