#pragma once

#include <map>

#include <QString>

#include "app/base/task.h"
#include "app/document/project/autosave_file.h"
#include "app/document/saving/layer_pictures.h"

namespace quillo {

class EditorSession;
class EngineWorkerService;
class NoticeCentre;
class PreferencesStore;
class ProjectSections;

/// Makes project files the documents of editing sessions. One for the whole app.
class ProjectLoader {
public:
    /// Borrows all of them; `notices` may be null.
    ProjectLoader(const ProjectSections& sections, const EngineWorkerService& workers,
                  const PreferencesStore& preferences, NoticeCentre* notices)
        : sections_(sections), workers_(workers), preferences_(preferences), notices_(notices) {}

    /// Opens the project at `path`, or in its place the autosave `recovery` that was made of it; the document then
    /// counts as modified, and has that autosave as its own. False when it could not be opened: the user was told, and
    /// the session is empty or as before. Pictures that are damaged, now or when they are first looked at, are taken from
    /// the artwork; the user is told which layers lack theirs.
    Task<bool> loadProject(EditorSession& session, QString path, AutosaveFile recovery = {});

    /// Shows the document's pictures at 1/`factor` of their size. Those that it has in a lower resolution are read from
    /// its artwork again; the user is told which ones can't be had. Without layered artwork on disk nothing gets coarser.
    Task<> reloadLayersAtResolution(EditorSession& session, int factor);

    /// Whether the document's artwork still has all its pictures.
    Task<bool> isAllInArtwork(EditorSession& session);

private:
    Task<> load(EditorSession& session, QString path, AutosaveFile recovery);
    Task<QStringList> install(EditorSession& session, ProjectBundle bundle);
    Task<> mendPictures(EditorSession& session);
    Task<> fillFromArtwork(EditorSession& session, QString path, std::vector<WantedPicture> wanted);
    Task<> takeFromArtwork(EditorSession& session, QString path, int factor, std::vector<WantedPicture> wanted);
    void tellCoarse(const QString& path, const QString& names);
    void tellDamage(EditorSession& session, const QStringList& leftOut = {});

    const ProjectSections& sections_;
    const EngineWorkerService& workers_;
    const PreferencesStore& preferences_;
    NoticeCentre* const notices_;
};

}  // namespace quillo
