#pragma once

#include <optional>

#include "app/base/lifetime_guard.h"
#include "app/engine/context/editor_part.h"
#include "app/notices/notice_centre.h"
#include "app/rig/commands/cage_retrofit_service.h"

namespace quillo {

struct EditorContext;

/// Tells the artist, after a cage got another shape, how well what was authored for the old one has followed.
class RetrofitNotices final : public EditorPart {
public:
    RetrofitNotices(EditorContext& session, NoticeCentre& notices);

    void reset() override { told_.reset(); }
    void dispose() override;

private:
    void tell();

    EditorContext& session_;
    NoticeCentre& notices_;
    std::optional<CageRetrofitService::LayerReports> told_;
    LifetimeGuard guard_;
    Subscription reports_;
};

/// What it says of a cage edit. `isTrained`: the rig was taught with what has changed now.
Notice retrofitNotice(DocumentState& document, const CageRetrofitService::LayerReports& reports, bool isTrained);

}  // namespace quillo
