#pragma once

#include <QString>

#include "app/base/task.h"

namespace quillo {

class EditorSession;
class EngineWorkerService;
class NoticeCentre;
class PreferencesStore;
struct LayeredArtwork;

/// Makes artwork the document of an editing session. One for the whole app.
///
/// Each road gives whether it did; what kept it from it was told to the user. The session then has the document that
/// it had before, or none. A session that ends meanwhile is left alone. Only one document at a time may be on its way
/// into a session.
class ArtworkOpener {
public:
    /// Borrows all of them; `notices` may be null.
    ArtworkOpener(const EngineWorkerService& workers, const PreferencesStore& preferences, NoticeCentre* notices)
        : workers_(workers), preferences_(preferences), notices_(notices) {}

    /// A PSD or PSB file, at the user's working resolution.
    Task<bool> openPsdDocument(EditorSession& session, QString path);
    /// Every PNG and WebP picture below a folder.
    Task<bool> importPngFolderInto(EditorSession& session, QString folder);
    /// One picture, which becomes a document with a single layer.
    Task<bool> loadPictureAsDocument(EditorSession& session, QString path);

private:
    Task<bool> open(EditorSession& session, QString path, int resolution, Task<LayeredArtwork> reading);

    const EngineWorkerService& workers_;
    const PreferencesStore& preferences_;
    NoticeCentre* const notices_;
};

}  // namespace quillo
