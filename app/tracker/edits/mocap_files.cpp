/*
 * Moves mocap data between files and the document's library. Files are read and written in the
 * background from plain values, while the session is used only before and after the wait. Since
 * the document can be closed or replaced during a read, SameDocument remembers it beforehand and
 * is asked again before anything is changed. The changes themselves go through editMocapLibrary()
 * and mergeMocapSet(), which makes each a single undo step.
 */
#include "app/tracker/edits/mocap_files.h"

#include <QFileInfo>

#include "app/base/background.h"
#include "app/base/files.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/files/tracker/clip_json.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

/// Tells whether the session still shows the document that it showed at first.
class SameDocument {
public:
    explicit SameDocument(const EditorContext& session)
        : session_(session),
          alive_(session.document.part<MocapLibrary>().watch()),
          revision_(session.document.layers.documentRevision()) {}
    // The order matters: alive_ is asked first, so that session_ isn't read once the library it
    // watches is gone.
    explicit operator bool() const { return alive_ && session_.document.layers.documentRevision() == revision_; }

private:
    const EditorContext& session_;
    const WeakGuard alive_;
    const int revision_;
};

TrackerDataSet readMocapSet(const QString& path) { return decodeMocapFile(readFile(path)); }

/// Any other archive looks so, too.
bool holdsNothing(const TrackerDataSet& set) { return set.isEmpty() && set.unread.empty(); }

// A file that can't be read as a set is simply not one; the exception must not end the import of
// the other files.
bool isMocapSet(const QString& path) {
    try {
        return !holdsNothing(readMocapSet(path));
    } catch (...) {
        return false;
    }
}

struct ReadMocap {
    std::vector<TrackerFrame> snapshots{};
    std::vector<Recording> takes{};
    ImportedMocap told{};
};

ReadMocap readMocapFiles(const QStringList& paths) {
    ReadMocap read;
    for (const QString& path : paths) {
        const QFileInfo file(path);
        const QString kind = file.suffix().toLower();
        const bool isClip = kind == QLatin1StringView("vclip") || kind == QLatin1StringView("qilmocap");
        const std::vector<TrackerFrame> frames =
            kind == QLatin1StringView("json") ? readFrameList(readFile(path)) : std::vector<TrackerFrame>();
        // A clip is tried first, whichever of the two suffixes the file has; only when that gives
        // no take is it tested as a set. Sets are just noted by path, not read in.
        if (auto take = isClip ? readClipFile(path) : std::nullopt) read.takes.push_back(std::move(*take));
        else if (!frames.empty()) read.snapshots.insert(read.snapshots.end(), frames.begin(), frames.end());
        else if (isClip && isMocapSet(path)) read.told.sets += path;
        else read.told.others += file.fileName();
    }
    // Counted here, because importMocapFiles() moves the snapshots out before it returns told.
    read.told.snapshots = read.snapshots.size();
    read.told.takes = read.takes.size();
    return read;
}

void writeMocapSet(const QString& path, const TrackerDataSet& set) { writeFileReplacing(path, encodeMocapFile(set)); }

}  // namespace

Task<ImportedMocap> importMocapFiles(EditorContext& session, QStringList paths) {
    const SameDocument isOpen(session);
    ReadMocap read = co_await runInBackground(readMocapFiles, paths);
    if (!isOpen) co_return ImportedMocap{};
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        // An import of clips alone must not clear the snapshots that are there.
        if (!read.snapshots.empty()) data.snapshots = std::move(read.snapshots);
        data.recordings.insert(data.recordings.end(), read.takes.begin(), read.takes.end());
    });
    co_return std::move(read.told);
}

Task<std::optional<QStringList>> openMocapSet(EditorContext& session, QString path) {
    const SameDocument isOpen(session);
    TrackerDataSet set = co_await runInBackground(readMocapSet, path);
    if (holdsNothing(set)) co_return std::nullopt;
    // Has to come before the set is moved into the merge. The names are returned even if the
    // document has changed and nothing is merged.
    const QStringList unread = unreadNames(set);
    if (isOpen) mergeMocapSet(session, std::move(set));
    co_return unread;
}

Task<> saveMocapSet(EditorContext& session, QString path) {
    // A copy made before the wait, so edits during the writing don't get into the file.
    const TrackerDataSet set = session.document.part<MocapLibrary>().data();
    co_await runInBackground(writeMocapSet, path, set);
}

QStringList unreadNames(const TrackerDataSet& data) {
    QStringList names;
    for (const UnreadTrackerEntry& entry : data.unread) {
        // A take without a name, or with one that isn't a string, goes by its entry's name like
        // the rest.
        const Json* const name = entry.take ? JsonRecord(*entry.take).value("name") : nullptr;
        names += name && name->is_string() ? name->get<QString>() : entry.name;
    }
    return names;
}

}  // namespace quillo
