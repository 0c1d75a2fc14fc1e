/*
 * Chooses the user's sentence by the type of the exception: an ApiError brings its own, while
 * other failures get a general one and leave their details in the log.
 */
#include "app/cloud/client/cloud_error_text.h"

#include "app/base/failures.h"
#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/common_messages.h"
#include "platform/http/http_client.h"

namespace quillo {

QString cloudErrorText(const std::exception_ptr& error) {
    try {
        // The pointer must hold an exception; rethrowing a null one is undefined.
        std::rethrow_exception(error);
    } catch (const ApiError& failure) {
        return failure.message();
    } catch (const platform::HttpError& failure) {
        logLine("failure", QString::fromUtf8(failure.what()));
        return accountMessages().cantReachQuilloCheckYourConnectionAnd();
    } catch (...) {
        logLine("failure", currentErrorText());
        return commonMessages().thatDidNotWorkSentence();
    }
}

QString cloudErrorText() { return cloudErrorText(std::current_exception()); }

}  // namespace quillo
