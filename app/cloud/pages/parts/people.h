#pragma once

#include "app/cloud/model/account_records.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/table.h"

namespace quillo {

/// Whether two handles are one account's.
bool isSameHandle(const QString& a, const QString& b);

/// An entry of a table that begins with a person: the name with the handle muted behind it, or the handle alone.
KTableEntry personEntry(const PublicUserOut& person, QStringList otherTexts, bool isMe = false);

/// Whether a handle or a name contains the text, which is in lower case.
bool personMatches(const PublicUserOut& person, const QString& text);

/// What a search field asks for: without blanks around it, in lower case.
QString searchedText(const QString& typed);

/// Asks for one of several people.
class ChoosePersonDialog final : public AnswerPanel<PublicUserOut> {
public:
    ChoosePersonDialog(QString title, std::vector<PublicUserOut> people)
        : title_(std::move(title)), people_(std::move(people)) {}

protected:
    View build() override;

private:
    const QString title_;
    const std::vector<PublicUserOut> people_;
};

}  // namespace quillo
