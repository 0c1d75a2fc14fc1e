#pragma once

#include <memory>

#include <QString>

#include "app/base/subscription.h"
#include "app/shell/editor/editor_controller.h"

namespace quillo {

class CanvasTool;
class DocumentFileState;

/// One open document.
struct DocumentTab {
    explicit DocumentTab(const EditorServices& services) : editor(services) {}

    DocumentFileState& files();
    /// Nothing was opened here yet; it may have the path of a project that is about to begin.
    bool isEmpty();
    /// What the document's name and folder come from; empty for one without a file.
    QString sourcePath();
    QString name();
    /// What stands on its tab.
    QString heading() const;
    /// The tool that has drawn something which the document lacks until it is committed; null for none.
    CanvasTool* draftingTool();

    EditorController editor;
    QString title{};  // its name when it was opened or saved last; empty for one without a file
    bool isOpening = false;  // what it shows may be half a document
    bool isAwaited = false;  // by something that the user wants to do with it then
    bool isClosing = false;  // its next save is the last one, which takes a running recording
    int models = 0;          // runtime models that are being made of it; see RuntimeModelJob
    int failedModels = 0;
    Subscription meshWarnings{};
};

/// Shared, so that what waits for a file finds its tab again, wherever it stands by then.
using DocumentTabPtr = std::shared_ptr<DocumentTab>;

}  // namespace quillo
