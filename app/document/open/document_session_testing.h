/*
 * Stands in for an editing session by wrapping a TestEditingSession, whose parts tests may reach
 * directly. resetSession empties those parts one by one, and asking for a view throws.
 */
#pragma once

#include "app/engine/context/editor_session.h"
#include "app/engine/context/editing_session_testing.h"

namespace quillo {

/// An editing session without a view, for tests of what opens and saves documents. Begins empty.
struct TestDocumentSession final : EditorSession {
    // Named with its class because a constructor does not reach the overrides of derived classes.
    TestDocumentSession() { TestDocumentSession::resetSession(); }

    EditorContext& context() override { return parts.context; }
    LayerViewSource& view() override { throw std::logic_error("nothing is shown"); }
    void resetSession() override {
        parts.document.selection.select(std::nullopt);
        parts.document.layers.setDocument(std::nullopt);
        parts.document.meshes.clear();
        parts.images.clear();
        parts.pixels.clear();
        parts.engine.reset();
    }
    SessionRestorer putAtRest() override {
        isAtRest = true;
        // Captures this session, which must therefore outlive the restorer.
        return SessionRestorer([this] { isAtRest = false; });
    }
    void setActive(bool) override {}
    void dispose() override { guard_.renew(); }
    void onLoaded() override {}

    TestEditingSession parts;
    bool isAtRest = false;
};

}  // namespace quillo
