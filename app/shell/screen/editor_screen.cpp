#include "app/shell/screen/editor_screen.h"

#include "app/base/log.h"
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
      tab_(documents.listen([this] { showCurrent(); })) {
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
    const LayerModel& layers = editor->context().document.layers;
    const auto showWhetherEmpty = [this, &layers] { noDocument_->setVisible(!layers.document()); };
    document_ = editor->context().document.layers.listen(showWhetherEmpty);
    showWhetherEmpty();
}

void EditorScreen::resizeEvent(QResizeEvent*) {
    canvas_->setGeometry(rect());
    QRect middle(QPoint(), noDocument_->sizeHint());
    middle.moveCenter(rect().center());
    noDocument_->setGeometry(middle);
}

}  // namespace quillo
