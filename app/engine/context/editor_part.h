#pragma once

namespace quillo {

/// One of the parts that an editing session is made of. The composition root owns them, and calls each
/// step for all parts in their order.
class EditorPart {
public:
    EditorPart() = default;
    EditorPart(const EditorPart&) = delete;
    EditorPart& operator=(const EditorPart&) = delete;
    virtual ~EditorPart() = default;

    /// Forgets everything of the open document; another one is about to be opened.
    virtual void reset() {}
    /// Stops listening, cancels pending work and frees what the engine holds for it. Called once, while
    /// all other parts still live.
    virtual void dispose() {}
};

}  // namespace quillo
