/*
 * Exercises the C exports for crash reports and simple values from the caller's side. The crash
 * test provokes a crash in a child process and reads the report it left from the parent, and the
 * other test sends texts and numbers across and frees what it was given.
 */
#include <filesystem>
#include <fstream>
#include <string>

#include <gmock/gmock.h>
#include <unistd.h>

#include "native/rigbridge.h"

namespace {

TEST(CrashExports, ACrashIsNamedInTheFolderOfThatPath) {
    EXPECT_EQ(Crash_InstallHandler(nullptr), 0);
    // The non-ASCII letter, the apostrophe and the space check that the UTF-16 path arrives
    // intact. The process id keeps test processes that run at once out of each other's folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() /
        (u"Zoë's crashes " + std::filesystem::path(std::to_string(getpid())).u16string());
    const std::u16string path = folder.u16string();
    for (const auto& [kind, name] :
         {std::pair(0, "EXCEPTION_ACCESS_VIOLATION (0xC0000005) at "), {1, "CRT_ABORT (0xE0000A01) at "}}) {
        // The handler is installed within the death statement, so it lives in the child and the
        // test process keeps its own.
        EXPECT_DEATH(
            {
                Crash_InstallHandler(reinterpret_cast<const std::uint16_t*>(path.c_str()));
                Crash_ForTesting(kind);
            },
            "");
        std::string line;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ".txt") std::getline(std::ifstream(entry.path()), line);
        EXPECT_THAT(line, testing::StartsWith(name));
        // Without this, the next round could read the report of the round before.
        std::filesystem::remove_all(folder);
    }
}

TEST(CrashExports, TextsAndNumbersCrossTheBoundary) {
    char* greeting = get_greetingFFI();
    EXPECT_EQ(std::string(greeting).size(), 14);
    free_stringFFI(greeting);
    free_stringFFI(nullptr);
    // The sum is taken unsigned, so 2147483647 + 1 wraps to 2147483648, which reads as -2147483648
    // when signed.
    EXPECT_EQ(intAddFFI(2147483647, 1), -2147483648);

    // Starts at 1 so that the 0 expected below must have been written by the call.
    std::int32_t ok = 1;
    const std::uint8_t noModel[] = {1, 2, 3};
    char* reason = Blob_DumpText(noModel, sizeof noModel, &ok);
    EXPECT_STREQ(reason, "not a runtime blob (too short)");
    EXPECT_EQ(ok, 0);
    free_stringFFI(reason);
}

}  // namespace
