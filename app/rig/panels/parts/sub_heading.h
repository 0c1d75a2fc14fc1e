#pragma once

#include "app/ui/view/view.h"

namespace quillo {

/// Names the rows that follow it within a section.
View subHeading(const QWidget* context, QString title);

}  // namespace quillo
