/*
 * Creates panel windows when the app asks, keeps them by view id and passes later calls on to
 * them. handleMultiViewCall checks the argument, then either makes a panel through createView or
 * finds one through panelOf. Panels are added to panels_ but not removed, so a hidden one keeps
 * its view and its id. In the other direction, a panel that the user closes reports panelHidden
 * with its id over the same channel.
 */
#include "runner/multi_view_manager.h"

#include <algorithm>
#include <optional>

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

#include "runner/call_arguments.h"
#include "runner/file_drop.h"
#include "runner/panel_window.h"

namespace quillo {

using platform::MethodCall;
using platform::MethodReply;

namespace {

constexpr QRgb kDefaultBorder = 0x808080;

// Colours are 0xRRGGBB; what stands above is ignored.
std::optional<QColor> readColor(const QVariantMap& arguments, const QString& key) {
    const auto value = readInteger(arguments, key);
    if (!value) return std::nullopt;
    // The mask makes 0x80FF0000 and 0xFF0000 the same red, and QColor makes a colour built from a
    // QRgb opaque.
    return QColor(QRgb(*value & 0xffffff));
}

// Where the panel was asked for: below the pointer, as far as the screen has room.
QPoint placeAtPointer(QSize size) {
    constexpr int kGrip = 16;  // of the window's top, where it is moved
    const QPoint pointer = QCursor::pos();
    const QScreen* const screen = QGuiApplication::screenAt(pointer);
    // screenAt gives null when the pointer is on no screen; the primary one then serves.
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    const QPoint last = room.bottomRight() - QPoint(size.width(), size.height());
    // Centres the panel on the pointer: at x = 500 a width of 300 starts at 350. The maximum is
    // taken last, so a panel larger than the screen keeps its left and top edges in view.
    return {std::max(room.left(), std::min(pointer.x() - size.width() / 2, last.x())),
            std::max(room.top(), std::min(pointer.y() - kGrip, last.y()))};
}

}  // namespace

MultiViewManager::MultiViewManager(platform::Messenger& messenger, qint64 engineId, FileDrop* drops)
    : engineId_(engineId), drops_(drops), channel_(messenger, QStringLiteral("vantor/multiview")) {
    channel_.setHandler([this](const MethodCall& call) { return handleMultiViewCall(call); });
}

// Defined here because deleting the panels needs the complete PanelWindow, which the header only
// declares.
MultiViewManager::~MultiViewManager() = default;

qint64 MultiViewManager::createView(qint64 engineId, QSize size, QColor border) {
    if (engineId != engineId_ || size.isEmpty()) return -1;
    // Counting gives unique ids only as long as no panel is erased. The first is 1, so -1 is free
    // to mean failure.
    const qint64 id = qint64(panels_.size()) + 1;
    auto panel = std::make_unique<PanelWindow>(
        size, border, [this, id] { channel_.invoke(QStringLiteral("panelHidden"), id); });
    // The panel's constructor has already made the window handle, so it can be used before the
    // panel is shown.
    if (drops_) drops_->attach(*panel->windowHandle());
    panel->move(placeAtPointer(size));
    panel->show();
    panels_.emplace(id, std::move(panel));
    return id;
}

ViewWidget* MultiViewManager::view(qint64 viewId) const {
    const auto found = panels_.find(viewId);
    return found == panels_.end() ? nullptr : &found->second->view();
}

PanelWindow* MultiViewManager::panelOf(const MethodCall& call) const {
    // A missing viewId becomes -1, which matches no panel.
    const auto found = panels_.find(readInteger(call.argument.toMap(), QStringLiteral("viewId")).value_or(-1));
    return found == panels_.end() ? nullptr : found->second.get();
}

MethodReply MultiViewManager::handleMultiViewCall(const MethodCall& call) {
    const auto& method = call.method;
    // Comes before the check for a map: an argument without a usable viewId finds no panel, and
    // the call still succeeds.
    if (method == QLatin1String("startDrag")) {
        if (PanelWindow* panel = panelOf(call)) panel->startDrag();
        return MethodReply::success();
    }
    const bool create = method == QLatin1String("createView");
    const bool hide = method == QLatin1String("hideView");
    const bool show = method == QLatin1String("showView");
    const bool recolor = method == QLatin1String("setBorderColor");
    if (!create && !hide && !show && !recolor) return MethodReply::notImplemented();
    if (call.argument.typeId() != QMetaType::QVariantMap) {
        return MethodReply::error(QStringLiteral("bad-args"), QStringLiteral("Expected map"));
    }

    const QVariantMap arguments = call.argument.toMap();
    if (create) {
        const auto engineId = readInteger(arguments, QStringLiteral("engineId"));
        const auto width = readInteger(arguments, QStringLiteral("width"));
        const auto height = readInteger(arguments, QStringLiteral("height"));
        if (!engineId || !width || !height) {
            return MethodReply::error(QStringLiteral("bad-args"), QStringLiteral("Expected engineId, width and height"));
        }
        const QColor border = readColor(arguments, QStringLiteral("borderColor")).value_or(QColor(kDefaultBorder));
        // Clamped while still 64 bits wide, so that the cast to int cannot wrap. A length of 0 or
        // less makes the size empty; createView then returns -1 and the app gets create-failed.
        const auto side = [](qint64 length) { return int(std::clamp<qint64>(length, 0, QWIDGETSIZE_MAX)); };
        const qint64 id = createView(*engineId, {side(*width), side(*height)}, border);
        if (id < 0) {
            return MethodReply::error(QStringLiteral("create-failed"), QStringLiteral("Failed to create panel view"));
        }
        return MethodReply::success(id);
    }

    PanelWindow* panel = panelOf(call);
    // Hiding, showing or recolouring an unknown panel does nothing and is not an error.
    if (!panel) return MethodReply::success();
    if (hide) panel->hide();
    if (show) panel->bringToFront();
    if (recolor) {
        // Without a readable colour the border stays as it is.
        if (const auto color = readColor(arguments, QStringLiteral("color"))) panel->setBorderColor(*color);
    }
    return MethodReply::success();
}

}  // namespace quillo
