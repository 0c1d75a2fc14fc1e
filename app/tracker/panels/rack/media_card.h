#pragma once

#include "app/base/lifetime_guard.h"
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
    EditorContext& session_;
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
    EditorContext& session_;
    MocapLibrary& library_;
    QString status_;  // what the last action had to tell
    LifetimeGuard guard_;
};

}  // namespace quillo
