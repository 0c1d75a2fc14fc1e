/*
 * Finds the autosaves left beside a project and judges them by the project entry inside each
 * archive: whether one was made of the file that is there now, or is too old to offer. The same
 * entry also tells which picture each layer has. Files that can't be read or parsed give empty
 * results, not exceptions, since damage is to be expected after a crash.
 */
#include "app/document/saving/recovery.h"

#include <QFileInfo>

#include "app/base/json_record.h"
#include "app/document/model/layer_tree.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

namespace {

/// Null when it can't be read.
Json readProjectEntry(const QString& path) {
    try {
        ZipReader archive = ZipReader::openDamagedFile(path);
        const ZipReader::Entry* entry = archive.entries().get(bundle::kProjectEntry);
        return entry ? parseJson(archive.readText(*entry)) : Json();
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

std::optional<FileStamp> readRecoveryOf(const QString& autosavePath) {
    const Json project = readProjectEntry(autosavePath);
    // A file that couldn't be read gives a null Json, which has no such key either and ends here
    // too.
    const auto stamp = project.find("recoveryOf");
    if (stamp == project.end() || !stamp->is_object()) return std::nullopt;
    try {
        return JsonReader<FileStamp>::read(*stamp);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

std::map<int, ToldPicture> readToldPictures(const QString& projectPath) {
    std::map<int, ToldPicture> pictures;
    const Json project = readProjectEntry(projectPath);
    try {
        for (const Json& json : JsonRecord(project).list("layers")) {
            const JsonRecord layer(json);
            pictures[layer.get<int>("id")] = {.size = {layer.get<int>("texWidth"), layer.get<int>("texHeight")},
                                              .hash = bundle::pixelHashOf(layer)};
        }
        if (const Json* tree = JsonRecord(project).value("docTree")) {
            const LayerDocument document = LayerDocument::fromJson(*tree);
            for (const ImageLayer* layer : pixelLayers(document.rootLayers)) {
                // Joins the tree's names and sizes to the entries made above by layer id. A layer
                // without a picture gets an entry here that has no hash.
                pictures[layer->id].layerName = layer->name;
                pictures[layer->id].layerSize = {layer->width, layer->height};
            }
        }
    } catch (const JsonError&) {
        // One bad layer drops them all, so that callers never compare against half a project.
        return {};
    }
    return pictures;
}

std::vector<RecoveryCandidate> findAutosaves(const QString& projectPath) {
    const std::optional<FileStamp> project = readFileStamp(projectPath);
    std::vector<RecoveryCandidate> candidates;
    std::vector<AutosaveFile> left = takeLeftAutosaves(projectPath);
    for (AutosaveFile& autosave : left) {
        RecoveryCandidate candidate{.file = autosave, .modified = QFileInfo(autosave.path).lastModified()};
        const std::optional<FileStamp> madeOf = readRecoveryOf(autosave.path);
        if (madeOf) {
            // A missing project file doesn't make an autosave stale, as there is nothing that it
            // could contradict.
            candidate.isStale = project && *project != *madeOf;
        } else if (project && candidate.modified.toMSecsSinceEpoch() <= project->modified) {
            // Without a stamp only the times can tell. With the project written at 5000 ms, an
            // autosave of 5000 is removed and one of 5001 is kept; with no project file it is kept
            // whatever its time.
            autosave.remove();
            continue;
        }
        candidates.push_back(std::move(candidate));
    }
    return candidates;
}

}  // namespace quillo
