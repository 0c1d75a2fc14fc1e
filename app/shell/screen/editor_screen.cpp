#include "app/shell/screen/editor_screen.h"

#include "app/base/log.h"
#include "app/notices/background_task_tracker.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/screen/canvas_host.h"
#include "app/shell/screen/no_document.h"
#include "platform/process/process_age.h"

namespace quillo {

EditorScreen::EditorScreen(TabManager& documents, const InputMappingService& bindings,
                           const StatusMessage::Sources& status)
    : documents_(documents),
      canvas_(new CanvasHost(bindings, this)),
      noDocument_(new NoDocument(this)),
      emptiness_("EditorScreen", std::chrono::milliseconds(0), [this] { showWhetherEmpty(); }),
      tab_(documents.listen([this] { showCurrent(); })),
      tasks_(status.tasks.listen([this] { emptiness_.request(); })) {
    new StatusMessage(status, *this);
    showCurrent();
    const auto logStart = [] {
        logLine("AppEntry", QStringLiteral("first frame after %1 ms").arg(platform::processAge().count()));
    };
    connect(canvas_, &QOpenGLWidget::frameSwapped, this, logStart, Qt::SingleShotConnection);
}

void EditorScreen::showCurrent() {
    EditorController* const editor = documents_.current();
    canvas_->setEditor(editor);
    document_ = editor->context().document.layers.listen([this] { emptiness_.request(); });
    showWhetherEmpty();
}

/// Not while a document is on its way: the first paint of a large one has enough to do without this.
void EditorScreen::showWhetherEmpty() {
    DocumentTab& tab = *documents_.front();
    noDocument_->setVisible(!tab.isOpening && tab.isEmpty());
}

void EditorScreen::resizeEvent(QResizeEvent*) {
    canvas_->setGeometry(rect());
    QRect middle(QPoint(), noDocument_->sizeHint());
    middle.moveCenter(rect().center());
    noDocument_->setGeometry(middle);
}

}  // namespace quillo
