/*
 * Binds a member layer in a real engine, deletes the layer through a command and undoes that, to
 * see that binding, memory and cage basis go and that the basis can be built again.
 */
#include "app/rig/mesh/layer_lifecycle.h"

#include <gmock/gmock.h>

#include "app/rig/commands/layer_removal.h"
#include "app/rig/ffd/caged_layer_testing.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/mesh/mesh_binding.h"

namespace quillo {

TEST(LayerLifecycle, FreesWhatTheEngineHoldsForADeletedLayer) {
    constexpr int kLayer = CagedLayer::kLayer;
    constexpr int kUnified = 20;
    CagedLayer session;
    FfdBasisCache bases(session.document, session.engine, nullptr);
    LayerLifecycle lifecycle(session.context, bases);
    auto* const evaluate = builtEngine().library.function<decltype(::Members_Eval)>("Members_Eval");
    const float triangle[] = {0, 0, 10, 0, 0, 10};
    const float affine[] = {1, 0, 0, 1, 0, 0};
    float member[] = {-1, -1, -1, -1};
    const auto evaluateMember = [&] {
        return evaluate(session.engine.engine(), kUnified, kLayer, triangle, 3, affine, member, 2);
    };

    // The second vertex is bound to nothing.
    bindMembersToMesh(session.engine, kUnified, kLayer, {.indices = {0, 1, 2}, .weights = {0.5f, 0.25f, 0.25f}}, 2);
    EXPECT_EQ(evaluateMember(), 1);
    // The weights give 0.5 * (0, 0) + 0.25 * (10, 0) + 0.25 * (0, 10) = (2.5, 2.5). The unbound
    // second vertex may hold anything.
    EXPECT_THAT(member, testing::ElementsAre(2.5, 2.5, testing::_, testing::_));
    ASSERT_TRUE(bases.basisFor(kLayer, session.cage()));
    // Measured once both the binding and the basis exist, as the baseline for the drop after the
    // deletion.
    const std::int64_t memory = builtEngine().engine.Engine_RigMemoryBytes(session.engine.engine());

    session.commands.push(std::make_unique<DeleteLayerCommand>(session.document, session.pixels, kLayer));
    EXPECT_EQ(evaluateMember(), 0);
    EXPECT_LT(builtEngine().engine.Engine_RigMemoryBytes(session.engine.engine()), memory);
    session.commands.undo();
    // Undo brings back the layer but not its basis, which is built again when next asked for.
    EXPECT_FALSE(bases.isCurrent(kLayer));
    EXPECT_TRUE(bases.basisFor(kLayer, session.cage()));
}

}  // namespace quillo
