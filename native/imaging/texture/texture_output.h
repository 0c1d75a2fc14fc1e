#pragma once

#include <fstream>
#include <optional>
#include <string>

#include "platform/texture/texture_sender.h"

namespace Vantor::Texture {

struct SpoutFrame;

/// A texture for other programs, and the log that tells what went wrong with it: "vantor_spout.log" in the runtime
/// folder, begun anew each time.
class TextureOutput {
public:
    /// Throws when the texture cannot be offered.
    explicit TextureOutput(const std::string& name);

    /// Throws when the frame was not sent.
    void send(const SpoutFrame& frame);

private:
    void note(const std::string& line);

    std::ofstream log_;
    std::optional<quillo::platform::TextureSender> sender_;
    std::string failure_;  // of the last frame; empty when it was sent
};

}  // namespace Vantor::Texture
