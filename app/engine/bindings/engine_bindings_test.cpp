/*
 * Checks the bindings against the engine library of this build: late lookup, the reading of
 * returned lists and texts, and work on another thread.
 */
#include "app/engine/bindings/engine_bindings.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/bindings/engine_worker_service.h"

namespace quillo {

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(EngineFunction, IsMissedOnlyWhenItIsCalled) {
    const EngineFunction<int()> lacking(builtEngine().library, "Core_Dance");
    // A failed lookup throws before the pointer is stored, so the second call has to look again
    // and fail in the same way.
    for (int call = 0; call < 2; ++call)
        EXPECT_THAT([&] { lacking(); }, ThrowsMessage<platform::LibraryError>(HasSubstr("has no function Core_Dance")));
    EXPECT_EQ(builtEngine().core.Core_Update(nullptr, 0), kCoreNullModel);
}

TEST(EngineValues, AreReadWithCare) {
    const BuiltEngine& built = builtEngine();
    // Without a model the engine returns null, which becomes an empty list before the count is
    // looked at.
    EXPECT_TRUE(engineList(built.core.Core_DrawOrder, nullptr).empty());
    EXPECT_EQ(engineText(nullptr), QString());
    // The UTF-8 bytes C3 A9 carry the bits 00011 and 101001, together E9.
    EXPECT_EQ(engineText("\xC3\xA9"), QString(QChar(0xE9)));

    const float values[4] = {1, 2, 3, 4};
    EXPECT_NO_THROW(detail::checkEngineList(values, 0, alignof(float)));
    EXPECT_THROW(detail::checkEngineList(values, -1, alignof(float)), std::runtime_error);
    // One byte past a float's address can't be a multiple of its alignment. The pointer is only
    // checked, not read.
    EXPECT_THROW(detail::checkEngineList(reinterpret_cast<const char*>(values) + 1, 1, alignof(float)),
                 std::runtime_error);
}

TEST(EngineWorkerService, GivesEachPieceOfWorkItsOwnBindings) {
    const EngineWorkerService workers(builtEnginePath());
    const auto failedLoad = [](const EngineBindings& engine, const QByteArray& file) {
        std::int32_t status = kCoreOk;
        EXPECT_EQ(engine.Core_LoadLiveModel(reinterpret_cast<const std::uint8_t*>(file.data()), file.size(), nullptr,
                                            &status),
                  nullptr);
        // The text is read and turned into a QString inside the worker, because the error belongs
        // to the thread that made it.
        return std::pair(status, engineText(engine.Core_LastError(nullptr)));
    };
    const auto [status, text] =
        valueOf(workers.runWithEngineInWorker(failedLoad, QByteArray("no model at all")));
    EXPECT_EQ(status, kCoreNoModelFile);
    EXPECT_TRUE(text.startsWith("vantor_core: ")) << text.toStdString();
    // The worker's error is its own thread's.
    EXPECT_STREQ(builtEngine().core.Core_LastError(nullptr), "vantor_core: invalid model handle (null or unloaded)");

    const EngineWorkerService lost("/nowhere/librigbridge.so");
    // The work calls no engine function, yet the missing file is reported.
    EXPECT_EQ(failureOf(lost.runWithEngineInWorker([](const EngineBindings&) {})),
              "/nowhere/librigbridge.so: the file is missing");
}

}  // namespace quillo
