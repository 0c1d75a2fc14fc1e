// Lists the textures that programs publish, or writes the frames of one as PAM pictures.
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <exception>
#include <iostream>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "platform/texture/texture_receiver.h"

namespace {

using namespace quillo::platform;

// PAM wants the colours as they were before they were multiplied by alpha.
void divideByAlpha(std::vector<std::uint8_t>& rgba) {
    for (std::size_t i = 0; i < rgba.size(); i += 4) {
        const int alpha = rgba[i + 3];
        if (alpha == 0 || alpha == 255) continue;
        for (std::size_t c = i; c < i + 3; ++c)
            rgba[c] = static_cast<std::uint8_t>(std::min(255, (rgba[c] * 255 + alpha / 2) / alpha));
    }
}

void write(TextureFrame& frame) {
    divideByAlpha(frame.rgba);
    std::cout << "P7\nWIDTH " << frame.width << "\nHEIGHT " << frame.height
              << "\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n";
    std::cout.write(reinterpret_cast<const char*>(frame.rgba.data()), static_cast<std::streamsize>(frame.rgba.size()));
    std::cout.flush();
}

// Ends after so many frames, or with the sender or the reader of the output.
void writeFrames(const std::string& name, long count) {
    TextureReceiver receiver(name);
    TextureFrame frame;
    for (bool isAlive = true; isAlive && count > 0 && std::cout;) {
        isAlive = receiver.isSenderAlive();  // asked first, so that its last frame isn't missed
        if (receiver.receive(frame)) {
            write(frame);
            --count;
        } else {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    }
}

}  // namespace

int main(int count, char** arguments) {
    try {
        if (count < 2) {
            for (const std::string& name : textureSenders()) std::cout << name << '\n';
        } else {
            writeFrames(arguments[1], count > 2 ? std::atol(arguments[2]) : std::numeric_limits<long>::max());
        }
    } catch (const std::exception& error) {
        std::cerr << "texture_receiver: " << error.what() << '\n';
        return 1;
    }
}
