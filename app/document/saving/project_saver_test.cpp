/*
 * Saves, autosaves and reloads real files in a temporary folder through the fixture's saver and
 * loader, then checks the session's file state and what lies on disk. Some tests hold a write or
 * an upload open to see what happens when things overlap.
 */
#include "app/document/saving/project_saver.h"

#include <QCoroFuture>
#include <QPromise>

#include "app/base/task_testing.h"
#include "app/document/saving/saved_project_testing.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

using ProjectSaverTest = SavedProjectTest;

TEST_F(ProjectSaverTest, WritesTheRigAtRestAndGivesItBack) {
    TestDocumentSession session;
    // Filled by a section of the project that writes nothing of use but notes the session's state,
    // which shows the middle of a save and not just its end.
    std::vector<bool> seen;
    sections.add({.key = "spy",
                  .write =
                      [&](DocumentState&) {
                          seen.push_back(session.isAtRest);
                          return Json();
                      },
                  .read = [](DocumentState&, const Json&) {}});
    ASSERT_TRUE(openArtwork(session));
    save(session);
    EXPECT_FALSE(session.isAtRest);
    autosave(session);
    EXPECT_FALSE(session.isAtRest);
    // One entry from the save and one from the autosave: each wrote the sections once, at rest.
    EXPECT_EQ(seen, (std::vector{true, true}));
}

TEST_F(ProjectSaverTest, BeginsAnEmptyProject) {
    TestDocumentSession old, session, next;
    ASSERT_TRUE(openArtwork(old));
    save(old);
    autosave(old);
    // The session lets go of its autosave but the file stays, as something that the new project
    // must clear away.
    crash(old);

    // The folder doesn't exist, so the write fails. The session must come out unchanged, as the
    // next call uses it again.
    const QString missing = folder.filePath(QStringLiteral("missing/new.qilproject"));
    EXPECT_NE(failureOf(saver.saveEmptyProject(session, missing)), "");
    EXPECT_EQ(filesOf(session).path(), QString());

    finish(saver.saveEmptyProject(session, project));
    EXPECT_FALSE(QFile::exists(autosavePathOf(project))) << "it was of the project that had this place";
    EXPECT_EQ(filesOf(session).path(), project);
    EXPECT_FALSE(filesOf(session).isModified());
    EXPECT_FALSE(session.isLoading());
    const ZipReader archive = ZipReader::openFile(project);
    std::vector<std::string> parts;
    for (const auto& [name, entry] : archive.entries()) parts.push_back(name.toStdString());
    // Without layers and a cover renderer the file has neither pictures nor a cover.
    EXPECT_THAT(parts, testing::ElementsAre("qilproject", "rig/cages.json", "mocap/calibration.json", "project.json"));
    ASSERT_TRUE(load(next));
    EXPECT_FALSE(next.parts.document.layers.document());
    EXPECT_EQ(filesOf(next).projectId, filesOf(session).projectId);

    ASSERT_TRUE(openArtwork(next));
    EXPECT_EQ(filesOf(next).path(), project) << "the artwork begins that project";
    // Refused before a turn is taken, so the file at `project` isn't touched.
    EXPECT_NE(failureOf(saver.saveEmptyProject(next, project)), "") << "its layers would be lost";
}

TEST_F(ProjectSaverTest, ADocumentSavedElsewhereMeanwhileStillNeedsItsAutosave) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const QString copy = folder.filePath(QStringLiteral("copy.qilproject"));
    Task<> saving = saver.saveDocumentToPath(session, copy);
    filesOf(session).markModified();
    // Asked for while the document still lies at `project`, so the two writes have different paths
    // and may overlap. Whichever ends first, an autosave beside `project` must not count for the
    // document at `copy`.
    Task<bool> autosaving = saver.autosaveDocument(session);
    finish(std::move(saving));
    finish(std::move(autosaving));
    EXPECT_EQ(filesOf(session).path(), copy);
    EXPECT_TRUE(valueOf(filesOf(session).needsAutosave()));
}

TEST_F(ProjectSaverTest, WaitsForTheCloud) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    // Finished by hand below, so that the test decides when the cloud has the file.
    QPromise<void> upload;
    upload.start();
    bool isDone = false;
    saver.waitForUploads = [&]() -> Task<> {
        EXPECT_TRUE(QFile::exists(project));
        const QFuture<void> uploaded = upload.future();
        co_await uploaded;
        isDone = true;
    };
    Task<> saving = saver.saveAndWaitForSync(session, project);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !filesOf(session).path().isEmpty(); }));
    // The path shows that the file is written. The extra time lets a task that doesn't wait for
    // the upload give itself away.
    QTest::qWait(10);
    EXPECT_FALSE(isDone);
    upload.finish();
    finish(std::move(saving));
    EXPECT_TRUE(isDone);
}

}  // namespace quillo
