/*
 * Keeps the key packages in one vector, finds them by id with a linear search and notifies after a
 * change. After a load, adoptLegacySamples() must run before pruneReferences(): pruning erases
 * samples that have no expression, and with them any deltas not yet adopted.
 */
#include "app/rig/model/expressions/key_package_list.h"

#include <algorithm>

#include "app/base/json_record.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {

namespace {

// The predicate holds a reference to the id, so it must not outlive the string it was made from.
auto withId(const QString& id) {
    return [&id](const KeyPackage& package) { return package.id == id; };
}

}  // namespace

const KeyPackage* KeyPackageList::findById(const QString& id) const {
    const auto found = std::find_if(packages_.begin(), packages_.end(), withId(id));
    return found == packages_.end() ? nullptr : &*found;
}

int KeyPackageList::countExpressionUses(const QString& expressionId) const {
    // Counts samples, not packages: two slots of one package with the same expression make 2. A
    // sample without an expression never equals an id.
    int uses = 0;
    for (const KeyPackage& package : packages_)
        for (const KeyPackageSample& sample : package.samples) uses += sample.exprId == expressionId;
    return uses;
}

QString KeyPackageList::displayName(int index, const std::function<QString(const QString& key)>& keyName) const {
    // Throws std::out_of_range for an index outside the list.
    const KeyPackage& package = packages_.at(index);
    if (const QString label = package.label.trimmed(); !label.isEmpty()) return label;
    // Counted from 1: the second package without label and keys is "param2".
    if (package.keys.empty()) return QStringLiteral("param%1").arg(index + 1);
    // Spaces go from inside key names as well: "A + SHIFT LEFT" becomes "A+SHIFTLEFT".
    return package.comboLabel(keyName).remove(u' ');
}

void KeyPackageList::replaceAll(std::vector<KeyPackage> packages) {
    packages_ = std::move(packages);
    notifyListeners();
}

void KeyPackageList::clear() {
    // Unlike replaceAll({}), silent when the list is already empty.
    if (!packages_.empty()) replaceAll({});
}

void KeyPackageList::add(KeyPackage package) {
    packages_.push_back(std::move(package));
    notifyListeners();
}

bool KeyPackageList::remove(const QString& id) {
    const auto found = std::find_if(packages_.begin(), packages_.end(), withId(id));
    if (found == packages_.end()) return false;
    packages_.erase(found);
    notifyListeners();
    return true;
}

bool KeyPackageList::update(const QString& id, const std::function<void(KeyPackage&)>& edit) {
    const auto found = std::find_if(packages_.begin(), packages_.end(), withId(id));
    if (found == packages_.end()) return false;
    // An exception from the edit leaves the stored package as it was.
    KeyPackage edited = *found;
    edit(edited);
    edited.id = found->id;
    *found = std::move(edited);
    notifyListeners();
    return true;
}

Json KeyPackageList::toJson() const {
    Json list = Json::array();
    // Ids are generated, so the default package to compare with borrows this one's id. A single
    // changed field, such as 6 steps instead of 5, gets the package written, and so does a second
    // package next to it.
    if (packages_.size() == 1 && packages_[0] == KeyPackage{.id = packages_[0].id}) return list;
    for (const KeyPackage& package : packages_) list.push_back(keyPackageToJson(package));
    return list;
}

void KeyPackageList::replaceFromJson(const Json& list) {
    if (!list.is_array()) throwJsonType("a list of key packages", list);
    // Filled completely before the swap, so an exception halfway leaves the current packages in
    // place.
    std::vector<KeyPackage> packages;
    for (const Json& json : list) packages.push_back(keyPackageFromJson(json));
    replaceAll(std::move(packages));
}

void KeyPackageList::adoptLegacySamples(ExpressionList& expressions, const NumberedName& name) {
    bool isChanged = false;
    for (KeyPackage& package : packages_) {
        for (KeyPackageSample& sample : package.samples) {
            if (sample.legacyDeltas.empty()) continue;
            // Emptying the sample here makes a second run find nothing to do.
            LayerDeltas deltas = std::exchange(sample.legacyDeltas, {});
            // An expression that the sample already names wins, and its old deltas are dropped.
            // Otherwise the new expression is appended, and the expression list notifies its own
            // listeners for each one.
            if (!sample.exprId) sample.exprId = expressions.createFromDeltas(std::move(deltas), name);
            isChanged = true;
        }
    }
    if (isChanged) notifyListeners();
}

bool KeyPackageList::pruneReferences(const std::set<int>& regionIds, const OrderedSet<QString>& expressionIds) {
    bool isChanged = false;
    for (KeyPackage& package : packages_) {
        if (package.region && !regionIds.contains(*package.region)) {
            package.region.reset();
            isChanged = true;
        }
        const auto isGone = [&](const KeyPackageSample& sample) {
            return !sample.exprId || !expressionIds.contains(*sample.exprId);
        };
        // The erase stands left of ||, or a change found earlier would keep it from running.
        isChanged = std::erase_if(package.samples, isGone) > 0 || isChanged;
    }
    if (isChanged) notifyListeners();
    return isChanged;
}

}  // namespace quillo
