/*
 * Shows the stage in a widget, lets items be moved, scaled and turned, and sends frames to other
 * programs. Listeners turn changes into repaints and, where the rigs may be affected, into a
 * scheduled frame. A frame takes two steps, copyFrame and a little later sendFrame;
 * proceedWithFrames runs whichever is due, from paintGL as well as from the timer, and isDirty_,
 * isCopying_ and sinceFrame_ decide what that is. Drags and pinches remember the transform they
 * began with and work out each new one from it, with toView() linking widget and stage
 * coordinates.
 */
#include "app/stage/view/stage_view.h"

#include <algorithm>
#include <cmath>

#include <QMouseEvent>
#include <QOpenGLContext>
#include <QOpenGLVersionFunctionsFactory>
#include <QPainter>
#include <QTouchEvent>

#include "app/base/guarded.h"
#include "app/canvas/document_canvas_painter.h"
#include "app/canvas/gl_paint_device.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/stage/view/backdrop_video.h"
#include "app/stage/view/glow_filter.h"
#include "app/ui/kit/scopes.h"

namespace quillo {

namespace {

constexpr double kLongestFrameSide = 1920;
constexpr int kBetweenFrames = 33;   // milliseconds, of a stage that moves
constexpr int kBetweenStills = 1000;
// Time between starting a copy and mapping it; mapping at once would make this thread wait for the
// card.
constexpr int kCopyTime = 4;  // for the graphics card
constexpr double kWheelStep = 1.08;
constexpr int kChecker = 14;
constexpr int kUntilSettled = 500;  // milliseconds in which a new window finds its size

// Needs at least one point, as it divides by their number; touch() returns before this when there
// is none.
QPointF middleOf(const QTouchEvent& event) {
    QPointF sum;
    for (const QEventPoint& point : event.points()) sum += point.position();
    return sum / double(event.pointCount());
}

/// From the first finger to the second; nothing for one.
QPointF spanOf(const QTouchEvent& event) {
    return event.pointCount() < 2 ? QPointF() : event.points()[1].position() - event.points()[0].position();
}

void paintChecker(QPainter& painter, const QRectF& area, const ThemeTokens& theme) {
    // The tile holds two squares each way, 28 by 28 pixels. At x = 14, y = 0 the sum is 1 and the
    // square dark; at 14, 14 it is 2 and the square light.
    QImage tile(2 * kChecker, 2 * kChecker, QImage::Format_RGB32);
    tile.fill(theme.canvas.checkerLight);
    for (int y = 0; y < 2 * kChecker; ++y)
        for (int x = 0; x < 2 * kChecker; ++x)
            if ((x / kChecker + y / kChecker) % 2) tile.setPixelColor(x, y, theme.canvas.checkerDark);
    // Starts the pattern at the corner of the area, wherever that lies in the widget; the origin
    // is put back for later brushes.
    painter.setBrushOrigin(area.topLeft());
    painter.fillRect(area, QBrush(tile));
    painter.setBrushOrigin(0, 0);
}

}  // namespace

StageView::StageView(StageService& service, StageScene& scene, BackdropVideo& video, Place place, QWidget* parent)
    : QOpenGLWidget(parent),
      service_(service),
      scene_(scene),
      video_(video),
      place_(place),
      showsSelection_(place == Place::dock) {
    // Must come before the widget is first shown, as its context is made with this format then.
    setFormat(canvasSurfaceFormat());
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
    setAttribute(Qt::WA_AcceptTouchEvents);
    setAccessibleName(stageMessages().stage());
    frameTimer_.setSingleShot(true);
    frameTimer_.setTimerType(Qt::PreciseTimer);
    connect(&frameTimer_, &QTimer::timeout, this, guarded("StageView: frame", [this] {
                if (!context()) return frameTimer_.start(kBetweenFrames);  // not shown yet
                // A timer fires outside paintGL, where nobody has made the context current.
                makeCurrent();
                proceedWithFrames();
                doneCurrent();
            }));

    listeners_.add(listenToAppTheme([this] { update(); }));
    listeners_.listen(scene_, [this] { followScene(); });
    listeners_.listen(service_, [this] {
        update();
        scheduleFrame();
    });
    // The film is part of the backdrop and not of picture_, so it needs a repaint but no new
    // frame.
    listeners_.listen(video_, [this] { update(); });
    listeners_.listen(picture_, [this] {
        isDirty_ = true;
        update();
        scheduleFrame();
    });
    followScene();
}

StageView::~StageView() {
    // The base class destroys the context after this destructor; without the disconnect, its
    // signal would reach a view whose members are gone.
    if (context()) context()->disconnect(this);
    releasePictures();
}

// ---- What is shown ----

/// The rigs may be others; where they stand is looked up with every picture.
void StageView::followScene() {
    // An open document stands in for the scene only as long as the scene has no items.
    EditorSession* const front = scene_.items().empty() ? scene_.currentDocument() : nullptr;
    if (!front) {
        alone_.reset();
    } else if (!alone_ || !alone_->isOpen() || &alone_->session() != front) {
        for (const StageDocument& document : scene_.documents())
            if (document.session == front) alone_ = std::make_unique<StageSceneItem>(document);
    }
    std::vector<const StageItem*> items;
    for (const auto& item : scene_.items()) items.push_back(item.get());
    if (alone_) items.push_back(alone_.get());
    std::vector<qint64> ids;
    for (const StageItem* item : items) ids.push_back(item->id());
    // The same items in the same order keep their subscriptions. Otherwise the old ones are
    // dropped before the new ones are made, so no item is followed twice.
    if (followed_ != ids) {
        followed_ = std::move(ids);
        rigs_.clear();
        for (const StageItem* item : items)
            item->follow(rigs_, [this] {
                // paintPicture uses this up and has the picture follow the layers again.
                layersChanged_ = true;
                isDirty_ = true;
                update();
                scheduleFrame();
            });
        layersChanged_ = true;
    }
    isDirty_ = true;
    update();
    scheduleFrame();
}

// From back to front, the order in which the picture lays them over each other.
std::vector<const StageItem*> StageView::shownItems() const {
    std::vector<const StageItem*> shown;
    if (alone_ && alone_->layerTree()) shown.push_back(alone_.get());
    for (const auto& item : scene_.items())
        if (item->visible && item->layerTree()) shown.push_back(item.get());
    return shown;
}

std::vector<StageFigure> StageView::figures() const {
    std::vector<StageFigure> figures;
    for (const StageItem* item : shownItems())
        figures.push_back({.id = item->id(),
                           .source = item->source(),
                           .toStage = item->transform().toStage(),
                           .lighting = lightingForItem(service_.lighting(), stageSize(), item->transform(), item->z)});
    return figures;
}

QSizeF StageView::stageSize() const {
    // A document that stands alone is its own stage, unless it has no size.
    return alone_ && !alone_->documentSize().isEmpty() ? alone_->documentSize() : scene_.size();
}

QRectF StageView::stageRect() const {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double side = place_ == Place::dock ? theme.spacing.md : 0;
    const double above = place_ == Place::dock ? 3 * theme.gizmo.squareSize : 0;  // room for the handle that turns an item
    const QRectF area = QRectF(rect()).adjusted(side, above, -side, -side);
    const QSizeF stage = stageSize();
    // The smaller factor lets the whole stage fit: 1920 by 1080 in an area of 960 by 600 gives
    // 0.5, which leaves 30 free above and below.
    const double fit = std::min(area.width() / stage.width(), area.height() / stage.height());
    // An empty stage gives a factor that is not finite, and a widget smaller than its margins one
    // that is not positive; both fall back to 1.
    const QSizeF size = stage * (std::isfinite(fit) && fit > 0 ? fit : 1);
    const QPointF corner = area.center() - QPointF(size.width(), size.height()) / 2;
    return {corner.toPoint(), size};  // on a whole pixel: backdrop and frame round alike
}

QTransform StageView::toView() const {
    const QRectF area = stageRect();
    // One factor serves both directions because stageRect keeps the stage's proportions.
    const double scale = area.width() / stageSize().width();
    return QTransform::fromScale(scale, scale) * QTransform::fromTranslate(area.x(), area.y());
}

QSize StageView::frameSize(QSizeF stage) {
    // Large stages shrink and small ones are not enlarged: 3840 by 2160 becomes 1920 by 1080,
    // while 800 by 600 stays.
    const double longest = std::max(stage.width(), stage.height());
    return (stage * std::min(1.0, kLongestFrameSide / longest)).toSize().expandedTo({1, 1});
}

/// While frames are sent, the view shows what other programs get, and everything is painted once.
GLuint StageView::paintPicture() {
    const QSize pixels = sendsFrames() ? frameSize(stageSize()) : (stageRect().size() * devicePixelRatio()).toSize();
    picture_.setFigures(figures());
    // Comes after setFigures, because followLayers goes through the figures set last.
    if (std::exchange(layersChanged_, false)) picture_.followLayers();
    return picture_.paint(stageSize(), pixels);
}

void StageView::initializeGL() {
    // Direct, because the pictures must be freed while the context still exists; a queued call
    // would come too late.
    connect(context(), &QOpenGLContext::aboutToBeDestroyed, this, [this] { releasePictures(); }, Qt::DirectConnection);
}

void StageView::releasePictures() {
    if (!context()) return;
    makeCurrent();
    picture_.release();
    glow_.reset();
    doneCurrent();
}

void StageView::paintGL() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QRectF area = stageRect();
    // Stays 0 when painting fails, and then the backdrop is shown without rigs.
    GLuint picture = 0;
    runGuarded("StageView: paint", [&] {
        if (!glow_) glow_ = std::make_unique<GlowFilter>(*QOpenGLVersionFunctionsFactory::get<Gl>(context()));
        picture = paintPicture();
    });
    // Runs before the QPainter starts, since copying a frame changes OpenGL state directly.
    proceedWithFrames();

    GlPaintDevice surface(*this);
    QPainter painter(&surface);
    painter.fillRect(rect(), theme.colors.bgViewport);
    paintBackdrop(painter, area);
    if (picture) {
        const double ratio = devicePixelRatio();
        // The glow filter uses OpenGL itself; the painter has to flush its work before that and
        // restore its state afterwards.
        painter.beginNativePainting();
        runGuarded("StageView: paint", [&] {
            // The area is in logical pixels, while the filter counts those of the framebuffer,
            // hence the ratio.
            glow_->show(picture, {area.topLeft() * ratio, area.size() * ratio}, size() * ratio, ratio, service_.lighting());
        });
        painter.endNativePainting();
    }
    if (place_ == Place::dock) {
        QColor frame = theme.colors.stageFrame;
        frame.setAlphaF(0.5f);
        painter.setPen(frame);
        // Half a pixel outside the stage, so that the line surrounds the picture instead of
        // covering its edge.
        painter.drawRect(QRectF(area.toRect()).adjusted(-0.5, -0.5, 0.5, 0.5));
    }
    if (const auto box = showsSelection_ ? this->box() : std::nullopt) box->paint(painter, theme);
}

void StageView::paintBackdrop(QPainter& painter, const QRectF& area) {
    const QColor& color = service_.settings().backgroundColor;
    if (color.alpha() == 0) paintChecker(painter, area, appThemeTokensOf(this));
    else painter.fillRect(area, color);
    const QImage& film = video_.picture();
    if (film.isNull()) return;
    // The largest centred part of the film with the stage's proportions. For a film of 1440 by
    // 1080 on a 16:9 stage it is 1440 by 810, with 135 rows cut off above and below.
    const QSizeF part = area.size().scaled(film.size(), Qt::KeepAspectRatio);  // the film covers the stage
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(area, film, {QPointF(film.width() - part.width(), film.height() - part.height()) / 2, part});
}

// ---- Its size ----

void StageView::showEvent(QShowEvent* event) {
    QOpenGLWidget::showEvent(event);
    update();  // with its parent, the last picture is shown again
    watchesVideo_ = video_.watch();
    if (place_ == Place::window) QTimer::singleShot(kUntilSettled, this, [this] { isSettled_ = true; });
}

void StageView::hideEvent(QHideEvent* event) {
    QOpenGLWidget::hideEvent(event);
    if (!isVisible()) watchesVideo_.reset();  // a window that is only made small stays visible
}

void StageView::resizeEvent(QResizeEvent* event) {
    // Sizes a window passes through while it opens are not taken over; later ones become the size
    // of the stage.
    if (isSettled_ && isVisible()) scene_.setSize(event->size());
    resizeUnpainted(*this, [&] { QOpenGLWidget::resizeEvent(event); });
}

// ---- Items ----

void StageView::setShowsSelection(bool shows) {
    if (std::exchange(showsSelection_, shows) != shows) update();
}

StageItem* StageView::itemAt(QPointF stagePoint) const {
    // Backwards through the items, so that the front one wins where several overlap.
    for (auto item = scene_.items().rbegin(); item != scene_.items().rend(); ++item)
        if ((*item)->visible && (*item)->layerTree() && (*item)->transform().contains(stagePoint)) return item->get();
    return nullptr;
}

std::optional<StageTransformBox> StageView::box() const {
    const StageItem* const item = scene_.selected();
    if (!item || !item->visible || !item->layerTree()) return std::nullopt;
    return StageTransformBox(item->transform(), toView(), devicePixelRatio(), appThemeTokensOf(this));
}

void StageView::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || drag_) return;
    const QPointF point = stagePoint(event->position());
    const auto box = this->box();
    const auto handle = box ? box->handleAt(event->position()) : std::nullopt;
    // Handles come before items: one that lies outside its item or over another still belongs to
    // the selected item.
    StageItem* const item = handle ? scene_.selected() : itemAt(point);
    if (!item) return;
    scene_.selectItem(item->id());
    drag_ = Drag{item->id(), handle, PointerPress(event->position(), toView()), point, item->transform()};
}

void StageView::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() == Qt::NoButton) drag_.reset();  // its release got lost
    if (drag_) {
        if (drag_->press.moveTo(event->position(), toView())) drag(stagePoint(drag_->press.position(toView())));
        return;
    }
    const auto box = this->box();
    const auto handle = box ? box->handleAt(event->position()) : std::nullopt;
    if (!handle) return unsetCursor();
    const bool falls = handle == StageHandle::topLeft || handle == StageHandle::bottomRight;
    setCursor(handle == StageHandle::rotate ? Qt::OpenHandCursor : falls ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor);
}

void StageView::drag(QPointF to) {
    // Always from the start of the drag, so rounding does not add up over many moves and Escape
    // can restore the start exactly.
    StageItemTransform next = drag_->start;
    if (drag_->handle) next = draggedHandle(next, *drag_->handle, drag_->from, to);
    else next.position += to - drag_->from;
    scene_.placeItem(drag_->item, next);
}

void StageView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) drag_.reset();
}

void StageView::wheelEvent(QWheelEvent* event) {
    StageItem* const item = event->modifiers() & Qt::ControlModifier ? itemAt(stagePoint(event->position())) : nullptr;
    // Ignored events go on to the parent, so the wheel still works there without Ctrl or away from
    // an item.
    if (!item) return event->ignore();
    StageItemTransform scaled = item->transform();
    const double notches = event->angleDelta().y() / double(QWheelEvent::DefaultDeltasPerStep);
    // Each notch multiplies by 1.08, so three make about 1.26. A third of a notch from a fine
    // wheel gives about 1.026, and turning back divides by the same factor.
    scaled.scaleTo(scaled.scale * std::pow(kWheelStep, notches));
    scene_.placeItem(item->id(), scaled);
}

/// Escape takes a drag back.
void StageView::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape || !drag_) return QOpenGLWidget::keyPressEvent(event);
    scene_.placeItem(drag_->item, drag_->start);
    drag_.reset();
}

bool StageView::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::ShortcutOverride:
            // Accepting the override makes Qt deliver Escape as a key press, which keyPressEvent
            // needs, instead of triggering a shortcut.
            if (drag_ && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
                event->accept();
                return true;
            }
            break;
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::TouchCancel:
            // A touch that begins beside the items is not accepted here and takes the default path
            // of the base class.
            if (touch(static_cast<const QTouchEvent&>(*event))) {
                event->accept();
                return true;
            }
            break;
        default: break;
    }
    return QOpenGLWidget::event(event);
}

/// One finger moves an item, two also scale and turn it.
bool StageView::touch(const QTouchEvent& event) {
    const bool ends = event.type() == QEvent::TouchEnd || event.type() == QEvent::TouchCancel || event.pointCount() == 0;
    if (ends) {
        pinch_.reset();
        return true;
    }
    const QPointF middle = middleOf(event), span = spanOf(event);
    const double spread = std::hypot(span.x(), span.y()), angle = std::atan2(span.y(), span.x());
    const bool hasOtherFingers = event.touchPointStates() & (QEventPoint::Pressed | QEventPoint::Released);
    // A finger that joins moves the middle at once: with one at x = 100 and another landing at 300
    // it goes from 100 to 200. Starting over from the current transform keeps the item from
    // jumping.
    if (!pinch_ || hasOtherFingers) {
        // A running gesture stays with its item, whatever lies under the fingers now; it may have
        // been removed meanwhile.
        StageItem* const item = pinch_ ? scene_.item(pinch_->item) : itemAt(stagePoint(middle));
        if (!item) return false;
        if (!pinch_) scene_.selectItem(item->id());
        const auto kind = event.pointCount() < 2 ? PointerPress::Kind::drag : PointerPress::Kind::stroke;
        pinch_ = Pinch{item->id(), PointerPress(middle, toView(), kind), stagePoint(middle), spread, angle, item->transform()};
        return true;
    }
    if (!pinch_->press.moveTo(middle, toView())) return true;
    StageItemTransform next = pinch_->start;
    next.position += stagePoint(pinch_->press.position(toView())) - pinch_->from;
    // The spread is 0 with one finger, which leaves scale and rotation alone and avoids a division
    // by zero. With two, a spread that grows from 200 to 300 makes the scale half as large again.
    if (pinch_->spread > 0 && spread > 0) {
        next.scaleTo(next.scale * spread / pinch_->spread);
        next.rot = snapRotation(next.rot + angle - pinch_->angle);
    }
    scene_.placeItem(pinch_->item, next);
    return true;
}

// ---- Frames for other programs ----

bool StageView::sendsFrames() const { return place_ == Place::window && service_.isSpoutRunning(); }

/// A stage that moves is sent as often as programs can use it, a still one now and then.
int StageView::untilFrame() const {
    const int wait = isCopying_ ? kCopyTime : isDirty_ ? kBetweenFrames : kBetweenStills;
    // Both waits count from the start of the last copy: a change 20 ms after it waits another 13.
    // Without a valid start the frame is due at once.
    return sinceFrame_.isValid() ? int(std::max<qint64>(wait - sinceFrame_.elapsed(), 0)) : 0;
}

void StageView::scheduleFrame() {
    if (!sendsFrames()) {
        frameTimer_.stop();
        // Back to the initial state, so that the first frame goes out without delay when sending
        // starts again.
        sinceFrame_.invalidate();
        isDirty_ = true;
        isCopying_ = false;
        return;
    }
    const int wait = untilFrame();
    // The timer is moved forward but not back: a change shortens the long wait of a still stage,
    // while a stream of changes cannot keep putting the frame off.
    if (!frameTimer_.isActive() || frameTimer_.remainingTime() > wait) frameTimer_.start(wait);
}

/// The context must be current. Every paint does what is due, too: where painting takes long, the timer comes late.
void StageView::proceedWithFrames() {
    if (!sendsFrames()) return;
    // Sending comes first, because it clears isCopying_ and so lets the next copy start in the
    // same call if it is due.
    if (isCopying_ && untilFrame() == 0) sendFrame();
    if (!isCopying_ && untilFrame() == 0) copyFrame();
    scheduleFrame();
}

void StageView::copyFrame() {
    sinceFrame_.start();
    // Cleared before painting, so a change reported during the paint marks the stage dirty again
    // and brings another frame soon.
    isDirty_ = false;
    isCopying_ = runGuarded("StageView: spout capture failed", [this] {
        paintPicture();
        picture_.beginCopy();
    });
    // After a failure the next attempt comes after the short wait and not after that of a still
    // stage.
    if (!isCopying_) isDirty_ = true;
}

void StageView::sendFrame() {
    // Cleared even if taking the copy fails; the stage then counts as dirty and a new copy is
    // made.
    isCopying_ = false;
    const bool isSent = runGuarded("StageView: spout capture failed", [this] {
        picture_.takeCopy([this](std::span<const uchar> rgba, QSize size) {
            service_.sendFrame(rgba, size.width(), size.height());
        });
    });
    if (!isSent) isDirty_ = true;
}

}  // namespace quillo
