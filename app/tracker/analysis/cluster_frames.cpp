/*
 * Groups rows of numbers by k-means. `seed` picks the starting centroids, then `run` alternates
 * between giving samples to their nearest centroid and moving the centroids to the mean of their
 * samples. It stops when no sample changes its cluster, or after a fixed number of rounds. All
 * random choices come from one generator with a fixed seed, so their order is part of the result.
 */
#include "app/tracker/analysis/cluster_frames.h"

#include <limits>
#include <numeric>
#include <random>

namespace quillo {

namespace {

constexpr int kMostRounds = 30;

/// The rows of a table.
class Rows {
public:
    // Only a view: the values must outlive it, and the width must not be 0, as `size` divides by
    // it.
    Rows(std::span<const float> values, std::size_t width) : values_(values), width_(width) {}
    std::span<const float> operator[](std::size_t row) const { return values_.subspan(row * width_, width_); }
    std::size_t size() const { return values_.size() / width_; }

private:
    std::span<const float> values_;
    std::size_t width_;
};

class Clustering {
public:
    Clustering(Rows samples, std::size_t features, std::size_t clusters)
        : samples_(samples), features_(features), clusters_(clusters), random_(1337) {}

    // Good for one call, since the result is moved out.
    FrameClusters run() {
        seed();
        result_.clusterOfSample.assign(samples_.size(), 0);
        for (int round = 0; round < kMostRounds; ++round) {
            // All samples start in cluster 0, so the first round may see no change although the
            // centroids are still single samples. They must be moved once before stopping.
            if (!assign() && round > 0) break;
            moveCentroids();
        }
        return std::move(result_);
    }

private:
    // Needs at least one sample; with none, `size() - 1` would wrap around.
    std::size_t anySample() { return std::uniform_int_distribution<std::size_t>(0, samples_.size() - 1)(random_); }
    std::span<const float> centroid(std::size_t cluster) const { return Rows(result_.centroids, features_)[cluster]; }

    /// The first centroids lie far from each other: a sample is the likelier one the further it is from those before.
    void seed() {
        // Squared distance to the nearest centroid so far; infinity lets the first one replace it.
        std::vector<double> distances(samples_.size(), std::numeric_limits<double>::infinity());
        std::size_t next = anySample();
        for (std::size_t cluster = 0; cluster < clusters_; ++cluster) {
            if (cluster > 0) next = farSample(distances);
            const std::span<const float> row = samples_[next];
            result_.centroids.insert(result_.centroids.end(), row.begin(), row.end());
            for (std::size_t i = 0; i < distances.size(); ++i)
                distances[i] = std::min(distances[i], distanceBetween(samples_[i], row));
        }
    }

    // Draws a sample with a chance in proportion to its distance. For distances 0, 1 and 3 a draw
    // of 0.5 gives 2, which falls to 2, 1 and -2: the third is taken.
    std::size_t farSample(const std::vector<double>& distances) {
        const double sum = std::accumulate(distances.begin(), distances.end(), 0.0);
        // Every sample equals a centroid already, so there is nothing to weigh by.
        if (!(sum > 0)) return anySample();
        double rest = std::uniform_real_distribution<double>(0, 1)(random_) * sum;
        for (std::size_t i = 0; i < distances.size(); ++i)
            if ((rest -= distances[i]) <= 0) return i;
        // Reached when rounding leaves a little of `rest` over.
        return distances.size() - 1;
    }

    /// True when a sample went to another cluster.
    bool assign() {
        bool hasChanged = false;
        for (std::size_t i = 0; i < samples_.size(); ++i) {
            int nearest = 0;
            double least = std::numeric_limits<double>::infinity();
            for (std::size_t cluster = 0; cluster < clusters_; ++cluster)
                if (const double distance = distanceBetween(samples_[i], centroid(cluster)); distance < least) {
                    least = distance;
                    nearest = int(cluster);
                }
            // `|=` evaluates its right side each time, so the new cluster is stored even after a
            // change was found. On equal distances the lower cluster wins.
            hasChanged |= std::exchange(result_.clusterOfSample[i], nearest) != nearest;
        }
        return hasChanged;
    }

    void moveCentroids() {
        std::vector<double> sums(clusters_ * features_, 0.0);
        std::vector<int> members(clusters_, 0);
        for (std::size_t i = 0; i < samples_.size(); ++i) {
            const auto cluster = std::size_t(result_.clusterOfSample[i]);
            ++members[cluster];
            for (std::size_t f = 0; f < features_; ++f) sums[cluster * features_ + f] += double(samples_[i][f]);
        }
        for (std::size_t cluster = 0; cluster < clusters_; ++cluster) {
            // An empty cluster has no mean and would divide by zero; it starts again from a random
            // sample.
            const std::size_t stray = members[cluster] == 0 ? anySample() : 0;
            for (std::size_t f = 0; f < features_; ++f)
                result_.centroids[cluster * features_ + f] =
                    members[cluster] == 0 ? samples_[stray][f]
                                          : float(sums[cluster * features_ + f] / members[cluster]);
        }
    }

    const Rows samples_;
    const std::size_t features_;
    const std::size_t clusters_;
    std::mt19937 random_;
    FrameClusters result_;
};

}  // namespace

// `b` must be at least as long as `a`.
double distanceBetween(std::span<const float> a, std::span<const float> b) {
    double sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i) {
        const double difference = double(a[i]) - double(b[i]);
        sum += difference * difference;
    }
    return sum;
}

FrameClusters clusterFramesKMeans(std::span<const float> samples, std::size_t features, std::size_t clusters) {
    return Clustering(Rows(samples, features), features, clusters).run();
}

}  // namespace quillo
