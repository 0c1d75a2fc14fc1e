/*
 * Runs the opener against real files in a temporary folder, an in-memory database and a session
 * without a view. One test follows a picture through to the document, its image, the selection and
 * the memory count; the other checks that a failed reading leaves the session as it was.
 */
#include "app/document/open/artwork_opener.h"

#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/document/open/document_memory.h"
#include "app/document/open/document_session_testing.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

struct ArtworkOpenerTest : testing::Test {
    // The members are built before this body runs, so the store already exists when the tables are
    // made.
    ArtworkOpenerTest() { migrateAppDatabase(database); }

    AppDatabase database{QStringLiteral(":memory:")};
    PreferencesStore preferences{database};
    NoticeCentre notices;
    EngineWorkerService workers{builtEnginePath()};
    // Borrows the members above it; declared after them, it is destroyed before them.
    ArtworkOpener opener{workers, preferences, &notices};
    TestDocumentSession session;
    QTemporaryDir folder;
};

}  // namespace

TEST_F(ArtworkOpenerTest, OpensAPictureAsOneLayer) {
    QImage picture(6, 4, QImage::Format_ARGB32);
    picture.fill(QColor(0, 0, 200));
    // Two dots show that only the last ending is cut from the layer's name.
    const QString path = folder.filePath(QStringLiteral("my.face.png"));
    ASSERT_TRUE(picture.save(path));
    ASSERT_TRUE(valueOf(opener.loadPictureAsDocument(session, path)));

    const EditorContext& context = session.context();
    const LayerDocument& document = *context.document.layers.document();
    EXPECT_EQ(QSize(document.width, document.height), QSize(6, 4));
    ASSERT_EQ(document.rootLayers.size(), 1u);
    EXPECT_EQ(document.rootLayers[0]->id, 1);
    EXPECT_EQ(document.rootLayers[0]->name, QStringLiteral("my.face"));
    // The corner farthest from the origin, so a picture cut short would be noticed.
    EXPECT_EQ(context.images.image(1)->pixelColor(5, 3), QColor(0, 0, 200));
    EXPECT_EQ(context.document.selection.firstId(), 1);
    EXPECT_EQ(context.document.part<DocumentFileState>().artworkPath, path);

    const std::vector<DocumentMemoryUse> uses = sampleDocumentMemory({&session});
    ASSERT_EQ(uses.size(), 1u);
    // Four bytes for each of the 24 pixels: 96.
    EXPECT_EQ(uses[0].textures, 6 * 4 * 4);
    EXPECT_GT(uses[0].pixels, 0);
    // Four corners with three pairs of 4-byte numbers are 96 bytes, and six 2-byte indices are 12:
    // 108 in all.
    EXPECT_EQ(uses[0].liveMeshes, 4 * 3 * 8 + 6 * 2) << "two triangles: places, texture and rest places";
}

TEST_F(ArtworkOpenerTest, KeepsTheDocumentWhenAPictureIsUnreadable) {
    // A width of 9 tells the old document from an empty session and from a new one.
    session.parts.document.layers.setDocument(LayerDocument{.width = 9, .height = 9});
    const QString path = folder.filePath(QStringLiteral("face.png"));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The name promises a picture but the bytes are none, so the reading fails before anything is
    // installed.
    file.write("no picture");
    file.close();
    EXPECT_FALSE(valueOf(opener.loadPictureAsDocument(session, path)));
    EXPECT_EQ(session.parts.document.layers.document()->width, 9);
    EXPECT_FALSE(session.isLoading());
    EXPECT_EQ(notices.notices().size(), 1u);
}

}  // namespace quillo
