/*
 * Derives file names from paths: names to show or suggest, autosave and damaged-copy names, and
 * one canonical place for different paths to the same file. Most of it is plain string work; the
 * place and the free damaged name also ask the disk.
 */
#include "app/document/project/file_names.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "app/base/background.h"
#include "app/base/slow_drives.h"

namespace quillo {

QString displayNameOf(const QString& path) {
    QString name = path;
    name.replace(u'\\', u'/');
    name = name.sliced(name.lastIndexOf(u'/') + 1);
    const qsizetype dot = name.lastIndexOf(u'.');
    // A dot at the start is no extension: ".psd" stays whole, while "face.v2.psd" gives "face.v2".
    return dot > 0 ? name.first(dot) : name;
}

QString filePlaceOf(const QString& path) {
    const QFileInfo file(path);
    if (file.exists()) return file.canonicalFilePath();
    // A missing file has no canonical path, so its folder is resolved and the name appended. If
    // the folder is missing too, the path is only tidied as text.
    const QString folder = QFileInfo(file.absolutePath()).canonicalFilePath();
    return folder.isEmpty() ? QDir::cleanPath(file.absoluteFilePath()) : QDir(folder).filePath(file.fileName());
}

Task<QString> findPlace(QString path) {
    const bool isThere = co_await isAnswering(path);
    if (!isThere) co_return QString(path);
    co_return co_await runInBackground(filePlaceOf, path);
}

QString projectFileNameFor(const QString& path) { return displayNameOf(path) + QStringLiteral(".qilproject"); }
QString runtimeFileNameFor(const QString& path) { return displayNameOf(path) + QStringLiteral(".qilruntime"); }
QString autosavePathOf(const QString& projectPath) { return projectPath + QStringLiteral(".autosave"); }

QString freeDamagedPathFor(const QString& projectPath) {
    const QFileInfo file(projectPath);
    for (int number = 1;; ++number) {
        const QString mark = number == 1 ? QStringLiteral("damaged") : QStringLiteral("damaged-%1").arg(number);
        const QStringList name{file.completeBaseName(), mark, file.suffix()};
        const QString path = file.absoluteDir().filePath(name.join(u'.'));
        if (!QFileInfo::exists(path)) return path;
    }
}

void deleteFileQuietly(const QString& path) {
    // A broken link is not a file to isFile(), so links are asked about separately; removing one
    // leaves its target alone.
    if (const QFileInfo file(path); file.isFile() || file.isSymLink()) QFile::remove(path);
}

bool isLayeredArtworkPath(const QString& path) {
    return path.endsWith(QStringLiteral(".psd"), Qt::CaseInsensitive) ||
           path.endsWith(QStringLiteral(".psb"), Qt::CaseInsensitive);
}

}  // namespace quillo
