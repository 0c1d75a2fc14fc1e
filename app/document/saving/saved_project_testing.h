/*
 * Gives each test its own folder, database and artwork, with an opener, a loader and a saver that
 * work on them. The helpers run the asynchronous calls to their end, so a test reads as a
 * sequence: openArtwork(), save(), autosave(), then crash() and recover() for what a killed studio
 * leaves. A session needs artwork and a saved path before autosave() writes anything.
 */
#pragma once

#include <QCoroTask>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/open/artwork_opener.h"
#include "app/document/open/document_session_testing.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/project/project_records.h"
#include "app/document/saving/project_loader.h"
#include "app/document/saving/project_saver.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/files/bundle/project_sections.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace quillo {

/// What opens and saves documents, artwork of two layers, and a place for its project.
struct SavedProjectTest : testing::Test {
    SavedProjectTest() {
        // The members are already constructed here and refer to this database and these sections,
        // which are only filled now. No document may be opened or saved before that.
        migrateAppDatabase(database);
        addRecordSections(sections);
        writeArtwork({Vantor::Psd::solidLayer("face", {0, 0, 64, 64}, 200, 0, 0),
                      Vantor::Psd::solidLayer("mouth", {8, 8, 40, 40}, 0, 0, 200)});
    }
    /// From the bottommost layer.
    void writeArtwork(std::vector<Vantor::Psd::TestLayer> layers) {
        Vantor::Psd::TestFile file{.width = 80, .height = 80};
        file.layers = std::move(layers);
        const Vantor::Psd::Bytes bytes = file.bytes();
        writeFileReplacing(artwork, QByteArrayView(bytes.data(), qsizetype(bytes.size())));
    }

    static DocumentFileState& filesOf(TestDocumentSession& session) {
        return session.parts.document.part<DocumentFileState>();
    }
    /// The width in pixels of each layer, from the topmost one; 0 for a layer without pixels.
    static std::vector<int> pixelWidths(TestDocumentSession& session) {
        std::vector<int> widths;
        for (const ImageLayer* layer : pixelLayers(session.parts.document.layers.document()->rootLayers)) {
            const LayerPixelRecordPtr record = session.parts.pixels.get(layer->id);
            widths.push_back(record ? record->width() : 0);
        }
        return widths;
    }
    bool openArtwork(TestDocumentSession& session) { return valueOf(opener.openPsdDocument(session, artwork)); }
    bool load(TestDocumentSession& session) { return valueOf(loader.loadProject(session, project)); }
    /// The project's youngest autosave, as after a crash.
    bool recover(TestDocumentSession& session) {
        // Expects crash() to have been called for the session that wrote the autosave, as those of
        // a running studio aren't given. With none left this is false and nothing is loaded.
        const std::vector<AutosaveFile> left = takeLeftAutosaves(project);
        return !left.empty() && valueOf(loader.loadProject(session, project, left[0]));
    }
    void save(TestDocumentSession& session) { finish(saver.saveDocumentToPath(session, project)); }
    void autosave(TestDocumentSession& session) {
        // Stands for an edit. autosaveDocument() itself only asks for a path and a document, not
        // whether anything changed; its answer is dropped here, so a test without a saved project
        // would go on with no autosave.
        filesOf(session).markModified();
        finish(saver.autosaveDocument(session));
    }

    /// What a studio that was killed no longer holds.
    static void crash(TestDocumentSession& session) { filesOf(session).autosave = {}; }

    // Declared first and so destroyed last: the folder is deleted with its files only after
    // everything that may use them. The order below matters in the same way, since later members
    // hold references to earlier ones.
    QTemporaryDir folder;
    const QString artwork = folder.filePath(QStringLiteral("face.psd"));
    const QString project = folder.filePath(QStringLiteral("face.qilproject"));

    // Lives in memory, so tests neither see each other's settings nor leave any behind.
    AppDatabase database{QStringLiteral(":memory:")};
    PreferencesStore preferences{database};
    NoticeCentre notices;
    EngineWorkerService workers{builtEnginePath()};
    ProjectSections sections;
    ArtworkOpener opener{workers, preferences, &notices};
    ProjectLoader loader{sections, workers, preferences, &notices};
    // Without a cover renderer prepareCover() and renderProjectCover() return at once, so saving
    // needs no painting and the files have no cover.
    ProjectSaver saver{sections, nullptr};
};

}  // namespace quillo
