#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;
class LookedAt;

/// Places for these vectors in a plane, so that like ones lie near each other: their two main components.
std::vector<QPointF> embedExpressionMap(std::span<const std::vector<double>> vectors);

/// How much each point counts at a place: more the nearer it is. The weights sum to 1.
std::vector<double> weightsNear(std::span<const QPointF> points, QPointF place);

/// The trained expressions as a map, in which the artist blends between them: `session.part<ExpressionMap>()`. It
/// follows the training.
class ExpressionMap final : public ChangeNotifier, public EditorPart {
public:
    explicit ExpressionMap(EditorContext& session);

    struct Place {
        QString expressionId{};
        QPointF at{};
        double weight = 0;  // in the blend under the cursor
    };
    const std::vector<Place>& places() const { return places_; }

    QPointF cursor() const { return cursor_; }
    /// Shows the blend at this place on the live rig.
    void moveCursor(QPointF place);
    /// The rig is as it was authored again, or has the tracked face that it had.
    void endBlend();
    void refresh();

    void reset() override;

private:
    EditorContext& session_;
    std::vector<Place> places_;
    std::vector<std::vector<double>> vectors_;  // for each place: the features of its face, then the cloud
    QPointF cursor_;
    int revision_ = -1;  // of the training that it shows
    LookedAt& lookedAt_;
    ListenerScope listeners_;
};

}  // namespace quillo
