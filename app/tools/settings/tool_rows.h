#pragma once

#include "app/ui/kit/segmented.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// One value of several, in strips below each other: a strip for each row.
///   choiceStrips<BrushMode>({{{BrushMode::grab, say.grab()}}, {{BrushMode::expand, …}, {BrushMode::shrink, …}}}, mode, …)
template <class Value>
View choiceStrips(std::vector<std::vector<KSegment<Value>>> rows, Value value, Callback<void(Value)> onChanged) {
    return column({each(rows, [&](std::vector<KSegment<Value>>& segments) {
        return view<KSegmentedChoice<Value>>(
            {.segments = std::move(segments), .value = value, .onChanged = onChanged});
    })});
}

/// A muted paragraph that says what can be done here.
View hintText(QString text);

/// The same as a row of a section whose rows reach its edges; nothing for an empty text.
View hintRow(const QWidget* context, QString text);

/// A muted line about the work, as the first row of a section.
View statusLine(const QWidget* context, QString text);

/// A value to read, at the right end of its row.
View valueRow(const QWidget* context, QString label, QString value);

/// A check box, in line with the other rows.
View checkRow(const QWidget* context, QString label, bool value, Callback<void(bool)> onChanged);

/// A whole number with buttons to lower and raise it.
struct StepperRow {
    QString label = {};
    int value = 0;
    int min = 0;
    int max = 0;
    Callback<void(int)> onChanged = {};
};
View stepperRow(const QWidget* context, StepperRow row);

}  // namespace quillo
