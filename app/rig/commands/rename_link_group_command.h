#pragma once

#include "app/document/commands/document_command.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/groups/layer_groups.h"

namespace quillo {

/// Names a group of layers that the artist keeps together. A blank name brings back the default one.
class RenameLinkGroupCommand final : public DocumentCommand {
public:
    RenameLinkGroupCommand(DocumentState& document, QString groupId, QString name)
        : document_(document),
          groupId_(std::move(groupId)),
          before_(document.part<LayerGroups>().nameOf(groupId_).value_or(QString())),
          after_(std::move(name)) {}

    void apply() override { document_.part<LayerGroups>().setName(groupId_, after_); }
    void undo() override { document_.part<LayerGroups>().setName(groupId_, before_); }

private:
    DocumentState& document_;
    const QString groupId_;
    const QString before_;
    const QString after_;
};

}  // namespace quillo
