/*
 * Stores each picture as the rectangle that holds its nonzero bytes, plain while there is room and
 * otherwise deflated with zlib. Before deflating, each row is replaced by its differences from a
 * prediction, and unpacking undoes this row by row from the top. `copyTo` puts the rectangle back
 * into a cleared canvas, so a picture comes out byte for byte as it went in.
 */
#include "native/imaging/bake/picture_shelf.h"

#include <zlib.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <stdexcept>

namespace Vantor::Depth {

namespace {

// Bytes per pixel, and so also the distance to the same channel of the left neighbour.
constexpr std::size_t kPixel = 4;

// Leaves of every byte what its neighbours left, above and upper left don't foretell, which is little where a picture is
// smooth. `row` and `above` are as long.
void foretell(const std::uint8_t* row, const std::uint8_t* above, std::size_t length, std::uint8_t* rest) {
    // The first pixel has no left neighbour, so only the one above foretells it.
    for (std::size_t i = 0; i < kPixel; ++i) rest[i] = static_cast<std::uint8_t>(row[i] - above[i]);
    for (std::size_t i = kPixel; i < length; ++i) {
        // With 98 on the left, 101 above and 99 at the upper left, a byte of 100 leaves 100 - 98 -
        // 101 + 99 = 0. Results wrap at 256, which `restore` undoes by wrapping back.
        rest[i] = static_cast<std::uint8_t>(row[i] - row[i - kPixel] - above[i] + above[i - kPixel]);
    }
}

void restore(const std::uint8_t* rest, const std::uint8_t* above, std::size_t length, std::uint8_t* row) {
    for (std::size_t i = 0; i < kPixel; ++i) row[i] = static_cast<std::uint8_t>(rest[i] + above[i]);
    // Has to run from left to right, because each pixel needs the restored one before it.
    for (std::size_t i = kPixel; i < length; ++i) {
        row[i] = static_cast<std::uint8_t>(rest[i] + row[i - kPixel] + above[i] - above[i - kPixel]);
    }
}

// Frees the stream however its work ends.
struct Stream {
    // The stream starts zeroed, so ending it does no harm when its initialisation failed. Copies
    // are forbidden because two of them would free the same zlib state.
    explicit Stream(int (*end)(z_stream*)) : end(end) {}
    ~Stream() { end(&z); }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    z_stream z{};
    int (*end)(z_stream*);
};

void check(bool went) {
    if (!went) throw std::runtime_error("There is not enough memory to pack a picture");
}

// `bytes` must be whole rows, or no row would count as the last and the stream would stay
// unfinished. Empty input gives empty output.
std::vector<std::uint8_t> pack(const std::vector<std::uint8_t>& bytes, std::size_t rowLength) {
    Stream stream(deflateEnd);
    check(deflateInit2(&stream.z, 1, Z_DEFLATED, MAX_WBITS, 9, Z_RLE) == Z_OK);
    std::vector<std::uint8_t> packed, chunk(std::size_t{1} << 18), rest(rowLength);
    // Stands in for the row above the first; `unpack` begins with zeros too.
    const std::vector<std::uint8_t> nothing(rowLength);
    const std::uint8_t* above = nothing.data();
    for (std::size_t at = 0; at < bytes.size(); at += rowLength) {
        foretell(&bytes[at], above, rowLength, rest.data());
        above = &bytes[at];
        stream.z.next_in = rest.data();
        stream.z.avail_in = static_cast<uInt>(rowLength);
        const bool isLast = at + rowLength == bytes.size();
        // A full chunk may mean that zlib holds back more output, so it is asked again until it
        // leaves space over.
        do {
            stream.z.next_out = chunk.data();
            stream.z.avail_out = static_cast<uInt>(chunk.size());
            deflate(&stream.z, isLast ? Z_FINISH : Z_NO_FLUSH);
            packed.insert(packed.end(), chunk.data(), stream.z.next_out);
        } while (stream.z.avail_out == 0);
    }
    packed.shrink_to_fit();
    return packed;
}

// Calls useRow(bytes) for every row from the top.
template <class UseRow>
void unpack(const std::vector<std::uint8_t>& packed, std::size_t rowLength, std::int32_t rows, UseRow useRow) {
    Stream stream(inflateEnd);
    check(inflateInit(&stream.z) == Z_OK);
    stream.z.next_in = const_cast<std::uint8_t*>(packed.data());
    stream.z.avail_in = static_cast<uInt>(packed.size());
    std::vector<std::uint8_t> rest(rowLength), row(rowLength), above(rowLength);
    for (std::int32_t y = 0; y < rows; ++y) {
        stream.z.next_out = rest.data();
        stream.z.avail_out = static_cast<uInt>(rowLength);
        // All the input is at hand and the output space is one row, so each call yields the next
        // row.
        inflate(&stream.z, Z_SYNC_FLUSH);
        restore(rest.data(), above.data(), rowLength, row.data());
        useRow(row.data());
        // The row just restored becomes the one above the next; its old buffer is reused.
        row.swap(above);
    }
}

}  // namespace

void PictureShelf::add(const std::uint8_t* rgba) {
    Picture picture = cutOut(rgba);
    // With room for 100 bytes and 80 held plain, a picture of 30 is packed, yet a later one of 20
    // still stays plain, as packed bytes don't count. If packing doesn't make a picture smaller,
    // it stays plain even beyond the room.
    if (plainBytes_ + picture.bytes.size() > room_) {
        std::vector<std::uint8_t> packed = pack(picture.bytes, static_cast<std::size_t>(picture.width) * kPixel);
        if (packed.size() < picture.bytes.size()) {
            picture.bytes = std::move(packed);
            picture.isPacked = true;
        }
    }
    if (!picture.isPacked) plainBytes_ += picture.bytes.size();
    pictures_.push_back(std::move(picture));
}

void PictureShelf::copyTo(std::size_t index, std::uint8_t* rgba) const {
    const Picture& picture = pictures_[index];
    const std::size_t stride = static_cast<std::size_t>(width_) * kPixel;
    const std::size_t rowLength = static_cast<std::size_t>(picture.width) * kPixel;
    // Clearing is needed only if the rectangle leaves part of the canvas uncovered. A picture
    // without content has no rows, so it ends as all zeros.
    if (rowLength < stride || picture.height < height_) std::fill_n(rgba, pictureBytes(), std::uint8_t{0});
    std::uint8_t* out =
        rgba + static_cast<std::size_t>(picture.top) * stride + static_cast<std::size_t>(picture.left) * kPixel;
    const auto write = [&](const std::uint8_t* row) {
        std::copy_n(row, rowLength, out);
        out += stride;
    };
    if (picture.isPacked) {
        unpack(picture.bytes, rowLength, picture.height, write);
    } else {
        for (std::size_t at = 0; at < picture.bytes.size(); at += rowLength) write(&picture.bytes[at]);
    }
}

Pixels<std::uint8_t> PictureShelf::picture(std::size_t index) const {
    Pixels<std::uint8_t> rgba(pictureBytes());
    copyTo(index, rgba.data());
    return rgba;
}

std::size_t PictureShelf::bytesHeld() const {
    return std::accumulate(pictures_.begin(), pictures_.end(), std::size_t{0},
                           [](std::size_t sum, const Picture& picture) { return sum + picture.bytes.size(); });
}

PictureShelf::Picture PictureShelf::cutOut(const std::uint8_t* rgba) const {
    const std::size_t stride = static_cast<std::size_t>(width_) * kPixel;
    // Colour under zero alpha counts as content too; cutting it off would lose bytes.
    const auto isUsed = [](std::uint8_t byte) { return byte != 0; };
    std::int32_t top = height_, bottom = 0;
    std::size_t left = stride, right = 0;
    for (std::int32_t y = 0; y < height_; ++y) {
        const std::uint8_t* row = rgba + static_cast<std::size_t>(y) * stride;
        // Folding the whole row into one byte skips empty rows before the searches for their ends.
        if (std::accumulate(row, row + stride, std::uint8_t{0}, std::bit_or<std::uint8_t>()) == 0) continue;
        const std::uint8_t* first = std::find_if(row, row + stride, isUsed);
        const std::uint8_t* last =
            std::find_if(std::make_reverse_iterator(row + stride), std::make_reverse_iterator(first), isUsed).base();
        top = std::min(top, y);
        bottom = y + 1;
        // Both ends are widened to whole pixels: used bytes from 13 up to, but not including, 18
        // give 12 and 20, which is two pixels.
        left = std::min(left, static_cast<std::size_t>(first - row) / kPixel * kPixel);
        right = std::max(right, (static_cast<std::size_t>(last - row) + kPixel - 1) / kPixel * kPixel);
    }
    // No row had content, so `left` and `right` still hold their starting values and must not be
    // used.
    if (bottom == 0) return {};

    Picture picture{static_cast<std::int32_t>(left / kPixel),
                    top,
                    static_cast<std::int32_t>((right - left) / kPixel),
                    bottom - top,
                    false,
                    {}};
    picture.bytes.reserve((right - left) * static_cast<std::size_t>(picture.height));
    for (std::int32_t y = top; y < bottom; ++y) {
        const std::uint8_t* row = rgba + static_cast<std::size_t>(y) * stride;
        picture.bytes.insert(picture.bytes.end(), row + left, row + right);
    }
    return picture;
}

}  // namespace Vantor::Depth
