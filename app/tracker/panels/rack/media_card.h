#pragma once

#include "app/base/task.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class MocapController;
class MocapLibrary;
class PhoneLinkService;

/// What drives the face at present.
class MediaInfoSection final : public Panel {
public:
    explicit MediaInfoSection(EditorContext& session);

protected:
    View build() override;

private:
    PhoneLinkService& link_;
    MocapController& mocap_;
    MocapLibrary& library_;
};

/// Files with takes, snapshots and captured keyframes.
class MediaFilesSection final : public Panel {
public:
    explicit MediaFilesSection(EditorContext& session);

protected:
    View build() override;

private:
    /// Shows what the action has to tell.
    Task<> run(Task<QString> action);

    EditorContext& session_;
    MocapLibrary& library_;
    QString status_;
};

}  // namespace quillo
