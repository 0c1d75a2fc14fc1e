#pragma once

#include <functional>

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;

/// "20 smooth", "balanced", "45 exact": how a training weighs each keyframe's own face.
QString selfWeightDescription(double weight);

/// Tells in the title bar how and when the rig in front was trained.
class FitStatus final : public Panel {
public:
    /// `documents` tells when another one comes to the front; `front` may give null.
    FitStatus(const ChangeNotifier& documents, std::function<EditorContext*()> front)
        : documents_(documents), front_(std::move(front)) {}

protected:
    View build() override;

private:
    const ChangeNotifier& documents_;
    const std::function<EditorContext*()> front_;
};

}  // namespace quillo
