/*
 * Paints the points of a tracked face in three ways: flat and fitted to the area, as a mask of
 * thick wires, and as a cloud that can be turned, with the gaze. The first and last work out
 * places and depths and leave the drawing to paintFaceCloud. That sorts them into depth buckets,
 * so that a bucket shares one pen or one set of ready-made images, and paints from far to near. A
 * greater z is nearer, and y grows upwards in the frame but downwards on the screen.
 */
#include "app/tracker/panels/points/face_cloud.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>

namespace quillo {

namespace {

constexpr int kBuckets = 12;  // of depth, each with a colour
constexpr QRgb kFar = qRgb(92, 79, 65);
constexpr QRgb kNear = qRgb(255, 242, 222);
constexpr QRgb kGaze = qRgb(64, 196, 255);

// A share of 0 gives a and 1 gives b. Halfway from kFar to kNear, red is 92 + 0.5 * 163 = 173.5,
// rounded to 174. The result is opaque, as qRgb sets no transparency.
QRgb mix(QRgb a, QRgb b, double share) {
    const auto channel = [&](int from, int to) { return int(std::lround(from + share * (to - from))); };
    return qRgb(channel(qRed(a), qRed(b)), channel(qGreen(a), qGreen(b)), channel(qBlue(a), qBlue(b)));
}

// Needs at least one depth, since the least and greatest are read straight away. The smallest span
// of 0.001 avoids dividing by zero for a flat face, whose points then share bucket 0.
struct DepthBuckets {
    explicit DepthBuckets(std::span<const double> depths) {
        const auto [least, greatest] = std::minmax_element(depths.begin(), depths.end());
        farthest = *least;
        span = std::max(*greatest - *least, 0.001);
    }
    std::size_t of(double depth) const {
        // With depths from 0 to 2, a depth of 1 gives 0.5 * 11 = 5.5, which is rounded to bucket
        // 6.
        return std::size_t(std::lround(std::clamp((depth - farthest) / span, 0.0, 1.0) * (kBuckets - 1)));
    }
    static QRgb color(std::size_t bucket) { return mix(kFar, kNear, double(bucket) / (kBuckets - 1)); }

    double farthest;
    double span;
};

QImage transparentImage(int side) {
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    // A new QImage has undefined pixels, so it must be cleared before something is painted over
    // it.
    image.fill(Qt::transparent);
    return image;
}

/// What a point of one color looks like, in the screen's own pixels: 1,220 of them a frame must cost little.
class PointImages {
public:
    // The side is odd, so that there is a middle pixel. A point size of 3 has a glow radius of
    // 7.2, rounded up to 8, and so a side of 17.
    PointImages(QColor color, double pointSize) : glow_(transparentImage(2 * int(std::ceil(glowRadius(pointSize))) + 1)) {
        // The extra 3 pixels leave room for the shift within a pixel and for smooth edges. At size
        // 3 the side is 6 and the centre lies between 3.125 and 3.875, so a radius of 1.5 stays
        // inside.
        const int dotSide = int(std::ceil(pointSize)) + 3;
        for (int i = 0; i < kSteps * kSteps; ++i) {
            QImage dot = transparentImage(dotSide);
            QPainter painter(&dot);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(Qt::NoPen);
            painter.setBrush(color);
            // The remainder counts across and the whole division down: image 6 has its centre at
            // 2.5 / 4 across and 1.5 / 4 down.
            const QPointF within((i % kSteps + 0.5) / kSteps, (i / kSteps + 0.5) / kSteps);
            painter.drawEllipse(within + QPointF(1, 1) * (dotSide / 2), pointSize / 2, pointSize / 2);
            // The painter must let go of the image before it is moved away.
            painter.end();
            dots_.push_back(std::move(dot));
        }
        const double radius = glowRadius(pointSize);
        QRadialGradient fade(QPointF(glow_.width(), glow_.height()) / 2, radius);
        // The colour's opacity is overwritten here, so the dots, which need it unchanged, have to
        // be made earlier.
        for (const auto& [at, opacity] : {std::pair(0.0, 0.16), {0.5, 0.07}, {1.0, 0.0}}) {
            color.setAlphaF(float(opacity));
            fade.setColorAt(at, color);
        }
        QPainter(&glow_).fillRect(glow_.rect(), fade);
    }

    void paintGlow(QPainter& painter, QPointF at) const { paintAround(painter, glow_, floorOf(at)); }
    void paintDot(QPainter& painter, QPointF at) const {
        // Picks the image whose centre is closest to the fraction of the pixel. At (10.6, 7.3) the
        // pixel is (10, 7) and within is (2.4, 1.2), so the index is 1 * 4 + 2 = 6. Rounding down
        // keeps the fraction positive left of zero as well, where cutting off would give a
        // negative index.
        const QPoint pixel = floorOf(at);
        const QPointF within = (at - pixel) * kSteps;
        paintAround(painter, dots_[std::size_t(int(within.y()) * kSteps + int(within.x()))], pixel);
    }

private:
    static constexpr int kSteps = 4;  // places that a dot has within a pixel, across and down

    static double glowRadius(double pointSize) { return 1.4 * pointSize + 3; }  // of a disc 2.8 points wide, blurred
    static QPoint floorOf(QPointF at) { return {int(std::floor(at.x())), int(std::floor(at.y()))}; }
    static void paintAround(QPainter& painter, const QImage& image, QPoint pixel) {
        painter.drawImage(pixel - QPoint(1, 1) * (image.width() / 2), image);
    }

    QImage glow_;
    std::vector<QImage> dots_;
};

// Images are made on first use and kept for the rest of the run. Adding to a map leaves its other
// elements where they are, so references given out earlier stay valid.
const PointImages& pointImages(std::size_t bucket, double pointSize) {
    static std::map<std::pair<std::size_t, double>, PointImages> made;
    return made.try_emplace({bucket, pointSize}, DepthBuckets::color(bucket), pointSize).first->second;
}

QPointF centreOf(std::span<const QPointF> places, const std::vector<int>& loop) {
    QPointF sum;
    for (const int point : loop) sum += places[std::size_t(point)];
    return sum / double(loop.size());
}

/// Where the eyes are on the screen: in the middle of their rims, or else where faces have them.
std::vector<QPointF> eyeCentres(const std::vector<TrackerFrame::Point>& points, std::span<const QPointF> places) {
    // Points and places must have the same order, since the loops hold indices of points but the
    // centres are wanted on the screen.
    if (const EyeLoops* eyes = eyeLoops(points)) return {centreOf(places, eyes->left), centreOf(places, eyes->right)};
    const auto [left, right] =
        std::minmax_element(points.begin(), points.end(), [](const auto& a, const auto& b) { return a[0] < b[0]; });
    const auto [bottom, top] =
        std::minmax_element(points.begin(), points.end(), [](const auto& a, const auto& b) { return a[1] < b[1]; });
    // Measured in the frame's own coordinates, so the guess holds when the head is turned. For a
    // face from -1 to 1 both ways, the eyes are sought at x = -0.4 and 0.4 with y = 0.2, and the
    // nearest points lend their places. A face without width or height gets no eyes.
    const double width = (*right)[0] - (*left)[0];
    const double height = (*top)[1] - (*bottom)[1];
    if (width == 0 || height == 0) return {};
    const auto nearest = [&](double x, double y) {
        const auto distance = [&](const TrackerFrame::Point& point) { return std::hypot(point[0] - x, point[1] - y); };
        const auto found = std::min_element(points.begin(), points.end(),
                                            [&](const auto& a, const auto& b) { return distance(a) < distance(b); });
        return places[std::size_t(found - points.begin())];
    };
    const double y = (*top)[1] - 0.4 * height;
    return {nearest((*left)[0] + 0.3 * width, y), nearest((*left)[0] + 0.7 * width, y)};
}

void paintGaze(QPainter& painter, const QMatrix4x4& turn, QPointF gaze, const std::vector<QPointF>& eyes) {
    constexpr float kDegrees = 30;  // of one unit
    constexpr double kLength = 60;
    constexpr double kTip = 2.5;
    // Rotations added later act first on the vector, so the gaze turns within the head and then
    // follows the head and the view. Unturned, a gaze of x = 1 means 30 degrees, and its line ends
    // 60 * 0.5 = 30 to the right of the eye. Straight ahead, the line has no length and the tip
    // sits on the eye.
    QMatrix4x4 look = turn;
    look.rotate(float(gaze.x()) * kDegrees, 0, 1, 0);
    look.rotate(float(gaze.y()) * kDegrees, 1, 0, 0);
    const QVector3D ahead = look.map(QVector3D(0, 0, 1));
    painter.setBrush(QColor(kGaze));
    for (const QPointF& eye : eyes) {
        const QPointF tip = eye + kLength * QPointF(double(ahead.x()), -double(ahead.y()));
        painter.setPen(QPen(QColor(kGaze), 2, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(eye, tip);
        painter.setPen(Qt::NoPen);
        painter.drawEllipse(tip, kTip, kTip);
    }
}

// The 16 numbers run column by column, so column 1, row 2 is number 6. The last column, the head's
// position, is left out, so the cloud turns with the head but does not wander.
QMatrix4x4 rotationOf(const TrackerFrame::Transform& head) {
    QMatrix4x4 rotation;
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) rotation(row, column) = float(head[std::size_t(4 * column + row)]);
    return rotation;
}

}  // namespace

void paintFaceCloud(QPainter& painter, std::span<const QPointF> places, std::span<const double> depths,
                    std::span<const FaceEdge> wires, double pointSize) {
    if (places.empty()) return;
    const DepthBuckets buckets(depths);
    std::array<QList<QLineF>, kBuckets> lines;
    for (const auto& [a, b] : wires) {
        if (std::size_t(b) >= places.size()) continue;
        // A wire has one colour, that of the depth halfway between its ends.
        const double depth = (depths[std::size_t(a)] + depths[std::size_t(b)]) / 2;
        lines[buckets.of(depth)].push_back({places[std::size_t(a)], places[std::size_t(b)]});
    }
    std::array<QList<QPointF>, kBuckets> points;
    for (std::size_t i = 0; i < places.size(); ++i) points[buckets.of(depths[i])].push_back(places[i]);

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(0.8);
    // Bucket 0 is the farthest, so nearer wires cover those behind them. They are darkened to
    // stand back behind the points.
    for (std::size_t bucket = 0; bucket < kBuckets; ++bucket) {
        painter.setPen(QPen(QColor(mix(DepthBuckets::color(bucket), qRgb(0, 0, 0), 0.45)), 0.7));
        painter.drawLines(lines[bucket]);
    }
    painter.setOpacity(1);
    // Images lie on the screen's pixels, of which there may be several for each of the painter's.
    const double density = painter.device()->devicePixelRatioF();
    // From here on one unit is one pixel of the screen, so places and sizes are multiplied by the
    // density. At a density of 2, a point of size 3 at (10, 5) gets images for size 6 at (20, 10).
    painter.scale(1 / density, 1 / density);
    // The glows go first for all buckets, so that none of them lies over a dot.
    for (const auto paint : {&PointImages::paintGlow, &PointImages::paintDot})
        for (std::size_t bucket = 0; bucket < kBuckets; ++bucket) {
            const PointImages& images = pointImages(bucket, density * pointSize);
            for (const QPointF& point : points[bucket]) (images.*paint)(painter, density * point);
        }
    painter.restore();
}

void FramePointsPainting::paint(QPainter& painter, const QSizeF& size, const ThemeTokens&) const {
    constexpr double kShare = 0.9;  // of the smaller side
    if (!frame || frame->points.empty()) return;
    const auto& points = frame->points;
    const auto range = [&](std::size_t axis) {
        const auto [least, greatest] = std::minmax_element(
            points.begin(), points.end(), [axis](const auto& a, const auto& b) { return a[axis] < b[axis]; });
        return std::pair((*least)[axis], (*greatest)[axis]);
    };
    const auto [left, right] = range(0);
    const auto [bottom, top] = range(1);
    const double extent = std::max(right - left, top - bottom);
    // A single point, or several in one place, has no extent to divide by and is not drawn.
    if (extent < 1e-9) return;
    // A face 0.2 wide in an area of 100 by 80 gets a scale of 0.9 * 80 / 0.2 = 360. The middle of
    // its bounds then lands in the middle of the area.
    const double scale = kShare * std::min(size.width(), size.height()) / extent;
    std::vector<QPointF> places;
    std::vector<double> depths;
    for (const auto& [x, y, z] : points) {
        places.emplace_back((x - (left + right) / 2) * scale + size.width() / 2,
                            size.height() / 2 - (y - (bottom + top) / 2) * scale);
        depths.push_back(z);
    }
    paintFaceCloud(painter, places, depths, {}, 1.2);
}

void FaceMaskPainting::paint(QPainter& painter, const QSizeF& size, const ThemeTokens&) const {
    constexpr double kShare = 0.86;  // of the smaller side
    if (!frame || frame->points.empty()) return;
    // Starts at the first point and grows to hold the rest. Its top is the least y, which is the
    // lower edge of the face, so that the height comes out positive.
    QRectF face(frame->points[0][0], frame->points[0][1], 0, 0);
    for (const auto& [x, y, z] : frame->points) {
        face.setLeft(std::min(face.left(), x));
        face.setRight(std::max(face.right(), x));
        face.setTop(std::min(face.top(), y));
        face.setBottom(std::max(face.bottom(), y));
    }
    const double extent = std::max(face.width(), face.height());
    if (extent < 1e-9) return;
    const double scale = kShare * std::min(size.width(), size.height()) / extent;
    const auto placeOf = [&](int point) {
        const auto& [x, y, z] = frame->points[std::size_t(point)];
        return QPointF(size.width() / 2 + (x - face.center().x()) * scale, size.height() / 2 - (y - face.center().y()) * scale);
    };
    QList<QLineF> wires;  // so wide that only the holes stay open
    for (const auto& [a, b] : faceWires(frame->points)) wires.emplace_back(placeOf(a), placeOf(b));
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // The width follows the area, 4.4 for a side of 200, so the mask looks alike at different
    // sizes.
    painter.setPen(QPen(QColor(mix(kFar, kNear, 0.5)), 0.022 * std::min(size.width(), size.height()), Qt::SolidLine, Qt::RoundCap));
    painter.drawLines(wires);
    painter.restore();
}

void PointCloudPainting::paint(QPainter& painter, const QSizeF& size, const ThemeTokens&) const {
    if (!frame || frame->points.empty()) return painter.fillRect(QRectF(QPointF(), size), QColor(255, 255, 255, 31));
    // The head's rotation acts first, then that of the view.
    const QMatrix4x4 turn = view * rotationOf(head);
    const QPointF middle = QPointF(size.width(), size.height()) / 2 + pan;
    std::vector<QPointF> places;
    std::vector<double> depths;
    for (const auto& [x, y, z] : frame->points) {
        const QVector3D point = turn.map(QVector3D(float(x), float(y), float(z)));
        places.push_back(middle + QPointF(double(point.x()), -double(point.y())) * kPixelsPerMetre * zoom);
        depths.push_back(double(point.z()));
    }
    paintFaceCloud(painter, places, depths, faceWires(frame->points), 3);
    // Painted last to lie over the cloud, with the same turn that placed the points.
    if (gaze) paintGaze(painter, turn, *gaze, eyeCentres(frame->points, places));
}

}  // namespace quillo
