#include "runner/file_drop.h"

#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <QWindow>

namespace quillo {

namespace {

QStringList pathsOf(const QDropEvent& drop) {
    QStringList paths;
    if (drop.source()) return paths;  // a drag of the app's own
    for (const QUrl& url : drop.mimeData()->urls()) {
        if (url.isLocalFile()) paths += url.toLocalFile();
    }
    return paths;
}

}  // namespace

FileDrop::FileDrop(platform::Messenger& messenger) : channel_(messenger, QStringLiteral("vantor/drop")) {}

void FileDrop::attach(QWindow& window) { window.installEventFilter(this); }

bool FileDrop::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop: {
        auto& drop = static_cast<QDropEvent&>(*event);
        const QStringList paths = pathsOf(drop);
        if (paths.isEmpty()) return false;
        drop.setDropAction(Qt::CopyAction);
        drop.accept();
        if (event->type() == QEvent::Drop) sendDroppedPaths(paths);
        return true;
    }
    default:
        return false;
    }
}

void FileDrop::sendDroppedPaths(const QStringList& paths) {
    // After the event, so that the program that offers the files need not wait until they are open.
    QMetaObject::invokeMethod(
        this, [this, paths] { channel_.invoke(QStringLiteral("dropped"), paths); }, Qt::QueuedConnection);
}

}  // namespace quillo
