#pragma once

#include "app/base/change_notifier.h"

namespace quillo {

class LayerViewSource;

/// Tells when a painted document looks different: a layer's looks or its mesh changed.
class RepaintSignal : public ChangeNotifier {
public:
    /// Follows the layers that the source has now. Call it again whenever its layer tree or its meshes change.
    void follow(LayerViewSource& source);
    void stop() { layers_.clear(); }

private:
    ListenerScope layers_;
};

}  // namespace quillo
