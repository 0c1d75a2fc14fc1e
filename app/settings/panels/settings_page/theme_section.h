#pragma once

#include "app/settings/theme/theme_editor.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// The themes that come with the studio, and every colour of the one in force.
class ThemeSection final : public Panel {
public:
    explicit ThemeSection(ThemeService& service) : service_(service), editor_(service) {}

protected:
    View build() override;

private:
    struct Color;
    static const std::vector<Color>& colors();

    View colorRow(const Color& color);
    void pickColor(const Color& color);
    void setColor(const QString& key, const QString& typed);
    /// Does it, and shows what went wrong.
    void run(const std::function<void()>& change);
    QString message() const;

    ThemeService& service_;
    ThemeEditor editor_;
    QString failure_;
};

}  // namespace quillo
