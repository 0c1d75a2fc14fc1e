#pragma once

// How the files of a document are named and shown.

#include "app/base/task.h"

namespace quillo {

/// The file name without folders and without its last extension. Takes paths of every system.
QString displayNameOf(const QString& path);

/// The same for every path that leads to a file; also for one that isn't there, or no longer.
QString filePlaceOf(const QString& path);
/// Asked in the background; the path itself when its drive doesn't answer.
Task<QString> findPlace(QString path);

/// Names to suggest for what is saved of a document that came from `path`.
QString projectFileNameFor(const QString& path);  // "face.qilproject"
QString runtimeFileNameFor(const QString& path);  // "face.qilruntime"

QString autosavePathOf(const QString& projectPath);
/// Where a damaged project stays when a sound one takes its place: "face.damaged.qilproject", or the next free name.
QString freeDamagedPathFor(const QString& projectPath);

/// Removes a file that may be absent or impossible to remove; never a folder.
void deleteFileQuietly(const QString& path);

/// Whether the pixels of a document from this file can be read again at another resolution.
bool isLayeredArtworkPath(const QString& path);

}  // namespace quillo
