#pragma once

#include <optional>

#include "app/tracker/analysis/clip_profile_service.h"
#include "app/tracker/panels/takes/frame_preview_card.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The scrubber of the session's take between two strips: the moods above it, the movement below. While the pointer is
/// over it, the frame there is shown.
class TakeProfileStrips final : public Panel {
public:
    explicit TakeProfileStrips(EditorContext& session);

    /// Frames of interest, marked on the scrubber.
    struct Marks {
        std::vector<int> frames{};
        std::optional<int> chosen{};  // its place in the list
        QColor color{};

        friend bool operator==(const Marks&, const Marks&) = default;
    };
    void setMarks(Marks marks);
    /// Makes one mood stand out from the others; neutral: none.
    void setMood(EmotionId mood);
    /// A mark was tapped: its place in the list.
    std::function<void(int)> onMarkTap{};

protected:
    View build() override;

private:
    View scrubber();
    void showPreview(std::optional<double> share);

    MocapController& mocap_;
    ClipProfileService& profiles_;
    Marks marks_;
    EmotionId mood_ = EmotionId::neutral;
    QPointer<FramePreviewCard> preview_;
};

}  // namespace quillo
