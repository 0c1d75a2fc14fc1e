/*
 * Draws the gallery sections with the matched numbers of the first theme preset replaced by 0, by
 * a negative and by a tiny one, and expects a picture each time. The theme is global, so the usual
 * one is kept and put back at the end.
 */
#include <QRegularExpression>
#include <gmock/gmock.h>

#include "app/settings/theme/theme_reader.h"
#include "app/settings/theme/theme_service.h"
#include "app/ui/gallery/sections.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/view/boxes.h"

namespace quillo {
namespace {

class EveryControl final : public Panel {
protected:
    View build() override {
        return column({each(gallerySections(), [this](const GallerySection& section) {
            return section.build(state_, appThemeTokensOf(this));
        })});
    }

private:
    GalleryState state_;
};

/// The default theme with one number in place of all.
ThemeTokens themeOfSize(const char* number) {
    // Matches a number after a colon and space that ends its value, such as the 14 in size: 14,
    // but not the 14 in 14px.
    static const QRegularExpression numbers(QStringLiteral("(?<=: )-?\\d+(\\.\\d+)?(?=\\s*([,}#]|$))"),
                                            QRegularExpression::MultilineOption);
    QString text = QString::fromUtf8(loadThemeAsset(themePresets().first()));
    text.replace(numbers, QLatin1String(number));
    QStringList problems;
    const ThemeTokens theme = readThemeTokens(*parseYamlRootMap(text.toUtf8()), problems);
    EXPECT_EQ(problems, QStringList());
    EXPECT_EQ(theme.sizes.icon, QByteArray(number).toDouble());
    return theme;
}

TEST(Controls, bearThemesWithAbsurdSizes) {
    useBuiltAssets();
    EveryControl panel;
    panel.resize(600, 2000);
    panel.show();
    const ThemeTokens usual = appThemeTokens();
    for (const char* number : {"0", "-7", "0.001"}) {
        setAppThemeTokens(themeOfSize(number));
        // Lets work posted by the theme change run before the grab.
        QCoreApplication::processEvents();
        EXPECT_FALSE(panel.grab().isNull()) << number;
    }
    setAppThemeTokens(usual);
}

}  // namespace
}  // namespace quillo
