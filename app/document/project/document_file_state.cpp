/*
 * Tracks what is saved by numbering edits: each edit raises a counter, and a save or autosave
 * notes the number reached when its content was gathered. Comparing these numbers tells whether
 * the document is modified, needs an autosave or has unsaved tracker data.
 */
#include "app/document/project/document_file_state.h"

#include "app/base/background.h"
#include "app/base/slow_drives.h"

namespace quillo {

void DocumentFileState::setPath(QString path) {
    if (path == path_) return;
    path_ = std::move(path);
    notifyListeners();
}

Task<bool> DocumentFileState::isFileAsKnown() const {
    // Path and stamp are copied because the members may change while this waits.
    const QString path = path_;
    const std::optional<FileStamp> known = fileStamp;
    const bool isThere = known && co_await isAnswering(path);
    if (!isThere) co_return false;
    const std::optional<FileStamp> present = co_await runInBackground(readFileStamp, path);
    co_return present == known;
}

Task<bool> DocumentFileState::needsAutosave() const {
    if (!isModified() || edits_ != autosavedEdits_) co_return isModified();
    // Here the latest edit is already autosaved. Another autosave is needed only if this one
    // relies on pictures in a project file that is no longer as known.
    co_return autosaveNeedsFile && !co_await isFileAsKnown();
}

void DocumentFileState::markModified() {
    const bool wasModified = isModified();
    ++edits_;
    modifiedAt_ = QDateTime::currentDateTime();
    if (!wasModified) notifyListeners();
}

void DocumentFileState::markMocapModified() {
    markModified();
    mocapEdits_ = edits_;
}

void DocumentFileState::markSaved(qint64 edits) {
    // If 7 was gathered and edits went on to 9 during the write, 9 differs from 7 and the document
    // stays modified.
    savedEdits_ = edits;
    savedAt_ = QDateTime::currentDateTime();
    autosavedAt_.reset();
    if (!isModified()) modifiedAt_.reset();
    notifyListeners();
}

void DocumentFileState::markAutosaved(qint64 edits) {
    autosavedEdits_ = edits;
    autosavedAt_ = QDateTime::currentDateTime();
    notifyListeners();
}

void DocumentFileState::rememberSavedPixels(const PixelRecords& records) {
    savedPixels_.clear();
    for (const auto& [layer, record] : records) savedPixels_[layer] = record;
}

bool DocumentFileState::isSaved(int layer, const std::shared_ptr<LayerPixelRecord>& record) const {
    const auto saved = savedPixels_.find(layer);
    // Compares identity, not content. A null record is ruled out first, since an expired weak
    // pointer would equal it.
    return record && saved != savedPixels_.end() && saved->second.lock() == record;
}

void DocumentFileState::reset() {
    guard_.renew();
    artworkPath.clear();
    projectId.clear();
    place.clear();
    fileStamp.reset();
    isFileDamaged = false;
    rememberSavedMocap(edits_);
    autosave = {};
    autosaveNeedsFile = false;
    savedPixels_.clear();
    cloudProjectId.set(std::nullopt);
    cover.set({});
    path_.clear();
    // Comes last, so that listeners told by it find the other fields already reset.
    markSaved();
}

}  // namespace quillo
