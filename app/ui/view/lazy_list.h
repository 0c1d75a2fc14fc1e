#pragma once

#include <functional>
#include <optional>

#include "app/ui/view/child_views.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

/// A scrolling list that describes and makes only the rows in sight, however many there are.
///   view<LazyList>({.count = int(layers.size()), .rowHeight = theme.sizes.row,
///                   .row = [this](int index) { return layerRow(index); }}).expand()
/// `row` is also called while the user scrolls: let it capture what outlives the rebuild. Rows with
/// keys keep their controls when the list is sorted or filtered.
class LazyList final : public ScrollBase {
public:
    struct Props {
        int count = 0;
        double rowHeight = 28;
        std::function<View(int index)> row = {};
        std::function<double(int index)> heightOf = {};  // where rows differ in height
        std::optional<int> reveal = {};                  // scrolls to this row when it becomes another one
    };

    explicit LazyList(QWidget* parent = nullptr);
    void setProps(Props next);

    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent*) override { arrange(); }
    void scrollContentsBy(int, int) override { showRows(); }
    bool viewportEvent(QEvent* event) override;

private:
    int top(int index) const;  // of a row, below the list's upper end
    int rowAt(int y) const;
    void arrange();
    void showRows();

    Props props_;
    std::vector<int> tops_;  // only where rows differ in height
    ChildViews rows_;
    bool showing_ = false;
};

}  // namespace quillo
