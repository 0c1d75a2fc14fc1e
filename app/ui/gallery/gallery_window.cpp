/*
 * Puts the same gallery sections side by side in two themes, with language buttons above. The
 * window sets the language and the theme of the application; each half then lays its own token
 * scope over that theme and keeps its own state, so a tap or a theme choice on one side leaves the
 * other alone. Properties flow from the window to the halves through setProps, while later theme
 * changes come from a half's own buttons.
 */
#include "app/ui/gallery/gallery_window.h"

#include <QPainter>

#include "app/l10n/app_localizations.h"
#include "app/l10n/service/locale_fonts.h"
#include "app/settings/theme/theme_reader.h"
#include "app/settings/theme/theme_service.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/card.h"
#include "app/ui/kit/panel_header.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// Problems found while reading are dropped. The preset must name an asset that parses to a map,
// since the result is dereferenced.
std::shared_ptr<const ThemeTokens> readTheme(const QString& preset) {
    QStringList problems;
    return std::make_shared<const ThemeTokens>(readThemeTokens(*parseYamlRootMap(loadThemeAsset(preset)), problems));
}

/// One half of the gallery, in a theme of its own.
class Half final : public Panel {
public:
    struct Props {
        QString theme = {};
        QString word = {};
    };

    explicit Half(QWidget* parent) : Panel(parent), scope_(this) {}

    void setProps(Props next) {
        word_ = next.word;
        // The theme property counts only the first time. Later builds of the window pass the
        // starting theme again, which would undo a choice made with the buttons.
        if (name_.isEmpty()) choose(next.theme);
    }

protected:
    View build() override {
        watch(state_);
        watch(state_.search);
        const ThemeTokens& theme = appThemeTokensOf(this);
        Views themes = each(themePresets(), [&](const QString& preset) {
            return view<KButton>({.label = preset,
                                  .variant = preset == name_ ? KButtonVariant::primary : KButtonVariant::subtle,
                                  .onTap = [this, preset] { choose(preset); }});
        });
        Views sections = each(gallerySections(), [&](const GallerySection& section) {
            // An empty word is contained in any title, so all sections stay; otherwise "but" would
            // keep a title such as Buttons.
            if (!QString(section.title).contains(word_, Qt::CaseInsensitive)) return View();
            return column({
                view<KPanelHeader>({.title = section.title, .fill = theme.panel.headingColorLeft, .hairline = true}),
                column({.gap = theme.spacing.xs, .padding = {theme.panel.paddingH, theme.spacing.sm}},
                       {section.build(state_, theme)}),
            });
        });
        return column({
            row({.gap = theme.spacing.xs, .padding = {theme.spacing.md, theme.spacing.sm}}, {std::move(themes)}),
            scrolling(column({std::move(sections)})).expand(),
        });
    }

    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), appThemeTokensOf(this).colors.bgPanel); }

private:
    void choose(const QString& preset) {
        name_ = preset;
        // The scope gets the new tokens before the rebuild is asked for, so the build reads the
        // new theme.
        scope_.set(readTheme(preset));
        requestRebuild();
    }

    ThemeTokenScope scope_;
    QString name_;
    QString word_;
    GalleryState state_;
};

}  // namespace

GalleryWindow::GalleryWindow(QString leftTheme, QString rightTheme, QString word)
    : themes_{std::move(leftTheme), std::move(rightTheme)}, word_(std::move(word)) {
    // The window itself has no scope, so its language bar follows the application theme, taken
    // from the left half's starting theme.
    setAppThemeTokens(*readTheme(themes_[0]));
    speak(localeFromTag(QStringLiteral("en")));
}

View GalleryWindow::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    Views languages = each(supportedLocales(), [this](const AppLocale& locale) {
        return view<KButton>({.label = locale.fullName(),
                              .variant = locale == locale_ ? KButtonVariant::primary : KButtonVariant::subtle,
                              .onTap = [this, locale] { speak(locale); }});
    });
    return column({
        row({.gap = theme.spacing.xs, .padding = {theme.spacing.md, theme.spacing.xs}, .fill = theme.colors.bgBar},
            {std::move(languages)}),
        row({each(themes_, [this](const QString& theme) { return view<Half>({.theme = theme, .word = word_}).expand(); })}).expand(),
    });
}

void GalleryWindow::speak(const AppLocale& locale) {
    locale_ = locale;
    setCurrentMessages(lookupAppLocalizations(locale));
    applyLanguage(fontsFor(locale));
}

}  // namespace quillo
