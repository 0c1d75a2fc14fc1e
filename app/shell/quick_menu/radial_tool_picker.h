#pragma once

#include <vector>

#include "app/ui/kit/control.h"

namespace quillo {

/// An entry of the rings: which ring, seen from the middle, and which of its items, clockwise from the top.
struct PickerHit {
    int ring = 0;
    int index = 0;
    bool operator==(const PickerHit&) const = default;
};

struct PickerItem {
    QString label = {};
    bool active = false;  // in force now
    bool operator==(const PickerItem&) const = default;
};
using PickerRings = std::vector<std::vector<PickerItem>>;  // none of them empty

/// Where the rings lie around their middle.
class RingGeometry {
public:
    RingGeometry() = default;
    /// `widths`: of the labels of each ring, for every menu that is to have the same size.
    RingGeometry(double ringWidth, double labelGap, const std::vector<std::vector<std::vector<double>>>& widths);

    double inner(int ring) const { return first_ + ring * width_; }
    double outer(int ring) const { return inner(ring + 1); }
    double middle(int ring) const { return inner(ring) + width_ / 2; }

    /// None in the hole in the middle. Far outside, the direction chooses an item of the outermost ring.
    std::optional<PickerHit> hitTest(const QPointF& fromCentre, const PickerRings& rings) const;

private:
    double first_ = 0;
    double width_ = 0;
};

/// Concentric rings of labelled items around a place. Pointing chooses by direction and distance.
class RadialToolPicker final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QPointF centre = {};
        PickerRings rings = {};
        std::vector<PickerRings> sizedFor = {};  // other menus that are to have the same size
        Callback<void(std::optional<PickerHit>)> onHover = {};
        Callback<void(PickerHit)> onSelect = {};
        Callback<void()> onCancel = {};  // a click in the middle

        bool operator==(const Props&) const = default;
    };

    explicit RadialToolPicker(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::PopupMenu}; }

protected:
    void paint(QPainter& painter) override;
    void enterEvent(QEnterEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    TextStyle labelStyle(bool active) const;
    void measure();
    void placeSlots();
    void point(const QPointF& position);
    void paintLabel(QPainter& painter, const QString& label, const TextStyle& style, double angle, double radius) const;

    Props props_;
    RingGeometry geometry_;
    std::optional<QPointF> pointer_;
    std::optional<PickerHit> hit_;
    std::vector<QWidget*> slots_;  // what assistive technology sees of the items
};

}  // namespace quillo
