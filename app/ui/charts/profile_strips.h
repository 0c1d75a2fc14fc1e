#pragma once

#include <memory>
#include <vector>

#include <QColor>
#include <QPainter>

#include "app/base/rig_enums.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// What a take tells, frame by frame.
struct TakeProfile {
    std::vector<float> energy;        // how much moves, 0 to 1
    std::vector<EmotionId> emotions;  // the strongest one
    std::vector<float> intensities;   // of it, 0 to 1
};

/// The colour that stands for a feeling, here and nowhere else.
QColor colorOf(EmotionId emotion);

/// Room at both ends of the strips, for the thumb of the slider between them.
inline constexpr double kProfileInset = 10;

/// Feelings, rising from the foot.
struct EmotionStripPainter {
    std::shared_ptr<const TakeProfile> profile = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const EmotionStripPainter&) const = default;
};

/// Movement, hanging from the top.
struct EnergyStripPainter {
    std::shared_ptr<const TakeProfile> profile = {};

    void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
    bool operator==(const EnergyStripPainter&) const = default;
};

}  // namespace quillo
