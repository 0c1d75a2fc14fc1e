/*
 * Builds the page with the ways to begin: a painted sign above four buttons in two pairs. Each
 * button is made from an icon, a label and a function returning a task, which a tap spawns. The
 * page watches the tab manager and the files of the front document, since a project that already
 * has a path changes the order of the pairs and the button that stands out.
 */
#include "app/shell/screen/start_page.h"

#include <QIcon>
#include <QPainter>

#include "app/l10n/document_messages.h"
#include "app/settings/assets/asset_path.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/menus/main_menus.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kWidth = 260;

/// The studio's sign with its name below.
class StudioSign final : public KControl {
public:
    struct Props {};
    using KControl::KControl;
    void setProps(Props) {}
    ControlInfo info() const override { return {.role = QAccessible::Heading, .label = kName}; }
    // The height is 56 for the sign plus 46 for the name, 102 in all; paint() puts the name from
    // 66 to 96, so a larger sign or text needs this changed, too.
    QSize sizeHint() const override { return {qRound(kWidth), kSign + 46}; }

protected:
    void paint(QPainter& painter) override {
        // Static, so the icon is made at the first paint and shared by all later ones.
        static const QIcon sign(assetPath(QStringLiteral("quillo-studio.svg")));
        sign.paint(&painter, QRect((width() - kSign) / 2, 0, kSign, kSign));
        TextStyle style = text().bodyPrimary();
        style.size = 1.4 * theme().typography.titleSize;
        TextBlock(kName, style, 1).paint(painter, QRectF(0, kSign + 10, width(), 30), style.color, Qt::AlignCenter);
    }

private:
    static constexpr int kSign = 56;
    inline static const QString kName = QStringLiteral("Quillo Studio");
};

}  // namespace

View StartPage::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto entry = [&](Icon icon, const QString& label, std::function<Task<>()> run, bool leads = false) {
        // Hovering wins over the standing fill of the leading entry; the invalid colour means no
        // fill for the others. The theme is asked for again inside, as the cell may call this
        // after build() has returned and its local reference is gone.
        const auto fill = [this, leads](bool hovered) {
            const ThemeTokens& theme = appThemeTokensOf(this);
            return hovered ? theme.colors.bgHover : leads ? theme.colors.bgElevated : QColor();
        };
        const auto content = [this, icon, label](bool) {
            const ThemeTokens& theme = appThemeTokensOf(this);
            return row({.gap = theme.spacing.md, .padding = {theme.spacing.md, 0}, .align = Align::Center},
                       {view<KSizedIcon>({.icon = icon, .color = theme.colors.textSecondary}),
                        view<KText>({.text = label, .style = &TextStyleSet::bodyPrimary}).expand()});
        };
        return view<KHoverCell>({.label = label, .fillFor = fill, .contentFor = content, .onTap = [run] {
                                     spawn(run(), "StartPage");
                                 },
                                 .radius = theme.sizes.controlRadius})
            .height(theme.sizes.rowSpacious);
    };
    const auto& say = documentMessages();
    watch(documents_);
    // A project with a path but still no document content has been created already, so importing
    // artwork is the next step, and that entry leads in place of the one for a new project.
    const bool isBegun = !watch(documents_.front()->files()).path().isEmpty();  // and lacks only its artwork
    View first = column({.gap = theme.spacing.xs},
                        {entry("plus", say.newProjectTitleDots(), [this] { return documents_.newProject(); }, !isBegun),
                         entry("folder-open", say.openProject(), [this] { return documents_.openProjects(); })});
    View second = column({.gap = theme.spacing.xs},
                         {entry("layers", say.importPsd(), [this] { return documents_.importArtwork(); }, isBegun),
                          entry("images", say.loadPngFolder(), [this] { return importPngFolder(documents_); })});
    // Moves the import pair to the top, so the leading entry is the first button in both cases.
    if (isBegun) std::swap(first, second);
    return row({.pack = Align::Center, .align = Align::Center, .fill = theme.colors.bgCanvas},
               {column({.gap = theme.spacing.xs},
                       {view<StudioSign>(), space(theme.spacing.lg), std::move(first), std::move(second)})
                    .width(kWidth)});
}

}  // namespace quillo
