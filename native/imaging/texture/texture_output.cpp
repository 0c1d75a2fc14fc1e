/*
 * Offers a texture under a name and passes frames to it, logging changes of state rather than
 * every failure. Errors are noted and then thrown on, so the caller still learns of each one.
 */
#include "native/imaging/texture/texture_output.h"

#include <exception>
#include <iostream>

#include "native/imaging/texture/spout_sender_state.h"
#include "platform/texture/runtime_folder.h"

namespace Vantor::Texture {

TextureOutput::TextureOutput(const std::string& name) {
    try {
        // Opened before the sender is made, so that a failure there reaches the log; note falls
        // back to stderr when the file did not open.
        log_.open(quillo::platform::runtimeFolder() / "vantor_spout.log");
        sender_.emplace(name);
        note("sending as " + sender_->name());
    } catch (const std::exception& error) {
        note("cannot send as " + name + ": " + error.what());
        throw;
    }
}

void TextureOutput::send(const SpoutFrame& frame) {
    try {
        sender_->send(frame.pixels.data(), frame.width, frame.height);
        if (!failure_.empty()) note("frames are sent again");
        failure_.clear();
    } catch (const std::exception& error) {
        // Frames come thirty times a second: one line for each kind of trouble.
        if (failure_ != error.what()) note(std::string("a frame was not sent: ") + error.what());
        // Errors A, A, B give two lines; a success in between clears the text, so A is noted anew.
        failure_ = error.what();
        throw;
    }
}

void TextureOutput::note(const std::string& line) {
    (log_.is_open() ? log_ : std::cerr) << "[Spout] " << line << std::endl;
}

}  // namespace Vantor::Texture
