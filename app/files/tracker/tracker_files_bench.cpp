/*
 * Times the reading of an uploaded clip and the recording, opening and scrubbing of takes. The
 * frames are made up from generators that start with the same seed, so that runs compare, and
 * clips and takes are built before the timed loops. Parsing the whole JSON text is measured on the
 * same clip as the streaming read, which shows what turning it into a frame file costs beside
 * plain parsing.
 */
#include <random>

#include <benchmark/benchmark.h>

#include "app/files/tracker/clip_json.h"
#include "app/files/tracker/frame_index.h"

using namespace quillo;

namespace {

TrackerFrame trackedFrame(std::mt19937& random) {
    // Steps of a millionth from 0 to 0.099999 keep the numbers short in the JSON text.
    const auto value = [&] { return double(random() % 100000) / 1e6; };
    TrackerFrame frame;
    for (int i = 0; i < 52; ++i) frame.blendShapes.set(QStringLiteral("blendShape%1").arg(i), value());
    for (int i = 0; i < 1220; ++i) frame.points.push_back({value(), value(), value()});
    return frame;
}

/// Ten seconds of a face as phones upload them.
const QByteArray& uploadedClip() {
    static const QByteArray text = [] {
        std::mt19937 random(1);
        Json frames = Json::array();
        for (int i = 0; i < 600; ++i) frames.push_back(trackerFrameToCompactJson(trackedFrame(random)));
        return jsonText(frames);
    }();
    return text;
}

void parseAlone(benchmark::State& state) {
    const QByteArray& text = uploadedClip();
    for (auto _ : state) benchmark::DoNotOptimize(Json::parse(text));
}
BENCHMARK(parseAlone)->Unit(benchmark::kMillisecond);

void readUpload(benchmark::State& state) {
    const QByteArray& clip = uploadedClip();
    for (auto _ : state) {
        QByteArrayView text = clip;
        FrameFileWriter file;
        // The first call hands out the whole text and leaves an empty view, which tells the reader
        // on its next call that the input has ended.
        readClipJson(
            ClipForm::list, [&] { return std::exchange(text, {}); },
            [&](const TrackerFrame& frame) { file.append(frame); });
        benchmark::DoNotOptimize(file.finish());
    }
}
BENCHMARK(readUpload)->Unit(benchmark::kMillisecond);

/// A take of this many minutes.
QByteArray takeOf(int minutes) {
    std::mt19937 random(1);
    TrackerFrame frame = trackedFrame(random);
    FrameFileWriter file;
    for (int i = 0; i < minutes * 3600; ++i) {
        // 60 frames a second in whole milliseconds: 0, 16, 33, 50.
        frame.time = i * 50 / 3;
        file.append(frame);
    }
    return file.finish();
}

void recordFrame(benchmark::State& state) {
    std::mt19937 random(1);
    const TrackerFrame frame = trackedFrame(random);
    FrameFileWriter file;
    for (auto _ : state) {
        file.append(frame);
        // Without this the file would grow with the number of rounds that the library picks.
        if (file.frameCount() == 10000) file.finish();
    }
}
BENCHMARK(recordFrame)->Unit(benchmark::kMicrosecond);

void openTake(benchmark::State& state) {
    const QByteArray file = takeOf(int(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(FrameIndex(file).frameCount());
}
BENCHMARK(openTake)->Arg(1)->Arg(60)->Unit(benchmark::kMillisecond);

void scrub(benchmark::State& state) {
    const FrameIndex take(takeOf(1));
    std::mt19937 random(1);
    for (auto _ : state) benchmark::DoNotOptimize(take.frameAt(int(random() % unsigned(take.frameCount()))));
}
BENCHMARK(scrub)->Unit(benchmark::kMicrosecond);

}  // namespace
