// Writes small PSD and PSB files for tests.
#pragma once

#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "native/imaging/psd/layer.h"

namespace Vantor::Psd {

using Bytes = std::vector<std::uint8_t>;

// The packings of the format, by their numbers.
enum TestPacking : std::uint16_t { kRaw, kRunLength, kZip, kZipWithPrediction };

// Collects bytes in the order of the calls. Every method returns the writer itself, so a record
// can be written as one chain that ends in `.bytes`.
class ByteWriter {
public:
    // Writes the high byte first, and as many bytes as the type has: a plain `number(0)` takes
    // four, so narrower fields must name their type. Negative values keep their two's complement
    // form, so -1 as 16 bits gives FF FF.
    template <std::integral Number>
    ByteWriter& number(Number value) {
        for (int shift = (sizeof(Number) - 1) * 8; shift >= 0; shift -= 8) {
            bytes.push_back(static_cast<std::uint8_t>(static_cast<std::uint64_t>(value) >> shift));
        }
        return *this;
    }
    // For the fields that have eight bytes in PSB files and four in PSD files.
    ByteWriter& length(std::uint64_t value, bool isLong) {
        return isLong ? number(value) : number(static_cast<std::uint32_t>(value));
    }
    ByteWriter& text(const std::string& letters) {
        bytes.insert(bytes.end(), letters.begin(), letters.end());
        return *this;
    }
    ByteWriter& add(const Bytes& more) {
        bytes.insert(bytes.end(), more.begin(), more.end());
        return *this;
    }
    // The file's order is top, left, bottom, right, unlike the order of the members in `Rect`.
    ByteWriter& rect(const Rect& rect) {
        return number(rect.top).number(rect.left).number(rect.bottom).number(rect.right);
    }

    Bytes bytes;
};

// A channel as files hold it: its packing's number, then the packed samples (high byte first).
inline Bytes packChannel(const Bytes& samples, std::int32_t width, std::int32_t height, int bytesPerSample,
                         TestPacking packing, bool isLargeFile) {
    ByteWriter writer;
    writer.number<std::uint16_t>(packing);
    const std::size_t rowSize = static_cast<std::size_t>(width) * bytesPerSample;
    if (packing == kRaw) return writer.add(samples).bytes;
    if (packing == kRunLength) {
        // The packed rows gather here while their sizes go to `writer`, because the table of all
        // sizes comes before the first row.
        ByteWriter runs;
        for (std::int32_t row = 0; row < height; ++row) {
            const std::size_t start = runs.bytes.size();
            const std::uint8_t* from = samples.data() + row * rowSize;
            const std::uint8_t* const end = from + rowSize;
            while (from != end) {
                // A piece covers at most 128 bytes and never crosses the end of its row.
                const std::uint8_t* const most = from + std::min<std::ptrdiff_t>(128, end - from);
                const std::uint8_t* next = std::find_if(from, most, [&](std::uint8_t byte) { return byte != *from; });
                if (next - from >= 3) {
                    // A run is 257 minus its length, then the byte: five times 7 gives 252, 7.
                    // Lengths of 3 to 128 give 254 down to 129, so they can't be mistaken for the
                    // literal counts of 0 to 127.
                    runs.number(static_cast<std::uint8_t>(257 - (next - from))).number(*from);
                } else {
                    while (next != most && !(most - next >= 3 && next[0] == next[1] && next[1] == next[2])) ++next;
                    // Literal bytes follow their count less one and stop before three equal bytes.
                    // 1 2 7 7 7 becomes 1, 1, 2 and then the run 254, 7.
                    runs.number(static_cast<std::uint8_t>(next - from - 1)).add(Bytes(from, next));
                }
                from = next;
            }
            const std::size_t size = runs.bytes.size() - start;
            if (isLargeFile) {
                writer.number(static_cast<std::uint32_t>(size));
            } else {
                writer.number(static_cast<std::uint16_t>(size));
            }
        }
        return writer.add(runs.bytes).bytes;
    }
    // Prediction changes the bytes in place, so it needs a copy. With `kZip` the loop doesn't run
    // and the samples are compressed as they are.
    Bytes plain = samples;
    for (std::int32_t row = 0; packing == kZipWithPrediction && row < height; ++row) {
        std::uint8_t* bytes = plain.data() + row * rowSize;
        if (bytesPerSample == 4) {
            // Puts the first bytes of all samples in the row first, then all second bytes and so
            // on. With a width of 2, byte 5 goes to 1 * 2 + 1 = 3. The row then gets the bytewise
            // differences below.
            for (std::size_t i = 0; i < rowSize; ++i) bytes[i % 4 * width + i / 4] = samples[row * rowSize + i];
        }
        if (bytesPerSample == 2) {
            // Goes from right to left so that the left neighbour still has its own value when it
            // is subtracted. 0x0102, 0x0105 becomes 0x0102, 0x0003.
            for (std::size_t i = rowSize - 2; i > 0; i -= 2) {
                const int step = (bytes[i] << 8 | bytes[i + 1]) - (bytes[i - 2] << 8 | bytes[i - 1]);
                bytes[i] = static_cast<std::uint8_t>(step >> 8);
                bytes[i + 1] = static_cast<std::uint8_t>(step);
            }
        } else {
            // Differences wrap around at 256: 10, 12, 11 becomes 10, 2, 255.
            for (std::size_t i = rowSize - 1; i > 0; --i) bytes[i] = static_cast<std::uint8_t>(bytes[i] - bytes[i - 1]);
        }
    }
    // `compressBound` gives room for the worst case; `compress2` then sets `size` to what it used,
    // and the buffer is cut to that.
    uLongf size = compressBound(plain.size());
    Bytes packed(size);
    compress2(packed.data(), &size, plain.data(), plain.size(), 6);
    packed.resize(size);
    return writer.add(packed).bytes;
}

// Samples are unpacked, row after row, and must fill the rectangle by which the channel is packed.
struct TestChannel {
    ChannelId id;
    Bytes samples;
};

// The helpers below fill the first three members by position, so their order matters.
struct TestLayer {
    std::string name;
    Rect rect;
    std::vector<TestChannel> channels;
    // Written without a length, so it must have exactly four letters, as must the keys in
    // `blocks`.
    std::string blendKey = "norm";
    std::uint8_t opacity = 255;
    bool isClipped = false;
    std::uint8_t flags = 0;  // 2: hidden
    Rect maskRect = {};      // of the channel `Mask`
    Bytes maskData = {};     // the mask record, without its length
    std::vector<std::pair<std::string, Bytes>> blocks = {};
};

// A layer of one colour.
inline TestLayer solidLayer(std::string name, const Rect& rect, std::uint8_t red, std::uint8_t green,
                            std::uint8_t blue, std::uint8_t alpha = 255) {
    // One byte per sample, which fits only 8 bits per channel.
    const std::size_t count = static_cast<std::size_t>(rect.width()) * rect.height();
    return {std::move(name),
            rect,
            {{ChannelId::Alpha, Bytes(count, alpha)},
             {ChannelId::Red, Bytes(count, red)},
             {ChannelId::Green, Bytes(count, green)},
             {ChannelId::Blue, Bytes(count, blue)}}};
}

// Layers run from the bottom up: a group's end, its layers, then the group itself.
inline TestLayer groupEnd() {
    TestLayer layer{"</Layer group>", {}, {}};
    layer.blocks = {{"lsct", ByteWriter().number(3).bytes}};
    return layer;
}

inline TestLayer group(std::string name, const std::string& blendKey = "pass") {
    TestLayer layer{std::move(name), {}, {}};
    // The group's blend mode stands in this block, while the record's own `blendKey` stays "norm".
    layer.blocks = {{"lsct", ByteWriter().number(1).text("8BIM" + blendKey).bytes}};
    return layer;
}

inline void addMask(TestLayer& layer, const Rect& rect, Bytes samples, std::uint8_t defaultColor,
                    std::uint8_t flags = 0, const Bytes& rest = {0, 0}) {
    layer.maskRect = rect;
    // With the default `rest` the record has 16 + 1 + 1 + 2 = 20 bytes.
    layer.maskData = ByteWriter().rect(rect).number(defaultColor).number(flags).add(rest).bytes;
    layer.channels.push_back({ChannelId::Mask, std::move(samples)});
}

struct TestFile {
    std::int32_t width = 16;
    std::int32_t height = 16;
    std::vector<TestLayer> layers = {};  // bottom-most first
    TestPacking packing = kRunLength;
    bool isLargeFile = false;
    int bitsPerChannel = 8;
    std::uint16_t colorMode = 3;

    // All layer records come before all channel data, so the two are gathered apart. Each channel
    // is packed while its record is written, because the record holds the packed size.
    Bytes bytes() const {
        ByteWriter records;
        ByteWriter pixels;
        records.number(static_cast<std::int16_t>(layers.size()));
        for (const TestLayer& layer : layers) {
            records.rect(layer.rect).number(static_cast<std::uint16_t>(layer.channels.size()));
            for (const TestChannel& channel : layer.channels) {
                // Only `Mask` has its own rectangle here; `UserMask` is packed by the layer's.
                const Rect& rect = channel.id == ChannelId::Mask ? layer.maskRect : layer.rect;
                const Bytes packed =
                    packChannel(channel.samples, rect.width(), rect.height(), bitsPerChannel / 8, packing, isLargeFile);
                // The size includes the two bytes of the packing's number.
                records.number(static_cast<std::int16_t>(channel.id)).length(packed.size(), isLargeFile);
                pixels.add(packed);
            }
            records.text("8BIM" + layer.blendKey).number(layer.opacity).number<std::uint8_t>(layer.isClipped);
            records.number(layer.flags).number<std::uint8_t>(0);

            ByteWriter extra;
            extra.number(static_cast<std::uint32_t>(layer.maskData.size())).add(layer.maskData).number(0);
            // The length is a single byte, so names can have up to 255 bytes. The name starts
            // after 8 bytes and the mask data, hence the comparison below: without a mask, "a"
            // ends at 10 and is filled up to 12.
            extra.number(static_cast<std::uint8_t>(layer.name.size())).text(layer.name);
            // The name fills whole fours with its length.
            while (extra.bytes.size() % 4 != layer.maskData.size() % 4) extra.number<std::uint8_t>(0);
            for (const auto& [key, content] : layer.blocks) {
                extra.text("8BIM" + key).number(static_cast<std::uint32_t>(content.size())).add(content);
                // The filling byte isn't counted in the block's length.
                if (content.size() % 2) extra.number<std::uint8_t>(0);
            }
            records.number(static_cast<std::uint32_t>(extra.bytes.size())).add(extra.bytes);
        }
        records.add(pixels.bytes);
        // Done before the length is taken below, so the filling byte counts there.
        if (records.bytes.size() % 2) records.number<std::uint8_t>(0);

        ByteWriter file;
        file.text("8BPS").number<std::uint16_t>(isLargeFile ? 2 : 1).add(Bytes(6)).number<std::uint16_t>(3);
        file.number(height).number(width).number(static_cast<std::uint16_t>(bitsPerChannel)).number(colorMode);
        file.number(0).number(0);  // palette, resources
        const std::size_t lengthSize = isLargeFile ? 8 : 4;
        // The outer length also covers the inner length field and the four zero bytes after the
        // records: 100 bytes of records give 108 in a PSD and 112 in a PSB.
        file.length(records.bytes.size() + lengthSize + 4, isLargeFile).length(records.bytes.size(), isLargeFile);
        return file.add(records.bytes).number(0).number<std::uint16_t>(0).bytes;
    }
};

// Bytes on disk for as long as it lives.
class TemporaryFile {
public:
    explicit TemporaryFile(const Bytes& bytes) {
        // The process number keeps test runs side by side apart, the count the files within one
        // run.
        static int count = 0;
        path = std::filesystem::temp_directory_path() /
               ("quillo-" + std::to_string(getpid()) + "-" + std::to_string(++count) + ".psd");
        write(bytes);
    }
    explicit TemporaryFile(const TestFile& file) : TemporaryFile(file.bytes()) {}
    // A copy would remove the file while the other object still names it.
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
    ~TemporaryFile() { std::filesystem::remove(path); }

    // Can also replace the content later under the same path. The stream is a temporary, so it is
    // closed before this returns.
    void write(const Bytes& bytes) const {
        std::filesystem::remove(path);  // writing over a file can wait for the disk
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    }

    std::filesystem::path path;
};

}  // namespace Vantor::Psd
