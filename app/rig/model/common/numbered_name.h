#pragma once

#include <functional>
#include <vector>

#include <QString>

namespace quillo {

/// How the language in force names the item of a number: "Expression 4", "表情 4".
///   [](qint64 number) { return poseMessages().expressionNumber(number); }
using NumberedName = std::function<QString(qint64)>;

/// The name of the first number above those in use. Names count in the language in force and in
/// English ("Expression" and a number), so that a document may change hands.
QString nextNumberedName(const std::vector<QString>& names, const QString& english, const NumberedName& name);

}  // namespace quillo
