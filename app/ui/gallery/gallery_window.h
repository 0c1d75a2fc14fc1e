#pragma once

#include <array>

#include "app/l10n/app_locale.h"
#include "app/ui/gallery/sections.h"

namespace quillo {

/// Every control in two themes side by side, in a language to choose; or only the sections whose titles have a word.
class GalleryWindow final : public Panel {
public:
    GalleryWindow(QString leftTheme, QString rightTheme, QString word = {});

protected:
    View build() override;

private:
    void speak(const AppLocale& locale);

    std::array<QString, 2> themes_;
    QString word_;
    AppLocale locale_;
};

}  // namespace quillo
