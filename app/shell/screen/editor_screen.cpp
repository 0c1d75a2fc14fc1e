#include "app/shell/screen/editor_screen.h"

#include "app/base/log.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/screen/canvas_host.h"
#include "platform/process/process_age.h"

namespace quillo {

EditorScreen::EditorScreen(TabManager& documents, const InputMappingService& bindings,
                           const StatusMessage::Sources& status)
    : canvas_(new CanvasHost(bindings, this)),
      documents_(documents.listen([this, &documents] { canvas_->setEditor(documents.current()); })) {
    new StatusMessage(status, *this);
    canvas_->setEditor(documents.current());
    const auto logStart = [] {
        logLine("AppEntry", QStringLiteral("first frame after %1 ms").arg(platform::processAge().count()));
    };
    connect(canvas_, &QOpenGLWidget::frameSwapped, this, logStart, Qt::SingleShotConnection);
}

void EditorScreen::resizeEvent(QResizeEvent*) { canvas_->setGeometry(rect()); }

}  // namespace quillo
