#pragma once

#include "app/ui/kit/container.h"
#include "app/ui/kit/number_format.h"
#include "app/ui/view/live.h"

namespace quillo {

/// The usual row for a number: its label, a slider, and the value, which can also be typed and dragged.
class KNumberSlider final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        Live<double> value = {};
        double min = 0;
        double max = 1;
        double step = 0;  // values are its multiples; 0: as many decimals as are shown
        NumberFormat format = {};
        bool logarithmic = false;  // small values have more room on the track
        QString tooltip = {};
        QColor labelColor = {};  // in place of the usual
        double labelWidth = -1;  // both: see alignedSliders()
        double valueWidth = -1;
        bool isHidden = false;  // among alignedSliders(): its row stays empty, so that the others keep their places
        Callback<void()> onChangeStart = {};
        Callback<void(double)> onChanged = {};
        Callback<void()> onChangeEnd = {};
    };

    explicit KNumberSlider(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}
};

/// Where a value stands on a track that gives small values more room, from 0 to 1.
double logarithmicPosition(double value, double lowest, double highest);
double logarithmicValue(double position, double lowest, double highest);

/// The rows of one section, whose labels, tracks and values stand under each other:
///   column({alignedSliders(this, {{.label = say.padding(), …}, {.label = say.spacing(), …}})})
/// `labelWidth` is the least one, where other rows stand above them.
Views alignedSliders(const QWidget* context, std::vector<KNumberSlider::Props> rows, double labelWidth = 0);

/// The width of a column for these labels, with room beside them.
double labelColumnWidth(const QWidget* context, const QStringList& labels);

}  // namespace quillo
