/*
 * Blurs a mask with a sliding box whose cost per pixel does not grow with the radius. Each call
 * adds the rows that enter the window to per-column sums, subtracts the one that leaves, then
 * slides a second sum across the columns. At the mask's edges the mean is taken over the pixels
 * inside only.
 */
#include "native/imaging/import/feathered_rows.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Vantor::Psd {

FeatheredRows::FeatheredRows(ChannelRows entering, ChannelRows leaving, std::int32_t width, std::int32_t height,
                             double feather)
    : entering_(std::move(entering)), leaving_(std::move(leaving)), height_(height) {
    const float rounded = std::round(static_cast<float>(feather));
    // Written as a negation so that NaN, too, leaves the radius at 0. A feather of 0.5 rounds to 1
    // and blurs.
    if (!(rounded >= 1)) return;
    // A wider window than the mask holds nothing more.
    radius_ = static_cast<std::int64_t>(std::min(rounded, static_cast<float>(std::max(width, height))));
    const std::int64_t reach = std::min<std::int64_t>(radius_, width - 1);
    reach_ = static_cast<std::size_t>(reach);
    samples_.resize(width);
    // The zeros on both sides let the sliding sum run past the ends without checks.
    columns_.resize(reach_ + 1 + width + reach_);
    shares_.reserve(width);
    for (std::int64_t column = 0; column < width; ++column) {
        const std::int64_t inside =
            std::min<std::int64_t>(column + reach, width - 1) - std::max(column - reach, std::int64_t{0}) + 1;
        shares_.push_back(1.0 / static_cast<double>(inside));
    }
}

void FeatheredRows::next(std::uint8_t* row) {
    if (radius_ == 0) {
        entering_.next(row);
        return;
    }
    std::uint32_t* const first = columns_.data() + reach_ + 1;
    // The first call reads radius + 1 rows, later ones at most one.
    for (; rowsEntered_ <= std::min<std::int64_t>(row_ + radius_, height_ - 1); ++rowsEntered_) {
        entering_.next(samples_.data());
        for (std::size_t column = 0; column < samples_.size(); ++column) first[column] += samples_[column];
    }
    const std::int64_t rowsLeft = std::max<std::int64_t>(row_ - radius_, 0);
    if (rowsLeft > 0) {
        leaving_.next(samples_.data());
        for (std::size_t column = 0; column < samples_.size(); ++column) first[column] -= samples_[column];
    }
    ++row_;

    const double rowShare = 1.0 / static_cast<double>(rowsEntered_ - rowsLeft);
    const std::uint32_t* const leaving = columns_.data();
    const std::uint32_t* const entering = leaving + 2 * reach_ + 1;
    // This is the window around column -1; the first step of the loop moves it to column 0.
    std::uint64_t sum = std::accumulate(leaving, entering, std::uint64_t{0});
    for (std::size_t column = 0; column < samples_.size(); ++column) {
        sum += entering[column];
        sum -= leaving[column];
        // The half keeps a whole mean from ending just below itself.
        row[column] = static_cast<std::uint8_t>((static_cast<double>(sum) + 0.5) * (shares_[column] * rowShare));
    }
}

}  // namespace Vantor::Psd
