#pragma once

#include <set>

#include "app/ui/kit/value_control.h"
#include "app/ui/view/live.h"

namespace quillo {

/// A track with a thumb, on a row of its own. Along a timeline it also carries marks ("ticks") that can
/// be tapped and dragged, spans between them that can be chosen, and a handle at its end that stretches
/// them. For a number with its label and a value to type into, take KNumberSlider.
class KSlider final : public KValueControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        double labelWidth = -1;  // so that the tracks of several rows begin on one line
        Live<QString> valueText = {};  // left out where room is short
        double valueTextWidth = -1;
        QString tooltip = {};
        QString name = {};  // for assistive technology, in place of the label

        Live<double> value = {};
        double min = 0;
        double max = 1;
        double step = 0;  // values are its multiples; 0: any value
        Callback<void()> onChangeStart = {};
        Callback<void(double)> onChanged = {};
        Callback<void()> onChangeEnd = {};

        std::vector<double> ticks = {};            // shares of the track, ascending
        QColor tickColor = {};                     // in place of the usual
        std::optional<int> chosenTick = {};        // stands out from the others
        std::function<bool(int)> tickFilter = {};  // which of them can be dragged; all, without it
        std::set<int> selectedSpans = {};          // span i lies between ticks i and i + 1
        bool thumbOnly = false;                    // a press on the bare track does nothing
        double trackInset = -1;                    // from the row's edges, in place of the usual room
        bool isTabStop = true;                     // no, where a number stands beside it

        Callback<void(std::optional<double>)> onHover = {};  // over this share of the track; none: the pointer left

        // A tick's drag ends with one of the last two; Escape takes it back.
        Callback<void(int)> onTickTap = {};
        Callback<void(int)> onTickDragStart = {};
        Callback<void(int, double)> onTickDrag = {};  // to this share of the track
        Callback<void()> onTickDragEnd = {};
        Callback<void()> onTickDragCancel = {};

        Callback<void(int, bool)> onSpanTap = {};  // and whether Shift was held
        Callback<void(double)> onEndTap = {};      // 0 or 1

        // The handle at the track's right end; the factor is 1 at first.
        Callback<void()> onStretchStart = {};
        Callback<void(double)> onStretch = {};
        Callback<void()> onStretchEnd = {};
        Callback<void()> onStretchCancel = {};
    };

    explicit KSlider(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void paintFocused(QPainter& painter) override;
    void hoverChanged() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool event(QEvent* event) override;

    double shownValue() const override { return value_.get(); }
    double minimum() const override { return props_.min; }
    double maximum() const override { return props_.max; }
    double stepFor(Qt::KeyboardModifiers modifiers) const override;
    double chosen(double value) const override;

private:
    struct Track {
        double left = 0;
        double width = 0;
        double at(double share) const { return left + share * width; }
        double share(double x) const;
    };
    enum class Grip { None, Track, Thumb, Tick, Stretch };

    double edge() const;
    double inset() const;  // of the track, so that the thumb has room
    double roomBefore() const;
    double roomForValue() const;
    Track track() const;
    double thumbShare() const;
    double thumbSide() const { return theme().sizes.iconSmall; }
    std::optional<int> tickAt(double x, double radius, bool grabbableOnly) const;
    bool isAtHandle(double x) const;
    Grip gripAt(double x);
    void startDrag();
    void drag(double x);
    void endDrag(bool keep);
    void tap(double x, bool shift);

    Props props_;
    LiveValue<double> value_{[this] { refreshValue(); }};
    LiveValue<QString> valueText_{[this] { update(); }};

    Grip grip_ = Grip::None;
    bool dragging_ = false;
    int tick_ = -1;
    double pressX_ = 0;
    double offset_ = 0;  // from the pointer to what it holds
    double stretch_ = 1;
    bool handleHovered_ = false;
};

}  // namespace quillo
