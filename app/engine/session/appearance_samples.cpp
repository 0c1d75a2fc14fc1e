/*
 * Flattens a list of samples into plain arrays and hands them to the engine in one call. Features
 * form a table with one row for each sample, expressions become indices into the holder's list,
 * and each kind of look gets its own table of layers.
 */
#include "app/engine/session/appearance_samples.h"

#include <algorithm>

namespace quillo {

namespace {

/// One kind of look for all samples, each with its own layers: those of sample i stand from offsets[i] to
/// offsets[i + 1].
template <class Value>
struct SampleTable {
    // Looks for layers 7 and 9, then for 9 alone, give offsets 0, 2, 3 and layers 7, 9, 9. A
    // sample without looks repeats the last offset.
    std::vector<std::int32_t> offsets{0};
    std::vector<std::int32_t> layers{};
    std::vector<Value> values{};

    template <class Look>
    void addSample(const OrderedMap<int, Look>& looks) {
        for (const auto& [layer, look] : looks) {
            layers.push_back(layer);
            values.push_back(Value(look));
        }
        offsets.push_back(std::int32_t(layers.size()));
    }
};

// Numbers ids in the order in which they first appear; -1 stands for no id. The index is taken
// before push_back, which may invalidate the iterator.
std::int32_t indexOf(std::vector<QString>& ids, const std::optional<QString>& id) {
    if (!id) return -1;
    const auto found = std::find(ids.begin(), ids.end(), *id);
    const auto index = std::int32_t(found - ids.begin());
    if (found == ids.end()) ids.push_back(*id);
    return index;
}

}  // namespace

void setAppearanceSamples(AppearanceModelHolder& model, std::span<const AppearanceSample> samples, int featureCount) {
    const auto columns = std::size_t(std::max(featureCount, 0));
    std::vector<float> features(samples.size() * columns + 1);  // never null, which the engine would refuse
    std::vector<std::int32_t> expressions;
    SampleTable<float> opacity;
    SampleTable<std::int32_t> visibility, blend;

    model.expressionIds.clear();
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const AppearanceSample& sample = samples[i];
        // With two columns, {50, 50, 9} loses its 9, and {0} leaves the second place at the 0 it
        // was filled with.
        const std::size_t given = std::min(columns, sample.features.size());
        std::copy_n(sample.features.begin(), given, features.begin() + std::ptrdiff_t(i * columns));
        expressions.push_back(indexOf(model.expressionIds, sample.expressionId));
        opacity.addSample(sample.appearance.opacity);
        visibility.addSample(sample.appearance.visibility);
        blend.addSample(sample.appearance.blendMode);
    }
    model.bindings.Appear_SetSamples(model.id, int(columns), int(samples.size()), features.data(), expressions.data(),
                                     opacity.offsets.data(), opacity.layers.data(), opacity.values.data(),
                                     visibility.offsets.data(), visibility.layers.data(), visibility.values.data(),
                                     blend.offsets.data(), blend.layers.data(), blend.values.data());
}

}  // namespace quillo
