#pragma once

// What the benchmarks of project files share: drawn layers, and the yardsticks of saving and opening.

#include <algorithm>
#include <chrono>
#include <functional>
#include <random>
#include <vector>

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <unistd.h>

#include "app/base/log.h"
#include "app/document/model/layer_pixels.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

inline const bool isLogQuiet = (setLogSink([](const QString&) {}), true);

/// Half of each texture is noise: it compresses to about a third, as drawn layers do.
inline LayerPixels drawnTexture(std::mt19937& random) {
    LayerPixels pixels{.width = 1024, .height = 1024, .raw = QByteArray(4 * 1024 * 1024, 0)};
    for (qsizetype i = 0; i < pixels.raw.size(); i += 4)
        if ((i / 4096) % 2) pixels.raw[i] = char(random()), pixels.raw[i + 1] = char(random());
    return compressPixels(std::move(pixels));
}

/// Below the folder of temporary files; gone after the run.
inline QString benchFile(const char* name) {
    static const QTemporaryDir folder;
    return folder.filePath(QString::fromLatin1(name));
}

inline void copyToDisk(const QByteArray& bytes) {
    QFile copy(benchFile("copy"));
    copy.open(QIODevice::WriteOnly);
    copy.write(bytes);
    copy.flush();
    fsync(copy.handle());
}

inline void inflateEntries(const QString& project) {
    ZipReader archive = ZipReader::openFile(project);
    for (const auto& [name, entry] : archive.entries()) benchmark::DoNotOptimize(archive.read(entry));
}

/// Does both in turn, so that they meet the same disk and the same neighbours, and reports the medians in
/// milliseconds. "ratio" is how many times as long as the yardstick the other takes.
inline void compare(benchmark::State& state, const std::function<void()>& yardstick, const std::function<void()>& other) {
    const auto seconds = [](const std::function<void()>& run) {
        const auto start = std::chrono::steady_clock::now();
        run();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    const auto median = [](std::vector<double> values) {
        std::nth_element(values.begin(), values.begin() + std::ptrdiff_t(values.size() / 2), values.end());
        return values[values.size() / 2];
    };
    std::vector<double> yardsticks, others;
    for (auto _ : state) {
        yardsticks.push_back(seconds(yardstick));
        others.push_back(seconds(other));
        state.SetIterationTime(others.back());
    }
    state.counters["yardstick ms"] = 1000 * median(yardsticks);
    state.counters["median ms"] = 1000 * median(others);
    state.counters["ratio"] = median(others) / median(yardsticks);
}

}  // namespace quillo
