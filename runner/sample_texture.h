#pragma once

#include <cstdint>
#include <memory>

#include "platform/textures/texture_registrar.h"

namespace quillo {

/// One texture of a single colour, to try the textures' road with.
class MyTextureWin {
public:
    /// Borrows the registrar.
    explicit MyTextureWin(platform::TextureRegistrar& registrar) : registrar_(registrar) {}
    ~MyTextureWin() { Dispose(); }

    /// Takes the place of the texture it had.
    std::int64_t Create(std::uint32_t width, std::uint32_t height, std::uint8_t r, std::uint8_t g, std::uint8_t b);
    void SetColor(std::uint8_t r, std::uint8_t g, std::uint8_t b);
    void Dispose();

private:
    struct Picture;

    platform::TextureRegistrar& registrar_;
    std::shared_ptr<Picture> picture_;
    std::int64_t textureId_ = -1;
};

}  // namespace quillo
