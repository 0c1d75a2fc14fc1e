#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "native/imaging/psd/file_bytes.h"

struct z_stream_s;

namespace Vantor::Psd {

// How the samples of a channel lie in the file.
struct ChannelFormat {
    std::int32_t width = 0;
    std::int32_t height = 0;
    int bytesPerSample = 1;
    bool isLargeFile = false;  // PSB: row lengths take four bytes in place of two
};

// The samples of one channel, unpacked row by row from the top.
class ChannelRows {
public:
    // `stored` is all that the file holds for the channel. Throws when that cannot be enough to fill the format,
    // so memory for the samples may be taken afterwards.
    ChannelRows(ByteReader stored, const ChannelFormat& format);

    // Writes width * bytesPerSample bytes; samples of several bytes keep the file's byte order.
    // Throws when the stored bytes are damaged.
    void next(std::uint8_t* row);

    // All rows that were not read yet.
    std::vector<std::uint8_t> rest();

private:
    enum class Packing : std::uint16_t { Raw, RunLength, Zip, ZipWithPrediction };
    struct EndInflate {
        void operator()(z_stream_s* stream) const;
    };

    void inflateRow(std::uint8_t* row);
    void undoPrediction(std::uint8_t* row);

    ByteReader stored_;
    ByteReader rowLengths_;
    std::size_t rowSize_;
    std::int32_t rowsLeft_;
    int bytesPerSample_;
    bool isLargeFile_;
    Packing packing_;

    std::unique_ptr<z_stream_s, EndInflate> inflate_;
    std::vector<std::uint8_t> inflated_;  // unpacked in larger pieces than rows, which is much faster
    std::size_t inflatedNext_ = 0;
};

}  // namespace Vantor::Psd
