#pragma once

#include <functional>
#include <optional>

#include "app/ui/view/child_views.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

/// A scrolling list that describes and makes only the rows in sight, however many there are.
///   view<LazyList>({.count = int(layers.size()), .rowHeight = theme.sizes.row,
///                   .row = [this](int index) { return layerRow(index); }}).expand()
/// In a page that scrolls as a whole it says `.whole = true` and is as high as all its rows.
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
        bool whole = false;
    };

    explicit LazyList(QWidget* parent = nullptr);
    void setProps(Props next);

    /// Moves the focus from the row in which a control lies to the one above (-1) or below (1) that can take it, and
    /// scrolls there. False at the ends.
    bool focusRowBeside(const QWidget* control, int step);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {0, props_.whole ? top(props_.count) : 0}; }

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int, int) override { showRows(); }
    bool viewportEvent(QEvent* event) override;

private:
    int top(int index) const;  // of a row, below the list's upper end
    int rowAt(int y) const;
    void revealRow();
    void revealRow(int index);
    void arrange();
    void showRows();
    QRect seenPart() const;  // of the viewport

    Props props_;
    std::vector<int> tops_;  // only where rows differ in height
    ChildViews rows_;
    FocusGroup focusGroup_;
    bool showing_ = false;
    bool isSeen_ = false;  // has been painted
};

}  // namespace quillo
