#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/base/rig_enums.h"
#include "app/base/shell_enums.h"
#include "app/engine/context/editor_part.h"
#include "app/rig/model/expressions/key_package.h"

namespace quillo {

class DocumentCommand;
class DocumentState;
class KeyPackageList;
class KeyValues;
struct EditorContext;

/// The key packages of a session, and the keys that are held for them: `session.part<RigInputState>()`. Each edit is
/// one undo step; one of a package that is gone gives false.
class RigInputState final : public ChangeNotifier, public EditorPart {
public:
    explicit RigInputState(EditorContext& session);

    // ---- Packages ----

    /// The package that the artist works on; the first one until another was chosen, null without any.
    const KeyPackage* selectedPackage() const;
    void selectPackage(const QString& id);
    /// Selects it, and gives its id.
    QString addPackage();
    bool removePackage(const QString& id);
    bool editPackage(const QString& id, const std::function<void(KeyPackage&)>& edit);

    /// Shows an expression in one direction of a package.
    bool setSlotTarget(const QString& package, DirectionSlot slot, const QString& expressionId);
    bool clearSlot(const QString& package, DirectionSlot slot);
    /// Shows the rig's present state there: in the expression of that direction when nothing else uses it, else in a
    /// new one.
    bool captureSlot(const QString& package, DirectionSlot slot);

    // ---- Held keys ----
    // A key is known by its label (keyLabel()). True when some package takes it: then it means nothing else.

    bool keyDown(const QString& key, bool reverse);  // reverse: Shift is held
    bool keyUp(const QString& key);
    /// Arrows and the mouse steer the packages that are held and have directions.
    bool arrowDown(DirectionKey arrow);
    bool arrowUp(DirectionKey arrow);
    bool applyMouseDelta(QPointF pixels);
    /// As if every key was let go.
    void releaseAll();
    /// Also takes back what keys have switched on.
    void clear();

    /// Whether keys move the rig while it is authored.
    bool isLive() const { return isLive_; }
    void setLive(bool live);
    /// Whether they do so in a workspace.
    bool acceptsKeyChords(AppMode workspace) const;

    // ---- Values ----

    /// How far a package has come on its way to what is asked for; 0 to 1.
    double valueOf(const QString& package) const { return current_.valueOr(package, 0); }
    QPointF directionOf(const QString& package) const;
    /// The slot that a package's direction is nearest to.
    DirectionSlot nearestSlot(const KeyPackage& package) const;
    /// For who drives packages from outside.
    void steer(const OrderedMap<QString, double>& values, const OrderedMap<QString, QPointF>& directions);

    /// Moves everything on; true while the rig is moved by it.
    bool step(double milliseconds);

    void reset() override;

private:
    bool editPackages(const std::function<bool(std::vector<KeyPackage>&)>& edit,
                      std::unique_ptr<DocumentCommand> alongWith = nullptr);
    void forgetRemoved();
    void press(const KeyPackage& package, bool reverse);
    bool isOthersOwn(const QString& expressionId) const;
    void moveDirection(const QString& package, QPointF way);
    bool isMoving() const;

    EditorContext& session_;
    DocumentState& document_;
    KeyPackageList& packages_;
    KeyValues& asked_;
    OrderedMap<QString, double> current_;
    std::set<QString> heldKeys_;  // those that belong to some package
    OrderedSet<DirectionKey> heldArrows_;
    OrderedSet<QString> steered_;  // packages
    bool isLive_ = true;
    std::optional<QString> selected_;
    ListenerScope listeners_;
};

/// A key as people read it: "Q", "Shift Left".
QString shownKey(const QString& label);
/// "Shift + Q", or that there is none yet; tells of directions too.
QString bindingLabel(const KeyPackage& package);
QString slotName(DirectionSlot slot);

}  // namespace quillo
