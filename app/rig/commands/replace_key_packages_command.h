/*
 * Swaps the whole list of key packages for another and back.
 */
#pragma once

#include "app/document/commands/document_command.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/key_package_list.h"

namespace quillo {

/// Replaces the key packages of the rig; undo brings back the present ones.
class ReplaceKeyPackagesCommand final : public DocumentCommand {
public:
    // The present packages are read here and not in apply(), so the command has to be made just
    // before it is applied.
    ReplaceKeyPackagesCommand(DocumentState& document, std::vector<KeyPackage> packages)
        : document_(document), before_(document.part<KeyPackageList>().packages()), after_(std::move(packages)) {}

    // A copy is handed over, so that redo can do it again.
    void apply() override { document_.part<KeyPackageList>().replaceAll(after_); }
    void undo() override { document_.part<KeyPackageList>().replaceAll(before_); }

private:
    DocumentState& document_;
    const std::vector<KeyPackage> before_;
    const std::vector<KeyPackage> after_;
};

}  // namespace quillo
