#pragma once

#include <memory>

#include <QPainter>

#include "app/tracker/analysis/clip_profile.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// Room at both ends of everything that runs along a take.
inline constexpr double kTakeInset = 10;

/// The colour that stands for a mood, and for nothing else.
QColor moodColor(EmotionId mood);

// Paintings of a take's profile: see app/ui/kit/painting.h. Without one they show only their label.

/// The moods of a take rise from its scrubber, the higher the stronger.
struct ProfileMoodPainting {
    std::shared_ptr<const ClipProfile> profile{};
    QString label{};
    EmotionId chosen = EmotionId::neutral;  // the others are fainter, unless it is neutral

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    friend bool operator==(const ProfileMoodPainting&, const ProfileMoodPainting&) = default;
};

/// Its movement hangs below.
struct ProfileMotionPainting {
    std::shared_ptr<const ClipProfile> profile{};
    QString label{};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    friend bool operator==(const ProfileMotionPainting&, const ProfileMotionPainting&) = default;
};

}  // namespace quillo
