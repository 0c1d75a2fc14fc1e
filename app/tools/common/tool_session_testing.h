#pragma once

// A layer with a mesh and a square cage, and one tool at hand, for tests of the canvas tools. The view isn't zoomed: places
// on the canvas are those of the document, and of the layer.

#include "app/rig/ffd/caged_layer_testing.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/tools/tool_manager.h"

namespace quillo {

template <class Tool>
struct ToolSession : CagedLayer {
    FfdBasisCache bases{document, engine, nullptr};
    ActiveTool choice;
    ToolManager tools{context, &choice};
    Tool& tool;

    explicit ToolSession(AppTool name = AppTool::mesh) : tool(addTool(name)) {
        document.selection.select(kLayer);
        choice.set(name);
    }
    ~ToolSession() { tools.dispose(); }

    void drag(QPointF from, std::initializer_list<QPointF> to, Qt::KeyboardModifiers keys = {}) {
        tool.press({from, keys});
        for (const QPointF& place : to) tool.move({place, keys});
        tool.release({to.size() ? *std::prev(to.end()) : from, keys});
    }
    void click(QPointF at, Qt::KeyboardModifiers keys = {}) { drag(at, {}, keys); }
    std::size_t steps() const { return commands.undoList().size(); }

private:
    Tool& addTool(AppTool name) {
        context.parts.lend(bases);
        context.parts.lend(tools);
        auto made = std::make_unique<Tool>(context);
        Tool& tool = *made;
        context.parts.lend(tool);
        tools.add(name, std::move(made));
        return tool;
    }
};

}  // namespace quillo
