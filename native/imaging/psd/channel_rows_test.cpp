/*
 * Packs made-up pictures into temporary files and reads them back through ChannelRows, expecting
 * the same bytes for each packing, sample size and length format. Two further tests expect
 * exceptions: from the constructor for formats that are far too large, and from reading when runs
 * do not fit their row.
 */
#include "native/imaging/psd/channel_rows.h"

#include <gmock/gmock.h>

#include "native/imaging/psd/psd_writer_testing.h"

namespace Vantor::Psd {

namespace {

constexpr std::int32_t kWidth = 300;  // longer than a run may be
constexpr std::int32_t kHeight = 70;

// Runs, slopes and noise.
Bytes picture(int bytesPerSample) {
    Bytes samples(static_cast<std::size_t>(kWidth) * kHeight * bytesPerSample);
    for (std::size_t i = 0; i < samples.size(); ++i) {
        // Parts change every 97 bytes: 0 to 96 are nines, 97 to 193 rise by one, 194 to 290 are
        // noise. As 300 is no multiple of 291, the pattern shifts from row to row.
        const std::size_t part = i / 97 % 3;
        samples[i] = static_cast<std::uint8_t>(part == 0 ? 9 : part == 1 ? i : i * i * 31 >> 5);
    }
    return samples;
}

TEST(ChannelRows, UnpacksEveryPacking) {
    for (const int bytesPerSample : {1, 2, 4}) {
        const Bytes samples = picture(bytesPerSample);
        for (const TestPacking packing : {kRaw, kRunLength, kZip, kZipWithPrediction}) {
            for (const bool isLargeFile : {false, true}) {
                SCOPED_TRACE(testing::Message() << bytesPerSample << " bytes, packing " << packing);
                const TemporaryFile stored(packChannel(samples, kWidth, kHeight, bytesPerSample, packing, isLargeFile));
                // Has to outlive the rows, whose readers keep a pointer to it.
                const FileBytes file(stored.path);
                ChannelRows rows(ByteReader(file), {kWidth, kHeight, bytesPerSample, isLargeFile});
                EXPECT_TRUE(rows.rest() == samples);
            }
        }
    }
}

TEST(ChannelRows, RefusesWhatCannotFillThePictureBeforeTakingMemory) {
    for (const TestPacking packing : {kRaw, kRunLength, kZip}) {
        const TemporaryFile stored(packChannel(picture(1), kWidth, kHeight, 1, packing, false));
        const FileBytes file(stored.path);
        // Both widths exceed kWidestRow, 1048576, so the constructor throws before it looks at the
        // packing.
        EXPECT_ANY_THROW(ChannelRows(ByteReader(file), {2'000'000'000, 2'000'000'000, 4, false})) << packing;
        EXPECT_ANY_THROW(ChannelRows(ByteReader(file), {2'000'000, 1, 1, false})) << packing;
    }
}

TEST(ChannelRows, RefusesRunsThatLeaveTheRow) {
    // One row of four pixels: a run of five, a copy of five, a copy without its bytes, an unfinished row.
    for (const Bytes& runs : {Bytes{0xFC, 7}, Bytes{4, 1, 2, 3, 4, 5}, Bytes{3, 1, 2}, Bytes{1, 1, 2}}) {
        ByteWriter channel;
        channel.number<std::uint16_t>(kRunLength).number(static_cast<std::uint16_t>(runs.size())).add(runs);
        const TemporaryFile stored(channel.bytes);
        const FileBytes file(stored.path);
        // Even two stored bytes could give 128 samples, so the constructor accepts all four cases
        // and the error has to come from rest().
        ChannelRows rows(ByteReader(file), {4, 1, 1, false});
        EXPECT_ANY_THROW(rows.rest());
    }
}

}  // namespace

}  // namespace Vantor::Psd
