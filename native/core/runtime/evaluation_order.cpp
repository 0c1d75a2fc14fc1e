#include <algorithm>
#include <cstddef>
#include <queue>

#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

// The order is that of going through the layers in file order, again and again, each time taking those
// whose owner and transport parents are taken already, until nothing is left but layers that wait for each
// other. Round by round that would take the square of the layers' number; so every layer's round is told
// from those of the layers that it waits for.
void RuntimeModel::buildEvaluationOrder() {
    std::map<LayerId, std::size_t> placeOf;
    std::vector<LayerState*> layers;  // in file order
    for (const LayerRecord& record : data_.layers)
        if (placeOf.emplace(record.id, layers.size()).second) layers.push_back(findLayer(record.id));

    for (LayerState* layer : layers)
        for (const MemberBindingRecord* binding : layer->memberBindings) {
            LayerState* const member = findLayer(binding->member);
            if (member && !member->ridesOnParents() && member->ownerUnifiedId < 0)
                member->ownerUnifiedId = binding->unified;
        }

    std::vector<std::vector<std::size_t>> waiting(layers.size());  // for each layer: those that it holds up
    std::vector<std::size_t> missing(layers.size(), 0);
    for (std::size_t i = 0; i < layers.size(); ++i) {
        const auto waitFor = [&](LayerId other) {
            waiting[placeOf.at(other)].push_back(i);
            ++missing[i];
        };
        if (layers[i]->ownerUnifiedId >= 0) waitFor(layers[i]->ownerUnifiedId);
        for (LayerId parent : layers[i]->transportParents) waitFor(parent);
    }

    struct Turn {
        std::size_t round;
        std::size_t place;
        auto operator<=>(const Turn&) const = default;
    };
    std::vector<std::size_t> round(layers.size(), 0);
    std::priority_queue<Turn, std::vector<Turn>, std::greater<>> ready;
    for (std::size_t i = 0; i < layers.size(); ++i)
        if (missing[i] == 0) ready.push({0, i});

    evaluationOrder_.clear();
    std::vector<bool> taken(layers.size(), false);
    while (!ready.empty()) {
        const Turn turn = ready.top();
        ready.pop();
        taken[turn.place] = true;
        evaluationOrder_.push_back(layers[turn.place]->record->id);
        for (std::size_t next : waiting[turn.place]) {
            round[next] = std::max(round[next], turn.round + (next < turn.place));
            if (--missing[next] == 0) ready.push({round[next], next});
        }
    }
    for (std::size_t i = 0; i < layers.size(); ++i)
        if (!taken[i]) evaluationOrder_.push_back(layers[i]->record->id);
}

}  // namespace Vantor::Core
