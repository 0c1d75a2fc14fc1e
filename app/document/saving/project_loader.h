#pragma once

#include <QString>

#include "app/base/task.h"

namespace quillo {

class EditorSession;
class EngineWorkerService;
class NoticeCentre;
class PreferencesStore;
class ProjectSections;
struct ProjectBundle;

/// Makes project files the documents of editing sessions. One for the whole app.
class ProjectLoader {
public:
    /// Borrows all of them; `notices` may be null.
    ProjectLoader(const ProjectSections& sections, const EngineWorkerService& workers,
                  const PreferencesStore& preferences, NoticeCentre* notices)
        : sections_(sections), workers_(workers), preferences_(preferences), notices_(notices) {}

    /// Opens the project at `path`, or in its place the autosave `recovery` that was made of it; the document then
    /// counts as modified. False when it could not be opened: the user was told, and the session is empty or as before.
    Task<bool> loadProject(EditorSession& session, QString path, QString recovery = {});

    /// Reads the pixels of the document's artwork again, at 1/`factor` of their size. Nothing happens without layered
    /// artwork on disk.
    Task<> reloadLayersAtResolution(EditorSession& session, int factor);

private:
    Task<> load(EditorSession& session, QString path, QString recovery);
    Task<> install(EditorSession& session, ProjectBundle bundle);

    const ProjectSections& sections_;
    const EngineWorkerService& workers_;
    const PreferencesStore& preferences_;
    NoticeCentre* const notices_;
};

}  // namespace quillo
