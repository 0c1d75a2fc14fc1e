/*
 * Checks that display, project and runtime names come from the last path component, whichever
 * slash precedes it, without its final extension. A leading dot alone starts no extension, and the
 * artwork check ignores case.
 */
#include "app/document/project/file_names.h"

#include <gtest/gtest.h>

using namespace quillo;

TEST(FileNames, AreMadeFromTheStem) {
    const std::pair<const char*, const char*> cases[] = {
        {"C:\\art\\face.psd", "face"},     {"/x/.autosave", ".autosave"},
        {"archive.tar.gz", "archive.tar"}, {"notes", "notes"},
        {"old.dir/file", "file"},          {"", ""}};
    for (const auto& [path, name] : cases) EXPECT_EQ(displayNameOf(path), name);
    EXPECT_EQ(projectFileNameFor("C:\\art\\face.psd"), "face.qilproject");
    EXPECT_EQ(runtimeFileNameFor("D:/p/face.qilproject"), "face.qilruntime");
    EXPECT_TRUE(isLayeredArtworkPath("a.PSB"));
    EXPECT_FALSE(isLayeredArtworkPath("a.psd.png"));
}
