#pragma once

#include <map>
#include <memory>
#include <optional>

#include <QDateTime>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/document/project/autosave_file.h"

namespace quillo {

class LayerPixelRecord;

/// By layer.
using PixelRecords = std::map<int, std::shared_ptr<LayerPixelRecord>>;

/// Where a document lies on disk and how much of it is saved there: `document.part<DocumentFileState>()`.
class DocumentFileState : public ChangeNotifier {
public:
    const QString& path() const { return path_; }  // of the project file; empty for a new document
    void setPath(QString path);
    QString place{};  // filePlaceOf() that path as the file was opened or saved here

    QString artworkPath{};  // what the document was made from; empty when unknown
    QString projectId{};
    std::optional<FileStamp> fileStamp{};  // of the project file as it was opened or saved here
    /// False once somebody else has replaced or removed it, or its drive is gone: what was saved there may be nowhere else.
    Task<bool> isFileAsKnown() const;
    bool isFileDamaged = false;            // it holds more than could be read: the next save keeps it beside the new one
    AutosaveFile autosave{};               // this document's own, if there is one
    bool autosaveNeedsFile = false;        // it has only the pictures that the project file lacks
    ValueNotifier<std::optional<QString>> cloudProjectId;
    ValueNotifier<QByteArray> cover;  // PNG; saved with the document

    /// Every edit of the document calls this. Only the first one after a save is told to listeners.
    void markModified();
    /// The same for an edit of what the tracker gave.
    void markMocapModified();
    bool isModified() const { return edits_ != savedEdits_; }
    Task<bool> needsAutosave() const;

    /// How far the document was edited. Take it when you gather what you save: edits made while the file is
    /// written are not in it, and leave the document modified.
    qint64 edits() const { return edits_; }
    void markSaved(qint64 edits);
    void markSaved() { markSaved(edits_); }  // also for a document just opened
    void markAutosaved(qint64 edits);

    const std::optional<QDateTime>& modifiedAt() const { return modifiedAt_; }  // none while all is saved
    const std::optional<QDateTime>& savedAt() const { return savedAt_; }
    const std::optional<QDateTime>& autosavedAt() const { return autosavedAt_; }  // none since the latest save

    /// The pixels that the project file holds now.
    void rememberSavedPixels(const PixelRecords& records);
    bool isSaved(int layer, const std::shared_ptr<LayerPixelRecord>& record) const;
    /// The project file holds what the tracker had given then; nothing of it without `edits`.
    void rememberSavedMocap(std::optional<qint64> edits) { savedMocap_ = edits; }
    /// Whether it holds all that the tracker gave.
    bool isMocapSaved() const { return savedMocap_ && *savedMocap_ >= mocapEdits_; }

    /// For a document that takes the place of this one.
    void reset();
    /// For work that has something to note here: reads as dead once this document is closed.
    WeakGuard watch() const { return guard_.watch(); }

private:
    QString path_;
    qint64 edits_ = 0;
    qint64 savedEdits_ = 0;
    qint64 autosavedEdits_ = 0;
    qint64 mocapEdits_ = 0;
    std::optional<qint64> savedMocap_ = 0;
    std::optional<QDateTime> modifiedAt_;
    std::optional<QDateTime> savedAt_;
    std::optional<QDateTime> autosavedAt_;
    std::map<int, std::weak_ptr<LayerPixelRecord>> savedPixels_;
    LifetimeGuard guard_;
};

}  // namespace quillo
