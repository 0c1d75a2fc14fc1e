/*
 * Turns a cage, given as nodes with tunings and neighbour lists, into a soft body. Links hold
 * neighbours at their distance, bends hold the neighbours around a node apart from each other, and
 * anchors tie free nodes to their rest places. Frequencies become compliances by way of the joined
 * nodes' inverse masses, so the nodes must be added before everything else. A physics record from
 * a model is flattened to the same arrays and takes the same path.
 */
#include "native/core/softbody/cage_body.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <vector>

#include "native/core/reader/model_data.h"
#include "native/core/softbody/place.h"

namespace Vantor::Core {

namespace {

constexpr float kRigidFrequency = 60;  // Hz; links are no softer from here on
constexpr float kNoLimit = 1e9f;
// Far beyond any drawn cage (a node in a grid has six). Keeps a damaged file from asking for all memory.
constexpr std::size_t kMostBends = 4'000'000;

struct Compliance {
    float compliance = 0;  // rigid by default
    float damping = 0;
};

// A spring that swings two nodes, whose inverse masses add up to `inverseMass`, at a frequency in Hz.
Compliance springCompliance(float frequency, float dampingRatio, float inverseMass) {
    // Compliance is the inverse of the stiffness omega² / inverseMass. At 1 Hz, ratio 0.5 and
    // inverse mass 2, omega is 6.28, which gives a compliance of 0.051 and a damping of 3.14.
    // Frequency and inverse mass must be above zero, since both are divided by.
    const double omega = 2 * std::numbers::pi * frequency;
    return {float(inverseMass / (omega * omega)), float(2 * std::max(0.0f, dampingRatio) * omega / inverseMass)};
}

// A NaN in the node's tuning means that the body's value applies. Going through an array of
// numbers covers every field without naming it. If the body has NaN too, it remains, and tests
// such as !(frequency > 0) then count it as off.
PhysicsTuning withDefaults(const PhysicsTuning& node, const PhysicsTuning& body) {
    auto numbers = std::bit_cast<PhysicsNumbers>(node);
    const auto defaults = std::bit_cast<PhysicsNumbers>(body);
    for (std::size_t i = 0; i < numbers.size(); ++i)
        if (std::isnan(numbers[i])) numbers[i] = defaults[i];
    return std::bit_cast<PhysicsTuning>(numbers);
}

// Copies the specs because the defaults are written into them, but the neighbour indices stay a
// view of the caller's array, which must outlive the builder.
class CageBodyBuilder {
public:
    CageBodyBuilder(const CageBodySettings& settings, std::span<const CageNodeSpec> nodes,
                    const CageNeighbours& neighbours)
        : specs_(nodes.begin(), nodes.end()), neighbours_(neighbours) {
        for (CageNodeSpec& spec : specs_) spec.tuning = withDefaults(spec.tuning, settings.tuning);
    }

    void addNodes() {
        for (const CageNodeSpec& spec : specs_) {
            const Vector2 place{spec.x, spec.y};
            // An inverse mass of 0 makes a node immovable. For the others the floor caps it at
            // 1000, also for a mass that is zero, negative or NaN, as std::max returns its first
            // argument when the comparison fails.
            const float inverseMass = spec.fixed != 0 ? 0 : 1 / std::max(0.001f, spec.tuning.mass);
            parts.nodes.push_back({place, place, inverseMass, -1, place});
        }
    }

    // A pair of nodes gets its link from the lower one's list.
    void addLinks() {
        // The test j > i also drops negative indices and a node listed as its own neighbour. If 5
        // lists 2 but 2 does not list 5, they get no link.
        for (std::int32_t i = 0; i < nodeCount(); ++i)
            for (const std::int32_t j : neighboursOf(i))
                if (j > i && j < nodeCount()) addLink(i, j);
    }

    // Each pair of a node's neighbours gets a bend, so the number grows with the square: six
    // neighbours make 6 * 5 / 2 = 15.
    void addBends() {
        std::vector<std::int32_t> around;
        for (std::int32_t centre = 0; centre < nodeCount(); ++centre) {
            around.clear();
            for (const std::int32_t j : neighboursOf(centre))
                if (j >= 0 && j < nodeCount()) around.push_back(j);
            // Sorting brings duplicates together for std::unique, so that no pair is bent twice
            // around one centre and no neighbour is paired with itself.
            std::sort(around.begin(), around.end());
            around.erase(std::unique(around.begin(), around.end()), around.end());
            // Tested before the bends of this centre are added, so the list can't outgrow the
            // limit. Without neighbours size() - 1 wraps around, but the product with 0 is still
            // 0.
            if (around.size() * (around.size() - 1) / 2 + parts.bends.size() > kMostBends)
                throw std::length_error("too many neighbours in a physics cage");
            for (auto p = around.begin(); p != around.end(); ++p)
                for (auto q = p + 1; q != around.end(); ++q) addBend(centre, *p, *q);
        }
    }

    void addAnchors() {
        for (std::int32_t i = 0; i < nodeCount(); ++i) {
            const CageNodeSpec& spec = specs_[i];
            // A fixed node can't move and needs no anchor.
            if (spec.fixed != 0 || !(spec.tuning.frequency > 0)) continue;
            XpbdAnchor anchor;
            anchor.node = i;
            anchor.target = parts.nodes[i].rest;
            anchor.frequency = spec.tuning.frequency;
            anchor.dampingRatio = std::max(0.0f, spec.tuning.damping);
            anchor.sag = spec.tuning.sag;
            parts.anchors.push_back(anchor);
        }
    }

    XpbdParts parts;

private:
    std::int32_t nodeCount() const { return static_cast<std::int32_t>(specs_.size()); }

    std::span<const std::int32_t> neighboursOf(std::int32_t node) const {
        const std::int32_t from = neighbours_.offsets[node];
        return neighbours_.indices.subspan(from, neighbours_.offsets[node + 1] - from);
    }

    float inverseMassOf(std::int32_t a, std::int32_t b) const {
        return parts.nodes[a].inverseMass + parts.nodes[b].inverseMass;
    }
    float distance(std::int32_t a, std::int32_t b) const {
        return lengthOf(parts.nodes[b].position - parts.nodes[a].position);
    }

    void addLink(std::int32_t i, std::int32_t j) {
        const PhysicsTuning &a = specs_[i].tuning, &b = specs_[j].tuning;
        // The stiffer end decides frequency and damping together: between 5 Hz and 20 Hz the link
        // takes both values from the 20 Hz node. At equal frequencies the lower node's damping
        // counts.
        const PhysicsTuning& stiffer = b.linkFrequency > a.linkFrequency ? b : a;
        if (!(stiffer.linkFrequency > 0)) return;
        const float inverseMass = inverseMassOf(i, j);
        Compliance spring;
        // Otherwise the link stays rigid, with zero compliance. The mass test keeps two fixed
        // nodes, whose sum is 0, from causing a division by zero.
        if (stiffer.linkFrequency < kRigidFrequency && inverseMass > 0)
            spring = springCompliance(stiffer.linkFrequency, stiffer.linkDamping, inverseMass);
        parts.links.push_back({i, j, distance(i, j), spring.compliance, spring.damping});
    }

    void addBend(std::int32_t centre, std::int32_t p, std::int32_t q) {
        const PhysicsTuning& tuning = specs_[centre].tuning;
        const float inverseMass = inverseMassOf(p, q);
        Compliance spring;
        // A link without a frequency is left out, but such a bend is still stored, with kBendOff
        // as its compliance. Bends have no threshold at 60 Hz; only an infinite frequency, or two
        // fixed ends, makes them rigid.
        if (!(tuning.bendFrequency > 0))
            spring.compliance = kBendOff;
        else if (std::isfinite(tuning.bendFrequency) && inverseMass > 0)
            spring = springCompliance(tuning.bendFrequency, tuning.bendDamping, inverseMass);
        const float side = bendSideSign(parts.nodes[p].rest, parts.nodes[centre].rest, parts.nodes[q].rest);
        parts.bends.push_back({p, q, centre, distance(p, q), spring.compliance, spring.damping, side});
    }

    std::vector<CageNodeSpec> specs_;
    CageNeighbours neighbours_;
};

}  // namespace

XpbdBody buildFromCage(const CageBodySettings& settings, std::span<const CageNodeSpec> nodes,
                      const CageNeighbours& neighbours, bool limitSpeeds) {
    CageBodyBuilder builder(settings, nodes, neighbours);
    XpbdParts& parts = builder.parts;
    // Written so that NaN gives 1 substep and no settling.
    parts.settings.substeps = settings.substeps > 1 ? static_cast<std::int32_t>(std::min(settings.substeps, 16.0f)) : 1;
    // An infinite time also counts as none.
    parts.settleTime = settings.settle >= 0 && std::isfinite(settings.settle) ? settings.settle : 0;
    if (!limitSpeeds) parts.settings.maxJump = parts.settings.maxSpeed = kNoLimit;
    builder.addNodes();
    builder.addLinks();
    builder.addBends();
    builder.addAnchors();

    XpbdBody body(std::move(parts));
    body.reset();
    return body;
}

XpbdBody bodyFromRecord(const PhysicsRecord& record) {
    // The record itself is passed as the tuning, and so is each node record below; only their
    // tuning values are taken over.
    const CageBodySettings settings{float(record.substeps), record, record.settle};
    std::vector<CageNodeSpec> nodes;
    // Each node appends the end of its links, so nodes with 2 and 3 links give the offsets 0, 2,
    // 5. The leading 0 is where the first node's slice begins.
    std::vector<std::int32_t> offsets{0}, indices;
    for (const PhysicsNodeRecord& node : record.nodes) {
        nodes.push_back({node.rx, node.ry, node.fixed ? 1.0f : 0.0f, node});
        indices.insert(indices.end(), node.links.begin(), node.links.end());
        offsets.push_back(static_cast<std::int32_t>(indices.size()));
    }
    return buildFromCage(settings, nodes, {offsets, indices}, true);
}

}  // namespace Vantor::Core
