/*
 * Finds the looks that a face returns to in a take. Frames are thinned to samples, their blend
 * shapes are clustered, and each cluster becomes a state with a typical frame, a share of the
 * samples and the times it appears. The state nearest to a face at rest is marked as the base.
 * Clusters are addressed by their k-means number until they are sorted by size, so everything that
 * uses that number has to come before.
 */
#include "app/tracker/analysis/take_states.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "app/base/background.h"
#include "app/tracker/analysis/cluster_frames.h"

namespace quillo {

namespace {

constexpr qint64 kSampleMs = 150;
constexpr std::size_t kFewestSamples = 8;
constexpr std::size_t kMostSamples = 12000;
constexpr qint64 kShortestSegmentMs = 300;
constexpr std::size_t kMostSegments = 100;
constexpr std::size_t kMostStates = 12;
constexpr double kSmallestShare = 0.01;

/// Frames that lie apart in time.
std::vector<int> sampledFrames(const FrameIndex& take) {
    std::vector<int> samples;
    qint64 next = 0;
    for (int frame = 0; frame < take.frameCount(); ++frame) {
        if (take.timeOf(frame) < next) continue;
        samples.push_back(frame);
        // Counts from the frame taken, so a gap in the take brings no burst of samples after it.
        // With frames 16 ms apart every tenth is taken, at 160 ms.
        next = take.timeOf(frame) + kSampleMs;
    }
    // Halving keeps the samples evenly spread over the whole take. An hour with a sample every 150
    // ms has 24,000; one pass leaves 12,000.
    while (samples.size() > kMostSamples) {
        std::size_t kept = 0;
        for (std::size_t i = 0; i < samples.size(); i += 2) samples[kept++] = samples[i];
        samples.resize(kept);
    }
    return samples;
}

struct Cluster {
    std::size_t size = 0;
    double nearest = std::numeric_limits<double>::infinity();
    TakeState state{};
};

void addSegments(const FrameIndex& take, const std::vector<int>& samples, const std::vector<int>& clusterOf,
                 std::vector<Cluster>& clusters) {
    // Goes from run to run of samples in the same cluster; `next` ends one past the run.
    for (std::size_t first = 0, next = 0; first < samples.size(); first = next) {
        while (next < samples.size() && clusterOf[next] == clusterOf[first]) ++next;
        const qint64 start = take.timeOf(samples[first]);
        // The last sample counts for 150 ms as well. A single sample is thus too short to be kept,
        // while two that are 160 ms apart make 310 ms and pass.
        const qint64 duration = take.timeOf(samples[next - 1]) + kSampleMs - start;
        std::vector<TakeSegment>& segments = clusters[std::size_t(clusterOf[first])].state.segments;
        if (duration >= kShortestSegmentMs && segments.size() < kMostSegments)
            segments.push_back({samples[first], start, duration});
    }
}

}  // namespace

std::vector<TakeState> takeStatesOf(const FrameIndex& take) {
    const std::vector<int> samples = sampledFrames(take);
    const std::size_t features = take.shapeNames().size();
    if (samples.size() < kFewestSamples || features == 0) return {};

    std::vector<float> values(samples.size() * features);
    const auto row = [&](std::size_t sample) { return std::span(values).subspan(sample * features, features); };
    for (std::size_t i = 0; i < samples.size(); ++i) take.readShapes(samples[i], row(i));
    // About one cluster for every 80 samples, within limits: 144 samples give 3 clusters, 12,000
    // give 30.
    const std::size_t count = std::clamp<std::size_t>(samples.size() / 80, 3, 30);
    const FrameClusters found = clusterFramesKMeans(values, features, count);

    std::vector<Cluster> clusters(count);
    const auto centroid = [&](std::size_t cluster) {
        return std::span(found.centroids).subspan(cluster * features, features);
    };
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const auto index = std::size_t(found.clusterOfSample[i]);
        Cluster& cluster = clusters[index];
        ++cluster.size;
        const double distance = distanceBetween(row(i), centroid(index));
        // The typical frame is a real one, the closest to the centroid; of equally close ones the
        // earliest stays.
        if (distance >= cluster.nearest) continue;
        cluster.nearest = distance;
        cluster.state.frame = samples[i];
    }
    addSegments(take, samples, found.clusterOfSample, clusters);

    // At rest all blend shapes are 0.
    const std::vector<float> rest(features, 0.0f);
    std::size_t base = 0;
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < count; ++i) {
        // An empty cluster's centroid stands for no samples and must not become the base.
        if (clusters[i].size == 0) continue;
        clusters[i].state.share = double(clusters[i].size) / double(samples.size());
        if (const double distance = distanceBetween(centroid(i), rest); distance < least) {
            least = distance;
            base = i;
        }
    }
    clusters[base].state.isBase = true;

    // Largest first, so the limit on states cuts off the rarest. The base gets no exception and
    // can be missing from the list if its share is small.
    std::stable_sort(clusters.begin(), clusters.end(),
                     [](const Cluster& a, const Cluster& b) { return a.size > b.size; });
    std::vector<TakeState> states;
    for (Cluster& cluster : clusters)
        if (states.size() < kMostStates && cluster.state.share >= kSmallestShare)
            states.push_back(std::move(cluster.state));
    return states;
}

// The shared pointer goes along to the worker, which keeps the take alive during the search.
Task<std::vector<TakeState>> discoverTakeStates(std::shared_ptr<const FrameIndex> take) {
    const auto find = [](const std::shared_ptr<const FrameIndex>& analysed) { return takeStatesOf(*analysed); };
    co_return co_await runInBackground(find, take);
}

}  // namespace quillo
