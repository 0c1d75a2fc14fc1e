#pragma once

#include <optional>

#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// The clip that the artist works on: `session.part<SelectedClip>()`. It may be gone by now.
struct SelectedClip final : EditorPart {
    explicit SelectedClip(EditorContext&) {}
    void reset() override { id.set(std::nullopt); }

    ValueNotifier<std::optional<QString>> id;
};

}  // namespace quillo
