#pragma once

#include <optional>
#include <set>

#include "app/animation/model/clips/timing_curve.h"
#include "app/base/rig_enums.h"
#include "app/ui/kit/plot.h"
#include "app/ui/view/panel.h"

namespace quillo {

class KernelTrainer;
class MocapController;
class TransitionEditor;
struct EditorContext;

/// The curves of a transition over its time: a play bar with their stops, a strip with both lanes and the switches, and
/// the graph; beside them the channels and ready-made shapes.
class TimingProfile final : public Panel {
public:
    explicit TimingProfile(EditorContext& session);

protected:
    View build() override;
    /// Ends the preview: the artist sees the rig as it is worked on.
    void hideEvent(QHideEvent* event) override;

private:
    /// What a drag on the graph or the strip holds.
    struct Grip {
        std::optional<int> stop{};                   // of the channel's curve
        std::optional<TransitionChannel> threshold{};
    };
    struct Marker {
        double time = 0;          // of the play bar
        std::optional<int> stop{};  // none for its ends
    };

    View playBar();
    View strip();
    View graph();
    View controls();
    View shapes();
    View channelRow(TransitionChannel channel, QString label);
    View shapeRow(QString label, std::vector<QPointF> shape);

    std::vector<Marker> markers() const;
    double playhead() const;

    Grip gripOnGraph(const PlotPoint& point);
    Grip gripOnStrip(const PlotPoint& point);
    void beginDrag(Grip grip);
    void drag(const PlotPoint& point, bool isOnGraph);
    void endDrag();
    void cancelDrag();
    void moveStop(int stop, double x, std::optional<double> y);
    void removeStop(const PlotPoint& point, bool isOnGraph);
    void addStop(const PlotPoint& point);
    void applyShape(const std::vector<QPointF>& shape);
    void chooseChannel(TransitionChannel channel);

    EditorContext& session_;
    TransitionEditor& editor_;
    KernelTrainer& trainer_;
    MocapController& mocap_;
    std::set<int> spans_;  // chosen on the play bar; i lies between markers i and i + 1
    Grip grip_;
    ListenerScope listeners_;
};

}  // namespace quillo
