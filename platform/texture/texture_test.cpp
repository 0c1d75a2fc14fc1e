// Senders and receivers in several processes.
#include <csignal>
#include <cstdio>
#include <fstream>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include "platform/texture/runtime_folder_testing.h"
#include "platform/texture/texture_receiver.h"
#include "platform/texture/texture_registry.h"
#include "platform/texture/texture_sender.h"

namespace quillo::platform {

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

class Texture : public testing::Test {
protected:
    static void sendPlain(TextureSender& sender, int width, int height, std::uint8_t value) {
        sender.send(std::vector<std::uint8_t>(static_cast<std::size_t>(width * height * 4), value).data(), width,
                    height);
    }

    // Made before the test body runs and gone after its senders, so the registry lies in this
    // test's own folder, for child processes too, as they inherit the environment.
    const OwnRuntimeFolder folder;
};

std::string outputOf(const std::string& arguments) {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../bin/texture_receiver";
    // Error output is joined in, so that tests can compare messages too.
    FILE* pipe = popen(("'" + program.string() + "' " + arguments + " 2>&1").c_str(), "r");
    std::string output;
    for (int byte = 0; (byte = std::fgetc(pipe)) != EOF;) output += static_cast<char>(byte);
    pclose(pipe);
    return output;
}

TEST_F(Texture, AnotherProgramShowsTheNewestFrame) {
    TextureSender sender("my / stage");
    sendPlain(sender, 3, 1, 9);
    const std::uint8_t pixels[] = {10, 20, 30, 255, 100, 50, 0, 128, 0, 0, 0, 0};
    sender.send(pixels, 1, 3);
    EXPECT_EQ(outputOf(""), "my / stage\n");
    // The program divides by alpha: 100 becomes (100 * 255 + 64) / 128 = 199, which is c7, and 50
    // becomes 100. Pixels with alpha 255 or 0 stay as they are.
    const std::string shown{10, 20, 30, '\xff', '\xc7', 100, 0, '\x80', 0, 0, 0, 0};
    EXPECT_EQ(outputOf("'my / stage' 1"),
              "P7\nWIDTH 1\nHEIGHT 3\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n" + shown);
    EXPECT_EQ(outputOf("other"), "texture_receiver: nobody sends as other\n");
}

TEST_F(Texture, ReceiversFollowEverySizeUntilTheSenderEnds) {
    auto sender = std::make_unique<TextureSender>("vantor");
    TextureReceiver receiver("vantor");
    TextureFrame frame;
    EXPECT_FALSE(receiver.receive(frame));
    // The frames have 4, 60000, 5 and 60200 pixels, so the memory grows for each but the third,
    // which fits into the room at hand.
    for (const auto& [width, height] : {std::pair(2, 2), {300, 200}, {1, 5}, {301, 200}}) {
        sendPlain(*sender, width, height, static_cast<std::uint8_t>(height));
        ASSERT_TRUE(receiver.receive(frame));
        EXPECT_EQ(std::pair(frame.width, frame.height), std::pair(width, height));
        EXPECT_EQ(frame.rgba.size(), static_cast<std::size_t>(width * height * 4));
        EXPECT_THAT(frame.rgba, Each(height));
        EXPECT_FALSE(receiver.receive(frame));
    }
    EXPECT_EQ(frame.number, 4);
    sendPlain(*sender, 1, 1, 7);
    EXPECT_TRUE(receiver.isSenderAlive());
    sender.reset();
    EXPECT_FALSE(receiver.isSenderAlive());
    // The name is gone, but the receiver's descriptor and mapping keep the memory, so the last
    // frame can still be read.
    EXPECT_TRUE(receiver.receive(frame));
    EXPECT_THAT(frame.rgba, ElementsAre(7, 7, 7, 7));
    EXPECT_THAT(textureSenders(), IsEmpty());
}

TEST_F(Texture, AFrameIsNeverMixedFromTwo) {
    TextureSender sender("vantor");
    // Declared after the sender, so it is stopped and joined before the sender goes, also when an
    // assertion leaves the test early.
    std::jthread sending([&](const std::stop_token& stop) {
        for (int i = 0; !stop.stop_requested(); ++i)
            sendPlain(sender, 100 + i % 200, 100, static_cast<std::uint8_t>(i));
    });
    TextureReceiver receiver("vantor");
    TextureFrame frame;
    for (int received = 0; received < 300;) {
        if (!receiver.receive(frame)) continue;
        ++received;
        ASSERT_EQ(frame.rgba, std::vector<std::uint8_t>(frame.rgba.size(), frame.rgba[0]));
        // Frame n was sent with i = n - 1: frame 201 has i = 200 and is 100 wide again. A size
        // taken from another frame would show here.
        ASSERT_EQ(frame.width, 100 + static_cast<int>((frame.number - 1) % 200));
    }
}

TEST_F(Texture, ANameIsFreeAgainWhenItsSenderIsKilled) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        const TextureSender sender("vantor");
        // Written once the sender is registered; the parent's read waits for it.
        EXPECT_EQ(write(ready[1], "", 1), 1);
        while (true) pause();
    }
    char byte = 1;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    // The memory's name begins with a slash. The registry is a temporary, so its lock is free
    // again for the senders below.
    const std::string memory = "/dev/shm" + TextureRegistry().senders().at(0).memory;
    EXPECT_TRUE(std::filesystem::exists(memory));
    EXPECT_EQ(TextureSender("vantor").name(), "vantor_1");
    const TextureReceiver receiver("vantor");

    kill(child, SIGKILL);
    // After this the system has closed the child's descriptors and so dropped its lock.
    waitpid(child, nullptr, 0);
    EXPECT_FALSE(receiver.isSenderAlive());
    EXPECT_EQ(TextureSender("vantor").name(), "vantor");
    EXPECT_FALSE(std::filesystem::exists(memory));
}

TEST_F(Texture, WithoutRoomTheFrameBeforeStays) {
    TextureSender sender("vantor");
    sendPlain(sender, 10, 10, 1);
    // Going over the file size limit would otherwise end the process by this signal instead of
    // failing the call.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Three frames of 10x10 take 88 + 3 * 100 * 4 = 1288 bytes; 200x200 needs 480088.
    const rlimit small{.rlim_cur = 100000, .rlim_max = before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_THROW(sendPlain(sender, 200, 200, 2), std::system_error);
    setrlimit(RLIMIT_FSIZE, &before);

    // Growing failed before any slot was touched, so frame 1 is still the newest and whole.
    TextureReceiver receiver("vantor");
    TextureFrame frame;
    EXPECT_TRUE(receiver.receive(frame));
    EXPECT_THAT(frame.rgba, Each(1));
    sendPlain(sender, 200, 200, 3);
    EXPECT_TRUE(receiver.receive(frame));
    EXPECT_THAT(frame.rgba, Each(3));
}

TEST_F(Texture, AFolderThatOthersMayWriteToIsRefused) {
    const auto open = folder.path / "vantor";
    std::filesystem::create_directory(open);
    // Set separately, because the umask cuts down the mode of a new directory.
    std::filesystem::permissions(open, std::filesystem::perms::all);
    EXPECT_THROW(TextureSender("vantor"), std::system_error);
}

}  // namespace

}  // namespace quillo::platform
