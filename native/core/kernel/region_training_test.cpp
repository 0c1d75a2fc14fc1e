/*
 * Checks the training from two sides. Descended computes the descended quantity again in plain
 * double-precision loops, and its numeric slopes are held against the gradient of
 * RegionTraining::descentAt. Takes builds repeatable artificial keyframes, from which whole models
 * are trained through KernelExpressionModel. Those tests compare predictions and exported fits
 * before and after, including the cases in which training must leave the fit alone.
 */
#include "native/core/kernel/region_training.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "native/core/kernel/kernel_expression_model.h"

namespace Vantor::Core {
namespace {

using Eigen::MatrixXd;
using Eigen::VectorXd;

// What training descends, in double precision and straight from its definition.
struct Descended {
    MatrixXd local, features, deltas;  // one column per keyframe
    double selfWeight;

    // Mean squared error over the components of keyframe i when it is blended from the keyframes,
    // itself included or not.
    double blendError(const VectorXd& p, Eigen::Index i, bool includeSelf) const {
        const Eigen::Index locals = local.rows(), globals = features.rows(), keyframes = deltas.cols();
        VectorXd blended = VectorXd::Zero(deltas.rows());
        double sum = 0;
        for (Eigen::Index j = 0; j < keyframes; ++j) {
            if (j == i && !includeSelf) continue;
            double near = 0, alike = 0;
            for (Eigen::Index d = 0; d < locals; ++d) near += std::exp(p[d]) * std::pow(local(d, i) - local(d, j), 2);
            for (Eigen::Index d = 0; d < globals; ++d)
                alike += std::exp(p[locals + 1 + d]) * std::pow(features(d, i) - features(d, j), 2);
            // Parameters lie as in descentAt: with 6 local coordinates and 3 features, the scales
            // are at 6 and 10 and the biases begin at 11. A scale is a logarithm too, so dividing
            // by its exponential equals subtracting it from each log weight.
            const double weight = std::exp(-near / std::exp(p[locals]) - alike / std::exp(p[locals + 1 + globals]) +
                                           p[locals + globals + 2 + j]);
            blended += weight * deltas.col(j);
            sum += weight;
        }
        return (blended / sum - deltas.col(i)).squaredNorm() / double(deltas.rows());
    }
    double othersOnly(const VectorXd& p) const {
        double sum = 0;
        for (Eigen::Index i = 0; i < deltas.cols(); ++i) sum += blendError(p, i, false);
        return sum / double(deltas.cols());
    }
    double operator()(const VectorXd& p) const {
        double sum = 0;
        for (Eigen::Index i = 0; i < deltas.cols(); ++i) sum += selfWeight * blendError(p, i, true);
        VectorXd decayed = p;
        // The two scales are exempt from the decay. The factor 0.001 below is half of kDecay,
        // because the slope of 0.001 * p^2 is 0.002 * p.
        decayed[local.rows()] = decayed[local.rows() + 1 + features.rows()] = 0;
        return othersOnly(p) + sum / double(deltas.cols()) + 0.001 * decayed.squaredNorm();
    }
};

TEST(RegionTraining, followsTheTrueGradient) {
    // Eigen's Random draws from std::rand, so a fixed seed repeats the same matrices.
    std::srand(5);
    // At 0 descentAt skips the pass that includes the keyframe itself; 0.7 runs both passes and
    // shows that their slopes add up.
    for (const double selfWeight : {0.0, 0.7}) {
        const Descended descended{MatrixXd::Random(6, 7), MatrixXd::Random(3, 7), MatrixXd::Random(4, 7), selfWeight};
        // Needs a name: the training keeps a reference to it, and a temporary would be gone before
        // descentAt reads it.
        const PairDifferences features = pairDifferences(descended.features.transpose().cast<float>());
        RegionTraining training(pairDifferences(descended.local.transpose().cast<float>()), features,
                                descended.deltas.cast<float>(), float(selfWeight));
        const VectorXd at = VectorXd::Random(training.parameterCount());
        Eigen::VectorXf gradient;
        const float error = training.descentAt(at.cast<float>(), gradient);

        EXPECT_NEAR(error, std::sqrt(descended.othersOnly(at)), 1e-5);
        for (Eigen::Index i = 0; i < at.size(); ++i) {
            // Central difference: the change from 1e-5 below to 1e-5 above, divided by 2e-5.
            // Changes this small would drown in the rounding of floats, hence the doubles.
            const VectorXd step = VectorXd::Unit(at.size(), i) * 1e-5;
            EXPECT_NEAR(gradient[i], (descended(at + step) - descended(at - step)) / 2e-5, 2e-6) << i;
        }
    }
}

// Three takes of each of four expressions. The points tell them apart; most features are noise.
struct Takes {
    static constexpr int kPoints = 8, kFeatures = 6, kNodes = 5, kKeyframes = 12;
    std::vector<std::vector<float>> clouds, features, deltas;

    Takes() {
        std::mt19937 random(3);
        std::normal_distribution<float> normal;
        const auto make = [&](int count, float size) {
            std::vector<float> values(count);
            for (float& value : values) value = size * normal(random);
            return values;
        };
        for (int expression = 0; expression < 4; ++expression) {
            // Face and pose are drawn once per expression and shared by its three takes. Each
            // keyframe thus has two others with exactly its deltas, and the right weights can
            // bring the error close to zero.
            const auto face = make(3 * kPoints, 1), pose = make(2 * kNodes, 20);
            for (int take = 0; take < 3; ++take) {
                // Takes differ by a spread of 0.1 where expressions differ by 1, so the points can
                // tell them apart.
                auto cloud = make(3 * kPoints, 0.1f);
                for (std::size_t i = 0; i < face.size(); ++i) cloud[i] += face[i];
                clouds.push_back(cloud);
                // Drawn anew for each take and unrelated to the expression, so training has to
                // learn to disregard the features.
                features.push_back(make(kFeatures, 1));
                deltas.push_back(pose);
            }
        }
    }
    KernelExpressionModel model(int keyframes = kKeyframes) const {
        KernelExpressionModel model;
        for (int k = 0; k < keyframes; ++k)
            model.addKeyframe(clouds[k].data(), 3 * kPoints, features[k].data(), kFeatures, deltas[k].data(),
                              2 * kNodes);
        // Region 0 holds the nodes 0 and 2, region 1 the nodes 1, 3 and 4.
        const std::int32_t nodeRegion[kNodes] = {0, 1, 0, 1, 1};
        EXPECT_TRUE(model.setRegions(nodeRegion, kNodes, 2, 5));
        return model;
    }
    std::vector<float> predicted(KernelExpressionModel& model, int keyframe) const {
        std::vector<float> result(2 * kNodes);
        EXPECT_EQ(model.predict(clouds[keyframe].data(), 3 * kPoints, features[keyframe].data(), kFeatures,
                                result.data(), 2 * kNodes),
                  2 * kNodes);
        return result;
    }
    // The largest miss of a single component over all keyframes, so one bad keyframe cannot hide
    // in an average.
    float worstError(KernelExpressionModel& model) const {
        float worst = 0;
        for (int k = 0; k < kKeyframes; ++k) {
            const auto result = predicted(model, k);
            for (std::size_t i = 0; i < result.size(); ++i) worst = std::max(worst, std::abs(result[i] - deltas[k][i]));
        }
        return worst;
    }
};

std::vector<float> fitOf(const KernelExpressionModel& model) {
    // Without a buffer exportFit only reports the size, which the second call then fills.
    std::vector<float> fit(model.exportFit(nullptr, 0));
    model.exportFit(fit.data(), int(fit.size()));
    return fit;
}

TEST(KernelTraining, bringsTheKeyframesBack) {
    const Takes takes;
    KernelExpressionModel model = takes.model();
    // Guards the test itself: the untrained model has to be clearly wrong, or the small errors
    // after training would prove nothing.
    EXPECT_GT(takes.worstError(model), 5);
    const float before = model.fitMetric(1), after = model.fitMetric(400);
    EXPECT_GT(before, 5);
    EXPECT_LT(after, 0.1f);
    EXPECT_LT(takes.worstError(model), 0.5f);

    // A model built anew from the stored fit predicts the very same.
    const std::vector<float> fit = fitOf(model);
    KernelExpressionModel loaded = takes.model();
    ASSERT_TRUE(loaded.importFit(fit.data(), int(fit.size())));
    // Compared exactly, so the stored fit has to carry everything that the prediction depends on.
    for (int k = 0; k < Takes::kKeyframes; ++k) EXPECT_EQ(takes.predicted(loaded, k), takes.predicted(model, k));
}

TEST(KernelTraining, saysWhenThereIsNothingToLearn) {
    EXPECT_EQ(KernelExpressionModel().fitMetric(400), -1);
    const Takes takes;
    const struct {
        int keyframes, iterations;
        float result;
    } cases[] = {{2, 400, 0}, {3, 0, -1}};
    for (const auto& each : cases) {
        KernelExpressionModel model = takes.model(each.keyframes);
        const auto fit = fitOf(model);
        EXPECT_EQ(model.fitMetric(each.iterations), each.result);
        EXPECT_EQ(fitOf(model), fit);
    }
    // Three takes of one expression: nothing can go wrong, so nothing is learned.
    KernelExpressionModel same = takes.model(3);
    // All three takes have the same deltas, and any normalised blend of equal deltas is those
    // deltas again. Only rounding is left as error.
    EXPECT_NEAR(same.fitMetric(10), 0, 1e-5);
}

TEST(KernelTraining, canBeWatchedAndEnded) {
    const Takes takes;
    KernelExpressionModel model = takes.model(), ended = takes.model();
    std::vector<float> shares;
    const float error = model.fitMetric(100, [&](float share) {
        shares.push_back(share);
        return true;
    });
    // The model trains two regions, and the share must not fall back when the second one begins.
    EXPECT_TRUE(std::is_sorted(shares.begin(), shares.end()));
    EXPECT_GT(shares.back(), 0.9f);
    EXPECT_LE(shares.back(), 1);
    // Being watched must not change the outcome, and training the same keyframes twice has to give
    // the very same error.
    EXPECT_EQ(takes.model().fitMetric(100), error);

    const auto fit = fitOf(ended);
    // A refusal at the first question comes back as -1, and the fit must not show any half-done
    // training.
    EXPECT_EQ(ended.fitMetric(100, [](float) { return false; }), -1);
    EXPECT_EQ(fitOf(ended), fit);
}

}  // namespace
}  // namespace Vantor::Core
