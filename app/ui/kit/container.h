#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/view/flex_layout.h"

namespace quillo {

/// The base of painted controls that hold others. Its setProps gives the children to the layout; they
/// can be given once only, so what surrounds them is worked out there too.
class KContainer : public KControl {
    Q_OBJECT

public:
    explicit KContainer(QWidget* parent = nullptr) : KControl(parent), layout_(new FlexLayout(this)) {}

    QSize sizeHint() const override { return QWidget::sizeHint(); }

protected:
    void arrange(const Arrangement& arrangement, Views children) {
        layout_->setArrangement(arrangement);
        layout_->setChildren(std::move(children));
    }
    QWidget* child(std::size_t index) const { return layout_->children().items().at(index).widget; }

private:
    FlexLayout* layout_;
};

}  // namespace quillo
