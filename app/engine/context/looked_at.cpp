/*
 * Keeps one look per owner and runs its callbacks as looks begin, end or are put aside. What
 * connects the methods is the weak token aside_: while a caller holds a copy of it, a look that
 * begins is given back at once, and when the last copy goes, the deleter shows the looks again.
 */
#include "app/engine/context/looked_at.h"

#include <algorithm>
#include <utility>

#include "app/base/guarded.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/workspace_port.h"

namespace quillo {

LookedAt::LookedAt(EditorContext& session)
    : rig_(session.liveRig),
      workspace_(session.workspace.workspace()),
      left_(session.workspace.listen([this, &port = session.workspace] {
          // The port also tells of tools and panels, so only a workspace other than the remembered
          // one ends the looks.
          if (std::exchange(workspace_, port.workspace()) != port.workspace()) endAll();
      })) {}

std::vector<LookedAt::Entry>::iterator LookedAt::find(const void* owner) {
    return std::ranges::find(looks_, owner, &Entry::owner);
}

void LookedAt::begin(const void* owner, Look look) {
    if (!aside_.expired()) look.giveBack();
    if (const auto found = find(owner); found != looks_.end()) found->look = std::move(look);
    else looks_.push_back({owner, std::move(look)});
}

void LookedAt::end(const void* owner) {
    const auto found = find(owner);
    if (found == looks_.end()) return;
    const Look look = std::move(found->look);
    // Erased before its callbacks run, so that they find the owner without a look and may begin a
    // new one.
    looks_.erase(found);
    if (aside_.expired()) look.giveBack();
    if (look.onEnd) look.onEnd();
}

void LookedAt::endAll() {
    // end() erases from looks_, so the owners are collected first.
    std::vector<const void*> owners;
    for (const Entry& entry : looks_)
        if (!entry.look.isDriven) owners.push_back(entry.owner);
    for (const void* owner : owners) end(owner);
}

std::shared_ptr<const void> LookedAt::putAside(const void* except) {
    // A nested call shares the first token; its own `except` has no effect.
    if (auto aside = aside_.lock()) return aside;
    for (const Entry& entry : looks_)
        if (entry.owner != except) entry.look.giveBack();
    // The deleter frees nothing, and does nothing once dispose() has renewed the guard.
    const std::shared_ptr<const void> aside(this, [this, except, alive = guard_.watch()](const void*) {
        if (!alive) return;
        const std::vector<Entry> looks = looks_;  // what is shown may begin anew
        for (const Entry& entry : looks)
            if (entry.owner != except) runGuarded("LookedAt", entry.look.show);
        // An audience is not to see the rig without them, not even for one picture.
        if (!looks.empty()) runGuarded("LookedAt", [this] { rig_.bringCages(); });
    });
    aside_ = aside;
    return aside;
}

void LookedAt::dispose() {
    guard_.renew();
    left_.reset();
    looks_.clear();
}

}  // namespace quillo
