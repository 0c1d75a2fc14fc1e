/*
 * Freezes a control in a chosen pointer state for display, and sets captioned samples in a line.
 */
#include "app/ui/gallery/samples.h"

#include "app/ui/kit/text.h"

namespace quillo {

namespace {

class Held final : public QWidget {
public:
    struct Props {
        View child;
        KControl::PointerState state;
    };

    explicit Held(QWidget* parent) : QWidget(parent), layout_(new FlexLayout(this, {.direction = Direction::Stack})) {}

    // The children have to be set first, because the control is read back from the layout. It must
    // be a KControl, as hold is called on it. Copying its size policy makes the wrapper stretch as
    // the control would.
    void setProps(Props next) {
        Views children;
        children.add(std::move(next.child));
        layout_->setChildren(std::move(children));
        auto* control = qobject_cast<KControl*>(layout_->children().items().front().widget);
        control->hold(next.state);
        setSizePolicy(control->sizePolicy());
    }

private:
    FlexLayout* layout_;
};

}  // namespace

View held(View control, KControl::PointerState state) { return view<Held>({std::move(control), state}); }

View sample(const ThemeTokens& theme, QString caption, Views controls) {
    return row({.gap = theme.spacing.sm},
               {view<KText>({.text = std::move(caption), .style = &TextStyleSet::smallMuted}).width(86),
                std::move(controls)})
        .minHeight(theme.sizes.row);
}

}  // namespace quillo
