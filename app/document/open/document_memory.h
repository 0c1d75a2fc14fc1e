#pragma once

#include <vector>

#include <QtGlobal>

namespace quillo {

class EditorSession;

/// How much memory an open document takes, in bytes.
struct DocumentMemoryUse {
    qint64 pixels = 0;
    qint64 liveMeshes = 0;
    qint64 rigSolvers = 0;  // in the engine
    qint64 textures = 0;    // the images that the canvas draws, in graphics memory

    DocumentMemoryUse& operator+=(const DocumentMemoryUse& other);
    bool operator==(const DocumentMemoryUse&) const = default;
};

/// One for each session, in their order.
std::vector<DocumentMemoryUse> sampleDocumentMemory(const std::vector<EditorSession*>& sessions);

}  // namespace quillo
