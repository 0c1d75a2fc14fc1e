#pragma once

#include "app/document/project/document_file_state.h"
#include "app/files/bundle/project_bundle.h"

namespace quillo {

class DocumentState;
class LayerPixelStore;
class ProjectSections;

struct BundleSaveOptions {
    bool includeTextures = true;
    bool includeMocap = true;          // calibration, takes and captured keyframes
    bool changedTexturesOnly = false;  // without `includeTextures`: those changed since the latest save all the same
    std::optional<FileStamp> recoveryOf{};
    std::optional<FileStamp> agreed{};  // what the artist lets go, though another program has saved it
};

/// A document as it was at one moment, ready for runInBackground(writeProjectBundle, path, content.bundle).
struct ProjectContent {
    ProjectBundle bundle{};
    /// For the document's file state once the file is written: the pixels that it holds, and the edits.
    PixelRecords pixels{};
    qint64 edits = 0;
};

/// Gathers what a project file holds of the open document; the cover is that of its DocumentFileState. Throws
/// std::logic_error when no document is open.
ProjectContent collectBundleContent(DocumentState& document, const LayerPixelStore& pixels,
                                    const ProjectSections& sections, const BundleSaveOptions& options = {});

}  // namespace quillo
