#pragma once

#include <QStringList>

namespace quillo {

struct AppLocale;

/// What the script of a language asks of the texts written in it.
struct LocaleFonts {
    double scale = 1;               // of every text size
    bool spacedLabels = true;       // small labels get room between their letters
    bool verticalStacking = false;  // a title can stand one character below the other
    QStringList families = {};      // for characters that the theme's font lacks, best first
    double lineHeight = 1;          // of the theme's font: marks above and below letters need more

    bool operator==(const LocaleFonts&) const = default;
};

LocaleFonts fontsFor(const AppLocale& locale);

}  // namespace quillo
