// An import beside the least work it could do: unpacking the same channels from memory and copying them once.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iostream>

#include "native/imaging/import/psd_import.h"
#include "native/imaging/psd/layered_view.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace Vantor::Psd {

namespace {

constexpr std::int32_t kSide = 1024;

// A shaded disc with a soft edge and some grain, as painted layers are.
TestLayer paintedLayer(int seed) {
    // Starts fully transparent; the loop fills only the pixels inside the disc. The same seed
    // gives the same picture in every run.
    TestLayer layer = solidLayer("Painted", {0, 0, kSide, kSide}, 0, 0, 0, 0);
    std::uint32_t noise = seed;
    for (std::int32_t i = 0; i < kSide * kSide; ++i) {
        const double x = i % kSide - kSide / 2.0;
        const double y = i / kSide - kSide / 2.0;
        const double inside = kSide * 0.45 - std::hypot(x, y);
        if (inside < 0) continue;
        noise = noise * 1664525 + 1013904223;
        // The top byte decides both parts: below 64 the grain is 0, from 64 to 99 it is 1, and
        // above that 0 again. About one pixel in seven is raised by 1.
        const int grain = (noise >> 24) < 100 ? noise >> 30 : 0;
        // The edge is soft over some four pixels, as 4 * 64 already passes 255.
        layer.channels[0].samples[i] = static_cast<std::uint8_t>(std::min(inside * 64, 255.0));
        for (int color = 1; color < 4; ++color) {
            // Stays between 91 and 210, since `x` is at most about 460 either way inside the disc,
            // so the byte never wraps.
            layer.channels[color].samples[i] = static_cast<std::uint8_t>(90 + color * 30 + x / 16 + grain);
        }
    }
    return layer;
}

// The first call writes both files and later ones reuse them. Callers ask for a file before their
// timed loop, so making it isn't measured.
const TemporaryFile& paintedFile(TestPacking packing) {
    static const std::vector<TestLayer> layers = {paintedLayer(1), paintedLayer(2), paintedLayer(3), paintedLayer(4)};
    static const TemporaryFile runLength(TestFile{kSide, kSide, layers, kRunLength});
    static const TemporaryFile zip(TestFile{kSide, kSide, layers, kZip});
    return packing == kZip ? zip : runLength;
}

// Unpacks one channel into `samples`, which must already have the size of the whole plane. The
// first two bytes, which name the packing, are skipped.
void unpack(const Bytes& stored, TestPacking packing, Bytes& samples) {
    if (packing == kZip) {
        uLongf size = samples.size();
        if (uncompress(samples.data(), &size, stored.data() + 2, stored.size() - 2) != Z_OK) std::abort();
        return;
    }
    // Run-length data begins with a two-byte length for each of the kSide rows. They aren't needed
    // here, because the runs are unpacked straight through.
    const std::uint8_t* in = stored.data() + 2 + kSide * 2;
    const std::uint8_t* const end = stored.data() + stored.size();
    std::uint8_t* out = samples.data();
    while (in < end) {
        // Zero or more means count + 1 bytes to copy, below zero one byte to repeat: 2 copies
        // three bytes, and -2 writes the next byte three times.
        const int count = static_cast<std::int8_t>(*in++);
        const int length = std::abs(count) + 1;
        if (count >= 0) {
            std::memcpy(out, in, length);
            in += length;
        } else {
            std::memset(out, *in++, length);
        }
        out += length;
    }
}

// Reads the packed channels into memory before the loop, so only unpacking and one copy of each
// plane are timed. `samples` is reused, and push_back() makes the copy.
void unpackAndCopy(benchmark::State& state) {
    const auto packing = static_cast<TestPacking>(state.range(0));
    const FileBytes file(paintedFile(packing).path);
    std::vector<Bytes> channels;
    for (const LayerRecord& record : readStructure(file).records) {
        for (const StoredChannel& channel : record.layer.channels) {
            file.read(channel.offset, channels.emplace_back(channel.size));
        }
    }
    for (auto _ : state) {
        std::vector<Bytes> kept;
        Bytes samples(kSide * kSide);
        for (const Bytes& stored : channels) {
            unpack(stored, packing, samples);
            kept.push_back(samples);
        }
        benchmark::DoNotOptimize(kept.data());
    }
}

void importFile(benchmark::State& state) {
    const TemporaryFile& file = paintedFile(static_cast<TestPacking>(state.range(0)));
    // A failed stream drops what is written to it, which keeps printing out of the measured time.
    // clear() lets output through again afterwards.
    std::cout.setstate(std::ios::failbit);  // the import's lines
    for (auto _ : state) benchmark::DoNotOptimize(ReadPsdFile(file.path, static_cast<int>(state.range(1))));
    std::cout.clear();
}

BENCHMARK(unpackAndCopy)->ArgName("packing")->Arg(kRunLength)->Arg(kZip)->Unit(benchmark::kMillisecond);
BENCHMARK(importFile)
    ->ArgNames({"packing", "factor"})
    ->Args({kRunLength, 1})
    ->Args({kZip, 1})
    ->Args({kRunLength, 4})
    ->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace Vantor::Psd
