#pragma once

#include <optional>

#include <QLayout>
#include <QMargins>

#include "app/ui/view/child_views.h"

namespace quillo {

/// Room around a content:  {8}  {horizontal, vertical}  {left, top, right, bottom}
class Padding {
public:
    Padding(double all = 0) : Padding(all, all) {}
    Padding(double horizontal, double vertical) : Padding(horizontal, vertical, horizontal, vertical) {}
    Padding(double left, double top, double right, double bottom)
        : margins_(qRound(left), qRound(top), qRound(right), qRound(bottom)) {}

    QMargins margins() const { return margins_; }
    bool operator==(const Padding&) const = default;

private:
    QMargins margins_;
};

enum class Direction : std::uint8_t { Row, Column, Stack };

/// How the children share the room of their parent.
struct Arrangement {
    Direction direction = Direction::Column;
    double gap = 0;  // between two children
    Padding padding = {};
    Align pack = Align::Start;  // where the children lie together when room is left
    Align align = Align::Auto;  // of those children that don't say it themselves

    bool operator==(const Arrangement&) const = default;
};

/// Lays the children out that are described to it, in a row, a column or one above the other.
///
/// Each child gets the size that it wishes. Room that is left goes to those that expand, by shares;
/// where room lacks, children shrink toward their smallest size, those with most to give the most.
class FlexLayout final : public QLayout {
public:
    explicit FlexLayout(QWidget* parent, Arrangement arrangement = {});

    void setArrangement(const Arrangement& arrangement);
    void setChildren(Views children);
    const ChildViews& children() const { return children_; }

    QSize sizeHint() const override;
    QSize minimumSize() const override;
    bool hasHeightForWidth() const override;
    int heightForWidth(int width) const override { return heightsFor(width).hint; }
    /// All lines of a text, but nothing of what scrolls.
    int minimumHeightForWidth(int width) const override { return heightsFor(width).minimum; }
    void setGeometry(const QRect& rect) override;
    void invalidate() override;

    // The children are none of QLayout's items.
    void addItem(QLayoutItem*) override {}
    QLayoutItem* itemAt(int) const override { return nullptr; }
    QLayoutItem* takeAt(int) override { return nullptr; }
    int count() const override { return 0; }

private:
    struct Measures {
        QSize hint;
        QSize minimum;
        bool heightForWidth = false;
    };
    struct Heights {
        int width = -1;  // for which they were worked out
        int hint = 0;
        int minimum = 0;
    };
    const Measures& measures() const;
    const Heights& heightsFor(int width) const;
    QSize paddingSize() const;

    Arrangement arrangement_;
    ChildViews children_;
    mutable std::optional<Measures> measures_;
    mutable Heights heights_;
};

}  // namespace quillo
