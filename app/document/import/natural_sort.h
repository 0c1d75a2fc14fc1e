#pragma once

#include <QStringList>

namespace quillo {

/// In the order in which people count: "eye2" before "eye10". Letters match in either case.
QStringList naturalSort(QStringList paths);

}  // namespace quillo
