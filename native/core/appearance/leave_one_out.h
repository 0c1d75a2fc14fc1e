// Measures how well each sample's opacities are predicted from the other samples.
#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <span>
#include <vector>

#include "native/core/appearance/layer_cell.h"

namespace Vantor::Core {

class LeaveOneOut {
public:
    struct Error {
        double sumOfSquares = 0;
        std::int32_t terms = 0;  // opacities that other samples could predict
    };

    // `features`: one column per sample. `opacities`: by layer, then sample.
    LeaveOneOut(Eigen::Map<const Eigen::MatrixXd> features, std::span<const LayerCell> opacities);

    // `parameters`: the logarithms of the bandwidth and of each feature's weight, then each sample's bias.
    // `gradient` becomes that of the sum of squares.
    Error measure(const Eigen::ArrayXd& parameters, Eigen::ArrayXd& gradient);

private:
    struct Holder {
        std::int32_t sample;
        double value;
    };
    // An opacity to predict from the samples that also give one to its layer.
    struct Target {
        double value;
        std::size_t firstHolder, endHolder;
    };

    Error measureSample(Eigen::Index held);

    Eigen::Map<const Eigen::MatrixXd> features_;
    std::vector<Holder> holders_;
    std::vector<std::vector<Target>> targets_;  // by sample

    Eigen::ArrayXd weights_;  // of the other samples for the one held out
    Eigen::ArrayXd pull_;     // how the error grows with each of these weights
};

}  // namespace Vantor::Core
