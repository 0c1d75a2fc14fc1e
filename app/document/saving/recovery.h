#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QDateTime>
#include <QSize>
#include <QString>

#include "app/document/project/autosave_file.h"

namespace quillo {

/// Work that a crash left beside a project file.
struct RecoveryCandidate {
    AutosaveFile file{};
    QDateTime modified{};  // local time
    bool isStale = false;  // the project file is another than the one that the autosave was made of
};

/// The youngest first; none of a studio that still runs. Removes those that tell nothing of their project and are no
/// newer.
std::vector<RecoveryCandidate> findAutosaves(const QString& projectPath);

/// The state of the project file that an autosave was made of; none when it doesn't tell or is unreadable.
std::optional<FileStamp> readRecoveryOf(const QString& autosavePath);

/// What a project file tells of the picture of a layer.
struct ToldPicture {
    QString layerName{};
    QSize layerSize{};
    QSize size{};
    std::optional<QString> hash{};

    /// Whether it is the same layer's, perhaps in another resolution.
    bool isSameAs(const ToldPicture& other) const {
        const bool isSameLayer = layerName == other.layerName && layerSize == other.layerSize;
        return isSameLayer || (hash && hash == other.hash);
    }
};
/// By layer; none of an unreadable project.
std::map<int, ToldPicture> readToldPictures(const QString& projectPath);

}  // namespace quillo
