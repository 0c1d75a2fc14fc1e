#pragma once

#include "app/settings/theme/theme_tokens.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// Plays the session's take: for the foot of a pane that shows the face. Takes no room without a take.
class MocapTransportBar final : public Panel {
public:
    explicit MocapTransportBar(EditorContext& session);

protected:
    View build() override;

private:
    MocapController& mocap_;
};

/// The same beside the drawing: says how that follows the take, too, while it doesn't.
class RigTransportBar final : public Panel {
public:
    explicit RigTransportBar(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    EditorContext& session_;
};

/// What the play button says of the take: that it plays or pauses, or that the take has to be chosen first.
QString playText(const MocapController& mocap);
/// "642 / 1536  10.68s", of the frame that is shown; "—" without a take.
QString takePositionText(const MocapController& mocap);
/// The width that this text keeps throughout the take.
double takePositionWidth(const MocapController& mocap, const ThemeTokens& theme);

}  // namespace quillo
