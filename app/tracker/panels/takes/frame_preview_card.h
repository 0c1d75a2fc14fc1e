#pragma once

#include <QWidget>

#include "app/tracker/panels/points/face_cloud.h"
#include "app/ui/kit/scopes.h"

namespace quillo {

/// Shows a frame of the take above the place that the pointer is at. Lies in the window of its owner; the pointer passes
/// through it.
class FramePreviewCard final : public QWidget {
public:
    explicit FramePreviewCard(QWidget& owner);

    /// `above` in the owner's coordinates.
    void showFrame(FramePointsPainting face, QString text, QPointF above);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QWidget& owner_;
    FramePointsPainting face_;
    QString text_;
    KOverlayOwnerScope scope_;
};

}  // namespace quillo
