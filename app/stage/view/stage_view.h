#pragma once

#include <memory>
#include <optional>

#include <QElapsedTimer>
#include <QOpenGLWidget>
#include <QTimer>

#include "app/base/subscription.h"
#include "app/engine/context/pointer_press.h"
#include "app/stage/scene/stage_item.h"
#include "app/stage/view/stage_picture.h"
#include "app/stage/view/transform_box.h"

class QTouchEvent;

namespace quillo {

class BackdropVideo;
class GlowFilter;
class StageScene;
class StageService;

/// The stage with its backdrop and its rigs; without any, the document in front alone. The artist moves, scales and
/// turns the items with the mouse or with fingers.
class StageView final : public QOpenGLWidget {
    Q_OBJECT

public:
    /// One in a window of its own gives the stage its size, and sends its picture to other programs.
    enum class Place : std::uint8_t { dock, window };

    StageView(StageService& service, StageScene& scene, BackdropVideo& video, Place place, QWidget* parent = nullptr);
    ~StageView() override;

    /// Whether the frame around the selected item shows, which others may see, too.
    void setShowsSelection(bool shows);

    /// How many pixels other programs get of a stage.
    static QSize frameSize(QSizeF stage);

private:
    struct Drag {
        qint64 item;
        std::optional<StageHandle> handle;  // none moves it
        PointerPress press;
        QPointF from;                       // on the stage
        StageItemTransform start;
    };
    struct Pinch {
        qint64 item;
        PointerPress press;  // in the middle of the fingers
        QPointF from;
        double spread;
        double angle;
        StageItemTransform start;
    };

    void initializeGL() override;
    void paintGL() override;
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    // ---- What is shown ----
    void followScene();
    std::vector<const StageItem*> shownItems() const;
    std::vector<StageFigure> figures() const;
    QSizeF stageSize() const;
    QRectF stageRect() const;  // in the view
    QTransform toView() const;
    QPointF stagePoint(QPointF viewPoint) const { return toView().inverted().map(viewPoint); }
    GLuint paintPicture();
    void paintBackdrop(QPainter& painter, const QRectF& area);
    void releasePictures();

    // ---- Items ----
    StageItem* itemAt(QPointF stagePoint) const;
    std::optional<StageTransformBox> box() const;
    void drag(QPointF to);
    bool touch(const QTouchEvent& event);

    // ---- Frames for other programs ----
    bool sendsFrames() const;
    int untilFrame() const;  // or until the next step of one, in milliseconds
    void scheduleFrame();
    void proceedWithFrames();
    void copyFrame();
    void sendFrame();

    StageService& service_;
    StageScene& scene_;
    BackdropVideo& video_;
    std::shared_ptr<const void> watchesVideo_;
    const Place place_;
    bool showsSelection_;

    std::unique_ptr<StageSceneItem> alone_;  // the document in front, while the stage is empty
    std::vector<qint64> followed_;
    bool layersChanged_ = true;
    StagePicture picture_;
    std::unique_ptr<GlowFilter> glow_;
    std::optional<Drag> drag_;
    std::optional<Pinch> pinch_;
    bool isSettled_ = false;  // from now on it is the artist who resizes the window

    QTimer frameTimer_;
    QElapsedTimer sinceFrame_;
    bool isDirty_ = true;  // since the last frame
    bool isCopying_ = false;

    ListenerScope rigs_;
    ListenerScope listeners_;
};

}  // namespace quillo
