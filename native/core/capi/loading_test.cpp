/*
 * Checks loading through the exported C functions, with real files and with a live engine. The
 * first test writes damaged variants of one sample rig to a folder of its own and compares status
 * and error text for each, then loads the intact rig. The second strips pictures and bases from
 * the rig, gives the bases to an engine, and looks at which layers get one back. Both read their
 * results through the query functions, so they cover the path from bytes to answers.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "native/core/engine/live_engine.h"
#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {
namespace {

using testing::EndsWith;
using testing::StartsWith;

using Bytes = std::vector<std::uint8_t>;

// Gives each test a fresh folder and removes it with all its files, also when an assertion ends
// the test early.
class ModelFolder : public testing::Test {
protected:
    ModelFolder() {
        std::string pattern = std::filesystem::temp_directory_path() / "loading-XXXXXX";
        // mkdtemp replaces the six X's in place, so the pattern has to be a writable string.
        folder = ::mkdtemp(pattern.data());
    }
    ~ModelFolder() override { std::filesystem::remove_all(folder); }

    std::string write(const std::string& name, const Bytes& bytes) const {
        const std::string path = folder / name;
        // The temporary stream closes here, so the file is complete when the path is returned.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        return path;
    }

    std::filesystem::path folder;
};

TEST_F(ModelFolder, TellsWhyAFileIsRefused) {
    ModelData torn = sampleRig();
    // The file itself stays well formed, but a pose set now names a layer the rig lacks. This
    // reaches the checks that come after the header.
    torn.poseSets[0].layer = 99;
    Bytes notOurs = modelFile(sampleRig()), tooNew = notOurs;
    // Byte 0 belongs to the magic and byte 8 to the version, which is why the expected message
    // says "version 99".
    notOurs[0] = 'X';
    tooNew[8] = 99;

    struct Case {
        std::string path;
        std::int32_t status;
        std::string reason;
    };
    const std::string missing = folder / "missing";
    const Case cases[] = {
        {"", kCoreBadArgument, "bad argument: no path"},
        {missing, kCoreBadArgument, "cannot read " + missing},
        {folder, kCoreBadArgument, "cannot read " + folder.string()},
        {write("empty", {}), kCoreBadArgument, "bad argument: no bytes"},
        {write("short", {1, 2, 3}), kCoreNoModelFile, "not a runtime blob (too short)"},
        {write("not-ours", notOurs), kCoreNoModelFile, "not a runtime blob (bad magic)"},
        {write("too-new", tooNew), kCoreFailed, "runtime blob version 99 is not supported"},
        {write("torn", modelFile(torn)), kCoreFailed, "pose keyframes name a layer the file does not carry"},
    };
    for (const Case& refused : cases) {
        std::int32_t status = -1;
        EXPECT_EQ(Core_LoadFromFile(refused.path.c_str(), &status), nullptr);
        EXPECT_EQ(status, refused.status) << refused.reason;
        EXPECT_THAT(Core_LastError(nullptr), StartsWith("vantor_core: "));
        EXPECT_THAT(Core_LastError(nullptr), EndsWith(refused.reason));
    }
    // The refusals above were recorded on the main thread. A new thread must see an empty text,
    // since errors are kept per thread.
    std::thread([] { EXPECT_STREQ(Core_LastError(nullptr), ""); }).join();

    std::int32_t status = -1;
    CoreModel* const model = Core_LoadFromFile(write("rig", modelFile(sampleRig())).c_str(), &status);
    ASSERT_NE(model, nullptr);
    EXPECT_EQ(status, kCoreOk);
    EXPECT_STREQ(Core_LastError(model), "");
    EXPECT_EQ(Core_LayerCount(model), 6);
    Core_Unload(model);
    Core_Unload(nullptr);
}

// While a document is edited, its model brings neither pictures nor bases.
TEST(LiveLoad, TakesBasesAndPicturesFromTheHost) {
    ModelData rig = sampleRig();
    const ModelData whole = rig;
    LiveEngine engine;
    for (LayerRecord& layer : rig.layers) {
        // The engine takes its copy under the layer's id before the record's basis is cleared
        // below. The other way round it would receive nothing.
        engine.bases[layer.id].assign(layer.rest.data(), layer.vertexCount(), layer.basis.data(),
                                      layer.cageNodeCount());
        layer.texture.clear();
        layer.basis.clear();
    }
    rig.layers[0].texW = 0;                                 // without a picture
    // Six floats are three cage nodes, so nodeRegion shrinks to three as well and the file stays
    // consistent. The engine's basis still has the old node count and must not be used.
    rig.layers[3].cageRest.resize(6);                       // the engine's basis is for another cage
    rig.layers[3].nodeRegion.resize(3);
    rig.layers[4].basis.assign(36, 0.5f);                   // brings its own
    const Bytes file = modelFile(rig);

    // Layer 3 is left out on purpose, and 77 exists nowhere: an unknown id must not make the load
    // fail.
    const std::int32_t layers[] = {1, 2, 4, 5, 6, 77};
    std::int32_t status = -1, nodes = 0, vertices = 0, drawn = 0;
    CoreModel* const model = Engine_LoadLiveModel(&engine, file.data(), file.size(), layers, 6, &status);
    ASSERT_NE(model, nullptr) << Core_LastError(nullptr);
    const float* basis = Core_LayerBasis(model, 2, &nodes, &vertices);
    ASSERT_NE(basis, nullptr);
    // Index 1 holds layer 2. The basis must come back from the engine value for value, as the file
    // no longer has it.
    EXPECT_EQ(std::vector<float>(basis, basis + nodes * vertices), whole.layers[1].basis);
    EXPECT_EQ(Core_LayerBasis(model, 3, &nodes, &vertices), nullptr);  // not asked for
    EXPECT_EQ(Core_LayerBasis(model, 4, &nodes, &vertices), nullptr);
    // Layer 5 was asked for as well, but the basis in the file wins over the engine's.
    EXPECT_EQ(*Core_LayerBasis(model, 5, &nodes, &vertices), 0.5f);
    const std::int32_t* order = Core_DrawOrder(model, &drawn);
    // Only layer 1, whose texture width is 0, drops out. Layers 3 and 4 are drawn although they
    // have no basis.
    EXPECT_THAT(std::vector(order, order + drawn), testing::ElementsAre(2, 3, 4, 5, 6));
    Core_Unload(model);

    const std::string before = Core_LastError(nullptr);
    EXPECT_EQ(Engine_LoadLiveModel(nullptr, file.data(), file.size(), layers, 6, &status), nullptr);
    EXPECT_EQ(status, kCoreBadArgument);
    EXPECT_EQ(Core_LastError(nullptr), before);

    // With no list the count of 3 is not looked at, and an empty set comes back.
    LiveBases* const none = Engine_CopyLiveBases(&engine, nullptr, 3);
    ASSERT_NE(none, nullptr);
    CoreModel* const bare = Core_LoadLiveModel(file.data(), file.size(), none, nullptr);
    EXPECT_EQ(Core_LayerBasis(bare, 2, &nodes, &vertices), nullptr);
    // The bases are freed before the model that was loaded with them, so the two have separate
    // lifetimes.
    LiveBasesFree(none);
    LiveBasesFree(nullptr);
    Core_Unload(bare);
}

}  // namespace
}  // namespace Vantor::Core
