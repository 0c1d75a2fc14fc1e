#pragma once

// A studio that is signed in to the test cloud.

#include <QCoroTimer>
#include <QDeadlineTimer>
#include <QTemporaryDir>

#include "app/base/task_testing.h"
#include "app/cloud/client/signed_in_testing.h"
#include "app/cloud/state/qil_cloud_service.h"

namespace quillo {

/// One studio of one user; several may share a cloud. The user is made when missing.
class SignedInStudio {
    test_cloud::TestCloud& service_;

public:
    SignedInStudio(test_cloud::TestCloud& service, const std::string& handle) : service_(service) {
        service.with([&](test_cloud::World& world) { world.addUser(handle); });
        signIn(handle);
    }

    void signIn(const std::string& handle) {
        if (account.isSignedIn()) account.signOut();
        const std::string answer =
            service_.with([&](test_cloud::World& world) { return world.issueTokens(handle).dump(); });
        account.setTokens(readTokenAnswer(parseJson(answer)));
    }

    QTemporaryDir folder;
    QilAccountService account{
        {.file = SecretFile(folder.filePath("account.json"), "salt", platform::DataProtection(folder.filePath("key"))),
         .openUrl = [](const QUrl&) { return false; },
         .baseUrl = QString::fromStdString(service_.apiUrl())}};
    QilCloudService cloud{{.account = account, .product = "studio", .version = "1.0.4"}};
};

/// Lets events run until something is so; false when it isn't after some time.
inline bool waitUntil(const std::function<bool()>& isSo, std::chrono::milliseconds patience = std::chrono::seconds(5)) {
    const QDeadlineTimer deadline(patience);
    while (!deadline.hasExpired()) {
        if (isSo()) return true;
        finish(QCoro::sleepFor(std::chrono::milliseconds(2)));
    }
    return false;
}

}  // namespace quillo
