#pragma once

#include <QPointer>

#include "app/base/kit_enums.h"
#include "app/ui/kit/container.h"
#include "app/ui/kit/icon.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/tap_callback.h"

namespace quillo {

class CommitOnLeaveField;

/// Held by a chosen row: what is quiet on the panel's ground would vanish on that of the row.
using SelectedRowScope = InheritedScope<PlaceMarker<6>>;

/// What a row of a tree has before its name.
enum class KRowFold : std::uint8_t {
    none,  // no tree: no room for a chevron
    leaf,  // nothing to unfold, but its name stands in line with the others
    folded,
    open,
};

/// Where something is dropped on a row.
enum class KRowDrop : std::uint8_t { before, into, after };

/// How a row can be dragged, and what it takes. An insertion mark shows the place; the list scrolls at its ends; Escape
/// breaks the drag off.
struct KRowDragging {
    std::optional<std::int64_t> id = {};  // what is dragged; without it the row only takes others
    const char* kind = "";                // only rows of one kind land on each other
    std::function<bool(std::int64_t dragged, KRowDrop place)> accepts = {};
    Callback<void(std::int64_t dragged, KRowDrop place)> onDrop = {};

    bool operator==(const KRowDragging&) const { return true; }  // none of it can be seen
};

/// A row of a list or a tree.
///
/// Tapped with the pointer, Space or Enter; the arrow keys go up and down the list, and fold and unfold a tree. A right
/// click and the menu key call `onContextMenu` with the place for the menu.
///
/// Renaming: `onRenameStart` is called by F2, and by a double click where nothing else is asked of it. The panel then
/// gives `renaming` and gets the new name in `onRenamed`; the old one, when it was dismissed.
class KRow final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        int level = 0;
        KRowFold fold = KRowFold::none;
        QString subtitle = {};  // in spacious rows
        Icon icon = {};
        QColor iconColor = {};
        Views leading = {};   // between the chevron or icon and the title
        Views trailing = {};  // at the right end
        KRowDensity density = KRowDensity::regular;
        bool selected = false;
        bool heading = false;  // stands for the rows below it: a clearer title
        bool faint = false;    // hidden or switched off
        QString tooltip = {};  // the whole title where it is cut, when left out
        TapCallback onTap = {};
        Callback<void()> onDoubleTap = {};
        Callback<void(QPoint global)> onContextMenu = {};
        Callback<void()> onToggle = {};  // folds or unfolds it
        bool renaming = false;
        Callback<void()> onRenameStart = {};
        bool keepsF2 = true;  // also from a shortcut of the studio
        Callback<void(QString)> onRenamed = {};
        KRowDragging dragging = {};

        bool operator==(const Props&) const = default;
    };

    explicit KRow(QWidget* parent = nullptr);
    ~KRow() override;
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override;
    double focusRadius() const override { return 0; }
    bool needsKey(const QKeyEvent& key) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    class Drag;

    bool reacts() const;
    double contentLeft(const Props& props) const;  // of what follows the chevron
    QRectF chevronRect() const;
    bool hasTwoLines() const { return props_.density == KRowDensity::spacious && !props_.subtitle.isEmpty(); }
    QRectF titleRect() const;
    void paintTitle(QPainter& painter);
    void showNameField();
    void placeNameField();
    std::optional<KRowDrop> dropPlaceAt(double y, std::int64_t dragged) const;
    bool foldsWith(const QKeyEvent& key) const;
    bool moveFocusToRow(int step);

    Props props_;
    std::size_t titleChild_ = 0;
    QPointer<CommitOnLeaveField> nameField_;  // while renaming, over the title
    Qt::KeyboardModifiers held_;
    bool pressedChevron_ = false;
    QPoint pressedAt_;
    std::unique_ptr<Drag> drag_;
    bool dragEnded_ = false;        // by Escape, with the button still down
    std::optional<KRowDrop> mark_;  // shown while something hangs over it
    FadingColor fill_{this};
    std::optional<SelectedRowScope> selected_;
};

/// A heading that opens what stands below it.
class KHeaderRow final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        Views trailing = {};
        bool expanded = false;
        TapCallback onTap = {};
        Callback<void(QPoint global)> onContextMenu = {};

        bool operator==(const Props&) const = default;
    };

    explicit KHeaderRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(std::exchange(held_, {})); }
    double focusRadius() const override { return 0; }
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    Props props_;
    Qt::KeyboardModifiers held_;
    FadingColor fill_{this};
};

}  // namespace quillo
