/*
 * Resolves where a widget's scopes continue above it and tells a subtree when they change. A
 * static table maps overlays to their owners; scopeParent() asks it first and then falls back to
 * the parent widget.
 */
#include "app/ui/kit/scopes.h"

#include <QCoreApplication>
#include <QEvent>
#include <QPointer>

namespace quillo {

namespace {

QHash<const QWidget*, QPointer<QWidget>>& overlayOwners() {
    static QHash<const QWidget*, QPointer<QWidget>> owners;
    return owners;
}

}  // namespace

QWidget* scopeParent(const QWidget* widget) {
    if (!overlayOwners().isEmpty()) {
        // The table holds QPointers, so an owner that was destroyed reads as null and the search
        // goes on at the parent.
        if (QWidget* owner = overlayOwners().value(widget)) return owner;
    }
    return widget->parentWidget();
}

void refreshBelow(QWidget* widget) {
    // A control that handles the event may lose children.
    QList<QPointer<QWidget>> all{widget};
    for (QWidget* child : widget->findChildren<QWidget*>()) all.append(child);
    // Children deleted by an earlier event have become null in the list by now.
    for (const QPointer<QWidget>& each : std::as_const(all)) {
        if (!each) continue;
        QEvent event(QEvent::StyleChange);
        QCoreApplication::sendEvent(each, &event);
    }
}

const ThemeTokens& appThemeTokensOf(const QWidget* context) {
    const auto* scope = ThemeTokenScope::find(context);
    return scope && *scope ? **scope : appThemeTokens();
}

KOverlayOwnerScope::KOverlayOwnerScope(QWidget* overlay, QWidget* owner) : overlay_(overlay) { setOwner(owner); }
KOverlayOwnerScope::~KOverlayOwnerScope() { overlayOwners().remove(overlay_); }
void KOverlayOwnerScope::setOwner(QWidget* owner) { overlayOwners().insert(overlay_, owner); }

}  // namespace quillo
