/*
 * Claims, writes, finds and deletes the autosaves beside a project, with a file lock as the sign
 * of ownership. A first write reserves a free name and later writes go to that same path, each
 * handing back the lock of what was written. The search for leftovers takes every lock it can get
 * and passes over files that are locked elsewhere.
 */
#include "app/document/project/autosave_file.h"

#include <algorithm>

#include <QDateTime>
#include <QDir>
#include <QFile>

#include "app/base/background.h"
#include "app/base/slow_drives.h"
#include "app/document/project/file_names.h"

namespace quillo {

namespace {

using platform::FileLock;

QString numbered(const QString& autosave, int number) {
    return number == 0 ? autosave : autosave + u'.' + QString::number(number);
}

/// An empty file of its own, so that no other studio chooses the same name.
AutosaveFile reserve(const QString& projectPath) {
    for (int number = 0;; ++number) {
        const QString path = numbered(autosavePathOf(projectPath), number);
        if (QFileInfo::exists(path)) continue;
        // NewOnly makes opening fail if another process took the name after the check above. The
        // file then exists and the loop tries the next number; a failure with no file there would
        // repeat for every number, so it is thrown.
        QFile file(path);
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly)) return {path, FileLock::ofNewFile(file.handle())};
        if (!QFileInfo::exists(path)) throw FileError(QStringLiteral("write"), path, file.errorString());
    }
}

bool isAutosaveOf(const QString& name, const QString& autosaveName) {
    if (name == autosaveName) return true;
    if (!name.startsWith(autosaveName + u'.')) return false;
    bool isNumber = false;
    name.sliced(autosaveName.size() + 1).toInt(&isNumber);
    return isNumber;
}

}  // namespace

void AutosaveFile::remove() {
    if (exists()) deleteFileQuietly(path);
    *this = {};
}

Task<> removeAutosave(AutosaveFile file) {
    // Copied first, because `file` moves into the background job before the drive is asked about.
    const QString path = file.path;
    if (path.isEmpty()) co_return;
    Task<> removal = runInBackground([](AutosaveFile file) { file.remove(); }, std::move(file));
    const bool isThere = co_await isAnswering(path);
    if (isThere) co_await std::move(removal);
}

std::vector<AutosaveFile> takeLeftAutosaves(const QString& projectPath) {
    const QFileInfo first(autosavePathOf(projectPath));
    std::vector<AutosaveFile> left;
    for (const QFileInfo& file : first.absoluteDir().entryInfoList(QDir::Files | QDir::Hidden, QDir::Time)) {
        if (!isAutosaveOf(file.fileName(), first.fileName())) continue;
        const auto lock = FileLock::tryTake(file.filePath());
        if (!lock) continue;
        AutosaveFile autosave{file.filePath(), *lock};
        if (file.size() == 0) autosave.remove();  // its writer ended before the first one was whole
        if (autosave.exists()) left.push_back(std::move(autosave));
    }
    return left;
}

QString projectPathOf(const QString& path) {
    // Cuts at the last ".autosave"; without one, -1 becomes 0 and the project is empty, which
    // matches no such path. "face.qilproject.autosave.2" gives "face.qilproject", but
    // "face.qilproject.autosave.old" comes back unchanged.
    const QString project = path.first(std::max<qsizetype>(path.lastIndexOf(autosavePathOf(QString())), 0));
    return isAutosaveOf(path, autosavePathOf(project)) ? project : path;
}

AutosaveFile writeAutosave(const QString& projectPath, AutosaveFile own, ProjectBundle bundle) {
    const bool isNew = !own.exists();
    if (isNew) own = reserve(projectPath);
    try {
        own.lock = writeProjectBundle(own.path, std::move(bundle)).lock;
    } catch (...) {
        // Only a name reserved in this call is given up again; an autosave from before is not
        // deleted.
        if (isNew) own.remove();
        throw;
    }
    return own;
}

}  // namespace quillo
