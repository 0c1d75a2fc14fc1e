#pragma once

#include <functional>
#include <utility>

#include "app/document/commands/document_command.h"

namespace quillo {

/// An edit made of two functions, which share what one of them keeps for the other.
class ClosureCommand final : public DocumentCommand {
public:
    ClosureCommand(std::function<void()> apply, std::function<void()> undo, OrderedSet<int> layerIds = {})
        : apply_(std::move(apply)), undo_(std::move(undo)), layerIds_(std::move(layerIds)) {}

    void apply() override { apply_(); }
    void undo() override { undo_(); }
    OrderedSet<int> affectedLayerIds() const override { return layerIds_; }

private:
    const std::function<void()> apply_;
    const std::function<void()> undo_;
    const OrderedSet<int> layerIds_;
};

}  // namespace quillo
