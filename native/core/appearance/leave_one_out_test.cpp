/*
 * Compares the gradient that LeaveOneOut computes with one estimated from its error alone. Random
 * features and opacities, with a lone sample and a repeated one among them, go through measure
 * once for the gradient and then twice per parameter for the error slightly above and below.
 */
#include "native/core/appearance/leave_one_out.h"

#include <gtest/gtest.h>

#include <random>

namespace Vantor::Core {
namespace {

TEST(LeaveOneOut, GivesTheGradientOfItsError) {
    constexpr Eigen::Index kFeatures = 3, kSamples = 7;
    std::mt19937 random(3);
    std::uniform_real_distribution<double> value(0, 1);
    const Eigen::MatrixXd features = Eigen::MatrixXd::NullaryExpr(kFeatures, kSamples, [&] { return value(random); });
    std::vector<LayerCell> opacities;
    for (std::int32_t layer = 0; layer < 4; ++layer) {
        for (std::int32_t sample = 0; sample < kSamples; ++sample) {
            // Layer 3 has a single sample; some say two things of one layer.
            if (layer == 3 ? sample == 2 : (layer + sample) % 3 != 0)
                opacities.push_back({layer, sample, float(value(random))});
            // Sample 4 already has an opacity on layer 1, as (1 + 4) % 3 is 2, so this is its
            // second.
            if (layer == 1 && sample == 4) opacities.push_back({layer, sample, 0.9f});
        }
    }
    LeaveOneOut leaveOneOut({features.data(), kFeatures, kSamples}, opacities);

    Eigen::ArrayXd parameters = Eigen::ArrayXd::NullaryExpr(
        1 + kFeatures + kSamples, [&] { return value(random) - 0.8; });
    Eigen::ArrayXd gradient, unused;
    const LeaveOneOut::Error error = leaveOneOut.measure(parameters, gradient);
    // Only the lone opacity of layer 3 has nobody to predict it; the repeated one counts.
    EXPECT_EQ(error.terms, static_cast<std::int32_t>(opacities.size()) - 1);
    // Keeps the comparison from passing merely because a derivative is close to 0.
    EXPECT_GT(gradient.abs().minCoeff(), 1e-4);
    for (Eigen::Index i = 0; i < parameters.size(); ++i) {
        constexpr double kStep = 1e-5;
        const double kept = parameters[i];
        parameters[i] = kept + kStep;
        const double above = leaveOneOut.measure(parameters, unused).sumOfSquares;
        parameters[i] = kept - kStep;
        const double below = leaveOneOut.measure(parameters, unused).sumOfSquares;
        // Restores the exact value, as adding and subtracting the step could leave a rounding
        // error for the next parameters.
        parameters[i] = kept;
        EXPECT_NEAR(gradient[i], (above - below) / (2 * kStep), 1e-7) << "parameter " << i;
    }
}

}  // namespace
}  // namespace Vantor::Core
