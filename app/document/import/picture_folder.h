#pragma once

#include "app/document/import/picture_layers.h"
#include "app/l10n/document_messages.h"

namespace quillo {

/// Makes a document of every PNG and WebP picture below a folder. Meant for the background:
///   PictureImport import = co_await runInBackground(readPictureFolder, folder, documentMessages());
/// Throws std::runtime_error with a text for the artist: a picture that can't be used, or none at all.
PictureImport readPictureFolder(const QString& folder, DocumentMessages messages);

}  // namespace quillo
