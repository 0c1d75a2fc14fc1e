#pragma once

#include <functional>

#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class PhoneLinkService;

/// Which phone is linked, and when it isn't all well, what is wrong; empty while none is.
QString phoneLinkText(const PhoneLinkService& link);

/// Tells in the title bar which phone is linked, and lets the artist link one or let go of it.
class PhoneLinkChip final : public Panel {
public:
    /// `session` gives the one in front; null when there is none.
    PhoneLinkChip(PhoneLinkService& link, std::function<EditorContext*()> session);

protected:
    View build() override;

private:
    PhoneLinkService& link_;
    const std::function<EditorContext*()> session_;
};

}  // namespace quillo
