#pragma once

// Editing sessions over the built engine, for tests of the shell.

#include "app/document/project/layer_clipboard.h"
#include "app/document/project/project_records.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/files/bundle/project_sections.h"
#include "app/shell/editor/editor_controller.h"

namespace quillo {

/// What the app has once for all of its sessions.
struct ServicesForTests {
    ServicesForTests() { addRecordSections(sections); }

    EditorServices services(const ActiveTool* tool = nullptr) {
        return {.core = builtEngine().core,
                .engine = builtEngine().engine,
                .workers = workers,
                .sections = sections,
                .clipboard = clipboard,
                .workspace = workspace,
                .tool = tool};
    }

    EngineWorkerService workers{builtEnginePath()};
    ProjectSections sections;
    LayerClipboard clipboard;
    QuietWorkspace workspace;
};

struct EditorForTests : ServicesForTests {
    explicit EditorForTests(const ActiveTool* tool = nullptr) : editor(services(tool)) {}

    EditorController editor;
};

}  // namespace quillo
