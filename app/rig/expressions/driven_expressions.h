#pragma once

#include <QString>

#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// Blends expressions on the live rig, for a preview that leaves the document alone:
/// `session.part<DrivenExpressions>()`.
class DrivenExpressions final : public EditorPart {
public:
    explicit DrivenExpressions(EditorContext& session) : session_(session) {}

    /// Weights by expression id. Expressions of the drive before that are not among them go back to 0.
    void drive(OrderedMap<QString, double> weights);
    /// Shows the rig as it was authored: no tracker moves its expressions, and nothing is looked at any more.
    void release();

    void reset() override { driven_.clear(); }

private:
    EditorContext& session_;
    OrderedSet<QString> driven_;
};

}  // namespace quillo
