#pragma once

#include <stdexcept>

#include <QByteArray>

namespace quillo {

class DepthPngError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct DepthPixels {
    int width = 0;
    int height = 0;
    QByteArray rgba{};  // rows from top to bottom
};

/// Decodes a PNG with 8 bits a sample, without palette or interlacing. Throws DepthPngError for anything else.
DepthPixels decodeDepthPng(QByteArrayView png);

}  // namespace quillo
