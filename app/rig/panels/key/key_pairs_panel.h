/*
 * Declares a panel that shows the key packages of a session as a read-only list, built from rows
 * per package and per sample.
 */
#pragma once

#include "app/base/rig_enums.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
struct KeyPackage;
struct KeyPackageSample;

/// Which keys show which expressions.
class KeyPairsPanel final : public Panel {
public:
    explicit KeyPairsPanel(EditorContext& session) : session_(session) {}

protected:
    View build() override;

private:
    Views rowsOf(const KeyPackage& package);
    View sampleRow(QString title, const KeyPackageSample& sample);

    // Held by reference, so the session must outlive the panel.
    EditorContext& session_;
};

}  // namespace quillo
