#pragma once

#include "app/base/enum_names.h"
#include "app/files/tracker/recording.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class MocapController;
class MocapLibrary;

QUILLO_ENUM_AS(MocapLibraryView, "_PhysicalView", snapshots, clips)

/// Lists the document's snapshots or takes: a click shows or plays one.
class MocapLibraryPanel final : public Panel {
public:
    explicit MocapLibraryPanel(EditorContext& session);

protected:
    View build() override;

private:
    View list();
    View takeRow(std::size_t index);
    View snapshotRow(std::size_t index);
    void showMenu(QPoint at, const QString& row, bool isHighlighted, std::function<void()> remove);
    void rename(std::optional<QString> row);

    EditorContext& session_;
    MocapLibrary& library_;
    MocapController& mocap_;
    MocapLibraryView view_ = MocapLibraryView::clips;
    TextController search_;
    std::optional<QString> renamed_;  // the row whose name is being changed
    std::optional<std::size_t> shownSnapshot_;
    std::vector<std::size_t> rows_;  // places in the library's list, of the last build
};

}  // namespace quillo
