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
    explicit operator bool() const { return alive_ && session_.document.layers.documentRevision() == revision_; }

private:
    const EditorContext& session_;
    const WeakGuard alive_;
    const int revision_;
};

/// Only snapshots and takes are filled.
TrackerDataSet readMocapFiles(const QStringList& paths) {
    TrackerDataSet read;
    for (const QString& path : paths) {
        const QString kind = QFileInfo(path).suffix().toLower();
        if (kind == QLatin1StringView("json")) {
            std::vector<TrackerFrame> frames = readFrameList(readFile(path));
            read.snapshots.insert(read.snapshots.end(), frames.begin(), frames.end());
        } else if (kind == QLatin1StringView("vclip") || kind == QLatin1StringView("qilmocap")) {
            if (auto take = readClipFile(path)) read.recordings.push_back(std::move(*take));
        }
    }
    return read;
}

TrackerDataSet readMocapSet(const QString& path) { return decodeMocapFile(readFile(path)); }

void writeMocapSet(const QString& path, const TrackerDataSet& set) { writeFileReplacing(path, encodeMocapFile(set)); }

}  // namespace

Task<> importMocapFiles(EditorContext& session, QStringList paths) {
    const SameDocument isOpen(session);
    TrackerDataSet read = co_await runInBackground(readMocapFiles, paths);
    if (!isOpen) co_return;
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        if (!read.snapshots.empty()) data.snapshots = std::move(read.snapshots);
        data.recordings.insert(data.recordings.end(), read.recordings.begin(), read.recordings.end());
    });
}

Task<QStringList> openMocapSet(EditorContext& session, QString path) {
    const SameDocument isOpen(session);
    TrackerDataSet set = co_await runInBackground(readMocapSet, path);
    const QStringList unread = unreadNames(set);
    if (isOpen) mergeMocapSet(session, std::move(set));
    co_return unread;
}

Task<> saveMocapSet(EditorContext& session, QString path) {
    const TrackerDataSet set = session.document.part<MocapLibrary>().data();
    co_await runInBackground(writeMocapSet, path, set);
}

QStringList unreadNames(const TrackerDataSet& data) {
    QStringList names;
    for (const UnreadTrackerEntry& entry : data.unread) {
        const Json* const name = entry.take ? JsonRecord(*entry.take).value("name") : nullptr;
        names += name && name->is_string() ? name->get<QString>() : entry.name;
    }
    return names;
}

}  // namespace quillo
