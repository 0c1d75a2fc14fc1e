#include "app/document/saving/recovery.h"

#include <QFileInfo>

#include "app/base/background.h"
#include "app/base/json_record.h"
#include "app/document/project/file_names.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

std::optional<FileStamp> readRecoveryOf(const QString& autosavePath) {
    try {
        ZipReader archive = ZipReader::openFile(autosavePath);
        const ZipReader::Entry* entry = archive.entries().get(bundle::kProjectEntry);
        if (!entry) return std::nullopt;
        const Json project = parseJson(archive.read(*entry));
        const auto stamp = project.find("recoveryOf");
        if (stamp == project.end() || !stamp->is_object()) return std::nullopt;
        return JsonReader<FileStamp>::read(*stamp);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

Task<std::optional<RecoveryCandidate>> findAutosave(QString projectPath) {
    const QString path = autosavePathOf(projectPath);
    const QFileInfo autosave(path);
    if (!autosave.isFile()) co_return std::nullopt;
    RecoveryCandidate candidate{.path = path, .modified = autosave.lastModified()};
    const std::optional<FileStamp> madeOf = co_await runInBackground(readRecoveryOf, path);
    const std::optional<FileStamp> project = readFileStamp(projectPath);
    if (madeOf) {
        candidate.isStale = project && *project != *madeOf;
    } else if (project && candidate.modified.toMSecsSinceEpoch() <= project->modified) {
        deleteFileQuietly(path);
        co_return std::nullopt;
    }
    co_return candidate;
}

}  // namespace quillo
