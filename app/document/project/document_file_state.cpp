#include "app/document/project/document_file_state.h"

namespace quillo {

void DocumentFileState::setPath(QString path) {
    if (path == path_) return;
    path_ = std::move(path);
    notifyListeners();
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
    return record && saved != savedPixels_.end() && saved->second.lock() == record;
}

void DocumentFileState::reset() {
    guard_.renew();
    artworkPath.clear();
    projectId.clear();
    fileStamp.reset();
    isFileDamaged = false;
    rememberSavedMocap(edits_);
    autosave = {};
    autosaveNeedsFile = false;
    savedPixels_.clear();
    cloudProjectId.set(std::nullopt);
    cover.set({});
    path_.clear();
    markSaved();
}

}  // namespace quillo
