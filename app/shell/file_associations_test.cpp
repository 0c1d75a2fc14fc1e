/*
 * Checks registering and unregistering against a registry file in a temporary folder, counting the
 * notices in place of telling the desktop.
 */
#include "app/shell/file_associations.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace quillo {

class FileAssociations : public testing::Test {
protected:
    std::optional<QString> read(const QString& name, const QString& value = {}) const {
        return registry.readRegistryString("Software\\Classes\\" + name, value);
    }

    // The order of these members matters: the registry needs the folder's path, and the registrar
    // takes a copy of the registry. The tests rely on both copies seeing the same registry.json.
    QTemporaryDir folder;
    platform::UserRegistry registry{folder.filePath("registry.json")};
    int notices = 0;
    FileAssociationRegistrar registrar{registry, [this](const platform::UserRegistry&) { ++notices; }};
};

TEST_F(FileAssociations, RegistersOnceAndTakesOverExtensions) {
    registry.writeRegistryString("Software\\Classes\\.vclip", {}, "Other.Clip");
    EXPECT_TRUE(registrar.registerFileAssociations());
    EXPECT_EQ(read(".qilproject"), "Quillo.Project");
    EXPECT_EQ(read(".vclip"), "Quillo.Mocap");
    EXPECT_EQ(read("Quillo.Runtime"), read("Quillo.Runtime", "FriendlyTypeName"));
    EXPECT_EQ(notices, 1);

    EXPECT_FALSE(registrar.registerFileAssociations());
    EXPECT_EQ(notices, 1);

    // as after a change of the language
    registry.writeRegistryString("Software\\Classes\\Quillo.Project", {}, "Quillo プロジェクト");
    // One differing value, the kind's default name, is enough for a second notice.
    EXPECT_TRUE(registrar.registerFileAssociations());
    EXPECT_EQ(notices, 2);
}

TEST_F(FileAssociations, UnregisteringSparesWhatIsAnotherProgramsNow) {
    registrar.registerFileAssociations();
    registry.writeRegistryString("Software\\Classes\\.vntr", {}, "Other.Project");
    registrar.unregisterFileAssociations();
    EXPECT_EQ(read(".vntr"), "Other.Project");
    EXPECT_EQ(read(".qilproject"), std::nullopt);
    EXPECT_EQ(read("Quillo.Project"), std::nullopt);
    // One notice came from registering and one from unregistering, which notifies without checking
    // for changes.
    EXPECT_EQ(notices, 2);
}

}  // namespace quillo
