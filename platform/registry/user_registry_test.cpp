/*
 * Runs the registry on files in temporary folders, then follows an association from the registry
 * to what Qt's MIME database says about a file name. The last test needs update-mime-database on
 * the machine.
 */
#include "platform/registry/user_registry.h"

#include <QFile>
#include <QMimeDatabase>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "platform/registry/file_kinds.h"

namespace quillo::platform {

using testing::ElementsAre;

TEST(UserRegistry, KeepsTextsByKeyAndNameAndDeletesWholeTrees) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("new folder/registry.json");
    UserRegistry registry(file);
    EXPECT_EQ(registry.readRegistryString("A"), std::nullopt);
    // Deleting what isn't there must not bring the file into being.
    registry.deleteRegistryTree("A");
    EXPECT_FALSE(QFile::exists(file));

    registry.writeRegistryString("A", "", "default");
    registry.writeRegistryString("A", "Name", "日本語");
    registry.writeRegistryString("A\\below", "", "1");
    // AB begins like A but lies beside it, not below, so it has to survive the deletion of A.
    registry.writeRegistryString("AB", "", "2");
    EXPECT_EQ(registry.readRegistryString("A"), "default");
    // A second object on the same file sees the value, since objects hold nothing but the path.
    EXPECT_EQ(UserRegistry(file).readRegistryString("A", "Name"), "日本語");
    EXPECT_THAT(registry.childKeys("A"), ElementsAre("below"));

    registry.deleteRegistryTree("A");
    EXPECT_EQ(registry.readRegistryString("A"), std::nullopt);
    EXPECT_EQ(registry.readRegistryString("A\\below"), std::nullopt);
    EXPECT_EQ(registry.readRegistryString("AB"), "2");
}

TEST(UserRegistry, GivesNoneForWhatIsNoTextAndStartsAnewOverADamagedFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("registry.json");
    // First a number where a text belongs, then JSON that breaks off. Both read as none and can be
    // written over.
    for (const char* content : {R"({"A": {"": 12}})", "{\"A\": {"}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        UserRegistry registry(path);
        EXPECT_EQ(registry.readRegistryString("A"), std::nullopt);
        registry.writeRegistryString("A", "", "text");
        EXPECT_EQ(registry.readRegistryString("A"), "text");
    }
}

TEST(FileKinds, TheDesktopNamesFilesAsTheRegistrySays) {
    const QTemporaryDir folder;
    // GenericDataLocation follows this variable, so the package and the database land in the
    // temporary folder and the user's own stay untouched.
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    UserRegistry registry(folder.filePath("registry.json"));
    // The angle brackets and the ampersand have to come back unchanged, which they only do if the
    // package escapes them.
    registry.writeRegistryString("Software\\Classes\\Test.Sketch", "FriendlyTypeName", "Skizze <1> & mehr");
    registry.writeRegistryString("Software\\Classes\\.tstsketch", "", "Test.Sketch");
    notifyAssociationsChanged(registry);

    // Matched by the extension alone, so the file need not exist.
    const QMimeType type = QMimeDatabase().mimeTypeForFile("face.tstsketch", QMimeDatabase::MatchExtension);
    EXPECT_EQ(type.name(), "application/x-test-sketch");
    EXPECT_EQ(type.comment(), "Skizze <1> & mehr");

    // Takes the extension and its kind away together; with no kinds left, the package has to go.
    registry.deleteRegistryTree("Software\\Classes");
    notifyAssociationsChanged(registry);
    EXPECT_FALSE(QFile::exists(folder.filePath("mime/packages/quillo-studio.xml")));
    qunsetenv("XDG_DATA_HOME");
}

}  // namespace quillo::platform
