#pragma once

#include <vector>

#include "app/ui/kit/container.h"
#include "app/ui/view/live.h"

namespace quillo {

/// A name with its share of something, 0 to 1, if it has one.
struct WeightEntry {
    QString name;
    std::optional<double> weight = {};

    bool operator==(const WeightEntry&) const = default;
};

/// A view over which names stand at the right, with their shares, while there are any. The pointer goes
/// through them.
class WeightOverlayList final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        View child = {};
        Live<std::vector<WeightEntry>> entries = {};
    };

    explicit WeightOverlayList(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;

protected:
    void paint(QPainter&) override {}
};

}  // namespace quillo
