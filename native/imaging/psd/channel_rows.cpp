/*
 * Turns the stored bytes of one channel into rows of samples. The constructor reads the packing
 * and refuses a format that the stored bytes cannot fill; after that each call of next() gives one
 * row, and rest() calls it until none is left. Raw and run-length rows are taken straight from the
 * file reader, while zipped ones pass through a buffer that can hold many rows or a part of one.
 * All of this moves forward only, so rows cannot be skipped or read twice.
 */
#include "native/imaging/psd/channel_rows.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace Vantor::Psd {

namespace {

constexpr std::size_t kInflatePiece = 64 * 1024;
constexpr std::int32_t kWidestRow = 1 << 20;  // the largest documents are less than a third as wide

[[noreturn]] void refuse() { throw std::runtime_error("A channel's pixels are damaged"); }

constexpr int kLongestRun = 128;
constexpr int kNoRun = -128;  // a count byte that stands for nothing
constexpr int kBlock = 16;    // bytes that one instruction moves

// A count byte is followed by that many bytes to copy, or by one byte to repeat.
void unpackRuns(std::span<const std::uint8_t> packed, std::span<std::uint8_t> row) {
    const std::uint8_t* in = packed.data();
    const std::uint8_t* const inEnd = in + packed.size();
    std::uint8_t* out = row.data();
    std::uint8_t* const outEnd = out + row.size();
    // Far from both ends whole blocks are written: the next run covers what was too much.
    while (inEnd - in > kLongestRun && outEnd - out >= kLongestRun) {
        // The loop's condition allows for the longest run: a count byte with 128 bytes behind it,
        // and room for 128. Rounding up to blocks stays within that: a count of 16 means 17 bytes
        // and moves 32.
        const int count = static_cast<std::int8_t>(*in++);
        if (count >= 0) {
            for (int at = 0; at <= count; at += kBlock) std::memcpy(out + at, in + at, kBlock);
            in += count + 1;
            out += count + 1;
        } else if (count != kNoRun) {
            std::uint8_t block[kBlock];
            std::memset(block, *in++, kBlock);
            for (int at = 0; at <= -count; at += kBlock) std::memcpy(out + at, block, kBlock);
            out += 1 - count;
        }
    }
    while (out != outEnd) {
        // A row that still lacks bytes needs a count byte and at least one more, even when the
        // count is kNoRun. From here on each run is checked against both ends.
        if (inEnd - in < 2) refuse();
        const int count = static_cast<std::int8_t>(*in++);
        if (count >= 0) {
            const int length = count + 1;
            if (inEnd - in < length || outEnd - out < length) refuse();
            std::memcpy(out, in, length);
            in += length;
            out += length;
        } else if (count != kNoRun) {
            // A count byte of 0xFC is -4 and repeats the next byte five times.
            const int length = 1 - count;
            if (outEnd - out < length) refuse();
            std::memset(out, *in++, length);
            out += length;
        }
    }
}

}  // namespace

// inflateEnd frees what zlib allocated inside the stream, so it must come before the stream itself
// is deleted.
void ChannelRows::EndInflate::operator()(z_stream_s* stream) const {
    inflateEnd(stream);
    delete stream;
}

// ByteReader has no default constructor, so rowLengths_ begins as a copy of stored_ and only means
// something once the run-length case replaces it.
ChannelRows::ChannelRows(ByteReader stored, const ChannelFormat& format)
    : stored_(std::move(stored)),
      rowLengths_(stored_),
      rowSize_(static_cast<std::size_t>(format.width) * format.bytesPerSample),
      rowsLeft_(format.height),
      bytesPerSample_(format.bytesPerSample),
      isLargeFile_(format.isLargeFile) {
    // Few packed bytes can stand for a row that fills the memory.
    if (format.width > kWidestRow) throw std::runtime_error("A layer is too wide");
    const auto packing = stored_.number<std::uint16_t>();
    if (packing > static_cast<std::uint16_t>(Packing::ZipWithPrediction)) refuse();
    packing_ = static_cast<Packing>(packing);

    // At least one, because the size check below divides by it.
    const auto rows = static_cast<std::uint64_t>(std::max(format.height, 1));
    std::uint64_t densest = 1;  // how many samples' bytes one stored byte can give
    if (packing_ == Packing::RunLength) {
        // The lengths of all rows lie ahead of the first packed row. Cutting them off leaves
        // stored_ at that row, and both readers then advance together.
        rowLengths_ = stored_.section(rows * (isLargeFile_ ? 4 : 2));
        // Two stored bytes give at most a run of 128, so one gives 64. The 1032 below is the limit
        // of deflate.
        densest = 64;
    } else if (packing_ != Packing::Raw) {
        inflate_.reset(new z_stream{});
        if (inflateInit(inflate_.get()) != Z_OK) throw std::bad_alloc();
        densest = 1032;
    }
    // Dividing avoids a product of row size and rows that might overflow. With 70 run-length rows
    // of 300 bytes, 328 stored bytes are refused, as 328 * 64 / 70 is 299, and 329 pass.
    if (rowSize_ > stored_.left() * densest / rows) {
        throw std::runtime_error("Channel size smaller than expected pixel count");
    }
}

void ChannelRows::next(std::uint8_t* row) {
    if (rowsLeft_ <= 0) throw std::logic_error("A channel has no further rows");
    // Counted before unpacking, since inflateRow takes rowsLeft_ as the rows after this one.
    --rowsLeft_;
    switch (packing_) {
    case Packing::Raw:
        std::memcpy(row, stored_.take(rowSize_).data(), rowSize_);
        break;
    case Packing::RunLength: {
        const std::uint64_t length =
            isLargeFile_ ? rowLengths_.number<std::uint32_t>() : rowLengths_.number<std::uint16_t>();
        unpackRuns(stored_.take(length), {row, rowSize_});
        break;
    }
    case Packing::Zip:
        inflateRow(row);
        break;
    case Packing::ZipWithPrediction:
        inflateRow(row);
        undoPrediction(row);
        break;
    }
}

std::vector<std::uint8_t> ChannelRows::rest() {
    std::vector<std::uint8_t> samples;
    samples.reserve(rowSize_ * rowsLeft_);
    while (rowsLeft_ > 0) {
        samples.resize(samples.size() + rowSize_);
        next(samples.data() + samples.size() - rowSize_);
    }
    return samples;
}

void ChannelRows::inflateRow(std::uint8_t* row) {
    std::size_t missing = rowSize_;
    while (missing > 0) {
        if (inflatedNext_ == inflated_.size()) {
            // No piece is larger than what the channel still lacks, so the loop below can demand
            // that it is filled completely.
            inflated_.resize(std::min<std::uint64_t>(kInflatePiece, missing + std::uint64_t{rowSize_} * rowsLeft_));
            inflatedNext_ = 0;
            inflate_->next_out = inflated_.data();
            inflate_->avail_out = static_cast<uInt>(inflated_.size());
            while (inflate_->avail_out > 0) {
                if (inflate_->avail_in == 0) {
                    // zlib keeps pointing into the reader's buffer, so the next take() has to wait
                    // until avail_in is 0. At the end of the data this takes nothing, and inflate
                    // then reports an error instead of looping.
                    const auto packed = stored_.take(std::min<std::uint64_t>(stored_.left(), kInflatePiece));
                    inflate_->next_in = const_cast<Bytef*>(packed.data());
                    inflate_->avail_in = static_cast<uInt>(packed.size());
                }
                const int result = inflate(inflate_.get(), Z_NO_FLUSH);
                // The stream may end only where the piece is full; an earlier end means missing
                // samples.
                if (result != Z_OK && !(result == Z_STREAM_END && inflate_->avail_out == 0)) refuse();
            }
        }
        const std::size_t length = std::min(missing, inflated_.size() - inflatedNext_);
        std::memcpy(row, inflated_.data() + inflatedNext_, length);
        inflatedNext_ += length;
        row += length;
        missing -= length;
    }
}

// Every sample was stored as its difference from the one to its left.
void ChannelRows::undoPrediction(std::uint8_t* row) {
    if (bytesPerSample_ == 2) {
        unsigned sample = 0;
        // Differences are between whole samples, high byte first, and the sum wraps at 65536: 256
        // followed by a difference of 65535 gives 255.
        for (std::size_t at = 0; at < rowSize_; at += 2) {
            sample += row[at] << 8 | row[at + 1];
            row[at] = static_cast<std::uint8_t>(sample >> 8);
            row[at + 1] = static_cast<std::uint8_t>(sample);
        }
        return;
    }
    std::uint8_t sample = 0;
    // Four-byte samples are summed bytewise too, across the whole row and without a restart at
    // each plane.
    for (std::size_t at = 0; at < rowSize_; ++at) row[at] = sample = static_cast<std::uint8_t>(sample + row[at]);
    if (bytesPerSample_ == 4) {
        // The first bytes of all samples come first, then the second ones, and so on.
        const std::vector<std::uint8_t> planes(row, row + rowSize_);
        const std::size_t width = rowSize_ / 4;
        // With two samples in a row, byte 5 is the second byte of the second sample and comes from
        // planes[1 * 2 + 1].
        for (std::size_t at = 0; at < rowSize_; ++at) row[at] = planes[at % 4 * width + at / 4];
    }
}

}  // namespace Vantor::Psd
