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
    struct Colour;
    static const std::vector<Colour>& colours();

    View colourRow(const Colour& colour);
    void pickColour(const Colour& colour);
    void setColour(const QString& key, const QString& typed);
    /// Does it, and shows what went wrong.
    void run(const std::function<void()>& change);
    QString message() const;

    ThemeService& service_;
    ThemeEditor editor_;
    QString failure_;
};

}  // namespace quillo
