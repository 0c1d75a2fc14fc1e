// Damages whole files on purpose. Reading past a buffer shows in a sanitized build; how much memory a
// parse takes is counted here.

#include <algorithm>
#include <memory>

#include <gtest/gtest.h>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/parse_blob.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/core/testing/memory_use_testing.h"

namespace Vantor::Core {
namespace {

// Parses a copy that ends exactly where the file does, and returns whether it was accepted.
bool survives(const std::vector<std::uint8_t>& file, std::size_t size) {
    const std::unique_ptr<std::uint8_t[]> bytes(new std::uint8_t[std::max<std::size_t>(size, 1)]);
    std::copy_n(file.begin(), size, bytes.get());
    const std::size_t before = memoryNow;
    memoryPeak = before;
    ModelData model;
    std::string error;
    const bool accepted = parseBlob(bytes.get(), size, model, error);
    EXPECT_EQ(accepted, error.empty());
    // The smallest records take some tens of bytes in memory for one in the file.
    EXPECT_LT(memoryPeak - before, 40 * size + 4096);
    return accepted;
}

// Only clips and physics read differently in old files.
std::vector<std::uint8_t> clipsAndPhysics(std::uint32_t version) {
    ModelData rig;
    rig.clips = sampleRig().clips;
    rig.physics = sampleRig().physics;
    return modelFile(rig, version);
}

class DamagedFile : public testing::TestWithParam<std::vector<std::uint8_t>> {};

TEST_P(DamagedFile, endingAnywhere) {
    const std::vector<std::uint8_t>& file = GetParam();
    ASSERT_TRUE(survives(file, file.size()));
    for (std::size_t size = 0; size < file.size(); ++size) survives(file, size);
}

TEST_P(DamagedFile, withAnyByteChanged) {
    std::vector<std::uint8_t> file = GetParam();
    for (std::uint8_t& byte : file) {
        const std::uint8_t kept = byte;
        for (int flipped : {0x01, 0x7f, 0x80, 0xff}) {
            byte = static_cast<std::uint8_t>(kept ^ flipped);
            survives(file, file.size());
            if (HasFailure()) return;
        }
        byte = kept;
    }
}

INSTANTIATE_TEST_SUITE_P(Files, DamagedFile,
                         testing::Values(modelFile(sampleRig()), clipsAndPhysics(1), clipsAndPhysics(2),
                                         clipsAndPhysics(3), clipsAndPhysics(4)),
                         [](const auto& info) { return std::to_string(info.index); });

}  // namespace
}  // namespace Vantor::Core
