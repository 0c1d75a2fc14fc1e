#pragma once

#include <cstdint>
#include <vector>

#include "native/imaging/psd/channel_rows.h"

namespace Vantor::Psd {

// The rows of a mask with a soft edge, from the top: each byte is the mean of those up to `feather` pixels around it.
// The mask is read twice, where rows enter the blur and where they leave it, so that none of them is kept.
class FeatheredRows {
public:
    // Both readers stand at the mask's first row.
    FeatheredRows(ChannelRows entering, ChannelRows leaving, std::int32_t width, std::int32_t height, double feather);

    void next(std::uint8_t* row);

private:
    ChannelRows entering_;
    ChannelRows leaving_;
    std::int32_t height_;
    std::int64_t radius_ = 0;  // 0: the mask stays sharp
    std::int64_t row_ = 0;
    std::int64_t rowsEntered_ = 0;

    // The blur's window is as high as the radius allows, and no wider than the mask.
    std::size_t reach_ = 0;
    std::vector<std::uint8_t> samples_;   // one row
    std::vector<std::uint32_t> columns_;  // of each column, the sum of the rows in the window; zeros beyond the ends
    std::vector<double> shares_;          // of each column, one by the number of columns in the window
};

}  // namespace Vantor::Psd
