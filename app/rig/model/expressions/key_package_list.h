#pragma once

#include "app/base/change_notifier.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/expressions/key_package.h"

namespace quillo {

class ExpressionList;

/// The key packages of a document, in the artist's order. Tells its listeners once after each operation
/// that changed something.
class KeyPackageList : public ChangeNotifier {
public:
    const std::vector<KeyPackage>& packages() const { return packages_; }
    const KeyPackage* findById(const QString& id) const;
    /// In how many slots of all packages an expression stands.
    int countExpressionUses(const QString& expressionId) const;
    /// The package's name in runtime models.
    QString displayName(int index, const std::function<QString(const QString& key)>& keyName) const;

    void replaceAll(std::vector<KeyPackage> packages);
    void clear();
    void add(KeyPackage package);
    bool remove(const QString& id);
    /// Edits a package in its place; false when it is gone. It keeps its id.
    bool update(const QString& id, const std::function<void(KeyPackage&)>& edit);

    /// Without the package that the panel begins with, as long as nobody touched it: looking at it changes no project.
    Json toJson() const;
    /// Replaces every package. Throws JsonError, and changes nothing, when one can't be read.
    void replaceFromJson(const Json& list);

    // For a document just loaded, in this order, once its expressions and kernel regions are there.
    /// Makes expressions of the deltas that samples of older projects hold.
    void adoptLegacySamples(ExpressionList& expressions, const NumberedName& name);
    /// Drops samples without an expression of the document, and regions that are gone. False when there
    /// was nothing to drop.
    bool pruneReferences(const std::set<int>& regionIds, const OrderedSet<QString>& expressionIds);

private:
    std::vector<KeyPackage> packages_;
};

}  // namespace quillo
