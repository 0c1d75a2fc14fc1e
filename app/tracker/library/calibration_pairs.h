/*
 * Holds a list of calibration pairs that is replaced only as a whole; the new list is in place
 * before listeners are told, so they can read it.
 */
#pragma once

#include <vector>

#include "app/base/change_notifier.h"
#include "app/tracker/model/tracked_keyframe.h"

namespace quillo {

/// The calibration of a document: `document.part<CalibrationPairs>()`.
class CalibrationPairs : public ChangeNotifier {
public:
    const std::vector<CalibrationPair>& pairs() const { return pairs_; }

    void replaceAll(std::vector<CalibrationPair> pairs) {
        pairs_ = std::move(pairs);
        notifyListeners();
    }

private:
    std::vector<CalibrationPair> pairs_;
};

}  // namespace quillo
