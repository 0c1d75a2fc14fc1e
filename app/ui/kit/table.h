#pragma once

#include <set>
#include <unordered_map>
#include <vector>

#include "app/ui/kit/container.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/view/focus.h"

namespace quillo {

struct KTableColumn {
    QString title = {};
    int flex = 1;          // its share of the width
    double width = 0;      // in place of a share
    bool numeric = false;  // ends right
    std::optional<Qt::SortOrder> sorted = {};
    Callback<void()> onSort = {};  // a click on its title
};

struct KTableEntry {
    ViewKey key = {};
    QStringList texts = {};               // one for each column; in a list the title, then what stands below it
    QString note = {};                    // muted, behind the first text
    std::function<View()> leading = {};   // a picture or an icon; called while scrolling too
    std::function<View()> trailing = {};  // before the actions; likewise
    std::vector<KRowAction::Props> actions = {};
    bool active = false;  // the current one
    bool dimmed = false;  // it waits for something
    bool fixed = false;   // nothing can be done with it together with others: it has no box
    Callback<void()> onTap = {};
};

/// Entries in columns, or as a list of rows with a second line. It is as high as all its rows, for a page or
/// a pane that scrolls, and makes only those in sight.
///
/// A pinned action is always seen, others while their row is pointed at, focused or active; what finds no
/// room lies behind a button, and all of them in the row's menu. The arrow keys go from row to row, the
/// space bar selects, Shift selects all up to there.
class KTable final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};  // over the first column, in place of that column's own
        std::vector<KTableColumn> columns = {};
        std::vector<KTableEntry> entries = {};
        // In place of `entries` where there may be thousands; only those in sight are made. Give `actionsWidth`, too.
        int count = 0;
        std::function<KTableEntry(int)> entry = {};
        std::set<int> selected = {};              // indices of entries
        int fixedCount = 0;                       // of entries that can't be selected
        Callback<void(int, bool)> onToggle = {};  // without it nothing can be selected
        Callback<void(bool)> onSelectAll = {};
        std::vector<KRowAction::Props> selectionActions = {};  // stand over the table while something is selected
        std::function<View()> belowHeading = {};  // stands between the heading and the rows
        QString emptyText = {};
        bool loading = false;
        double leadingWidth = 0;  // the room for `leading`; 0 for none
        KTablePresentation presentation = KTablePresentation::table;
        // Where all tables of a page share one grid:
        bool boxRoom = false;     // keeps the room of the boxes also where nothing can be selected
        double actionsWidth = 0;  // the room for actions; 0: as the widest row needs it
    };

    explicit KTable(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Table, .label = props_.title}; }

protected:
    void paint(QPainter&) override {}

private:
    friend class KTableRow;
    friend class KTableHeading;

    struct Cell {
        double left;
        double width;
    };
    void describe();
    std::vector<Cell> cellsIn(int width) const;
    double rowHeight() const;
    double boxWidth() const;  // with the gap behind it
    int count() const { return props_.entry ? props_.count : int(props_.entries.size()); }
    const KTableEntry& entryAt(int index) const;
    void toggle(int index, bool range);
    void focusRow(int index);

    Props props_;
    mutable std::unordered_map<int, KTableEntry> made_;  // by props_.entry
    double actionsWidth_ = 0;
    int focused_ = 0;
    FocusNode focus_;
    int toggled_ = -1;  // last, where a range begins
};

/// The actions of a row that are seen in it; all others go into a menu.
std::vector<KRowAction::Props> splitRowActions(const std::vector<KRowAction::Props>& actions,
                                               std::vector<KRowAction::Props>& overflow);

}  // namespace quillo
