#pragma once

#include <QLabel>

#include "app/ui/kit/text.h"

namespace quillo {

/// A text that people take along: a code, an address. It can be selected with the mouse and the keyboard, and copied.
class KSelectableText final : public QLabel {
public:
    struct Props {
        QString text = {};
        NamedStyle style = &TextStyleSet::bodyPrimary;
        bool monospace = false;
        double scale = 1;          // of the style's size
        double letterSpacing = 0;  // logical pixels

        bool operator==(const Props&) const = default;
    };

    explicit KSelectableText(QWidget* parent = nullptr);
    void setProps(Props next);

protected:
    void changeEvent(QEvent* event) override;

private:
    void applyStyle();

    Props props_;
};

}  // namespace quillo
