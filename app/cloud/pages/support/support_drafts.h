#pragma once

#include <map>

#include "app/cloud/account/qil_account_service.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// What the artist has written to the support and not sent yet, wherever it is shown. Nobody else who signs in here
/// sees it.
class SupportDrafts final {
public:
    explicit SupportDrafts(const QilAccountService& account) : account_(account) {}

    /// The next message of a thread.
    TextController reply(const QString& threadId) { return own(threadId); }
    TextController newSubject() { return own(QStringLiteral("new subject")); }
    TextController newMessage() { return own(QStringLiteral("new message")); }

private:
    TextController own(const QString& text) {
        const TextController& ofSignIn = texts_[{QString::number(account_.signInNumber()), text}];
        if (account_.handle().isEmpty()) return ofSignIn;  // who that is may be learnt later
        return texts_.try_emplace({account_.handle(), text}, ofSignIn).first->second;
    }

    const QilAccountService& account_;
    std::map<std::pair<QString, QString>, TextController> texts_;  // by writer
};

}  // namespace quillo
