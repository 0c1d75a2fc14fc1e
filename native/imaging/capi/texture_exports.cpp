// The calls that publish frames for other programs.
#include <exception>
#include <memory>

#include "native/imaging/texture/spout_sender_state.h"
#include "native/imaging/texture/texture_output.h"
#include "native/rigbridge.h"

using namespace Vantor::Texture;

namespace {

// Null while nothing is being published; the calls below take that as the stopped state.
std::unique_ptr<SpoutSenderState> sender;

}  // namespace

int32_t Spout_Start(const char* name) {
    // A second start succeeds but keeps the running sender and its name.
    if (sender) return 1;
    try {
        // The callback shares the output, which therefore outlives this function. If the
        // constructor throws, sender is still null and a later start can try again.
        const auto output = std::make_shared<TextureOutput>(name && *name ? name : "vantor");
        sender = std::make_unique<SpoutSenderState>([output](const SpoutFrame& frame) { output->send(frame); });
        return 1;
    } catch (const std::exception&) {
        return 0;  // the output's log tells why
    }
}

uint8_t* Spout_BeginFrame(int32_t width, int32_t height) {
    return sender ? sender->beginFrame(width, height) : nullptr;
}

int32_t Spout_EndFrame() { return sender && sender->endFrame(); }

int32_t Spout_IsRunning() { return sender != nullptr; }

void Spout_Stop() { sender.reset(); }
