/*
 * Polls every 20 milliseconds, asking the guard first because an ended session must not be
 * touched.
 */
#include "app/document/open/until_loaded.h"

#include <QCoroTimer>

#include "app/engine/context/editor_session.h"

namespace quillo {

Task<> untilLoaded(EditorSession& session) {
    const WeakGuard alive = session.watch();
    while (alive && session.isLoading()) co_await QCoro::sleepFor(std::chrono::milliseconds(20));
}

}  // namespace quillo
