/*
 * A dialog that holds the typed handle, the busy flag and the last error, and lets the deletion
 * start only on a match.
 */
#pragma once

#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

/// Closes the account for good, once its handle has been typed.
class DeleteAccountDialog final : public DialogPanel {
public:
    DeleteAccountDialog(QilCloudService& cloud, QString handle) : cloud_(cloud), handle_(std::move(handle)) {}

protected:
    View build() override;

private:
    // For the handle "mira", " MIRA " matches and "mir" does not.
    bool isConfirmed() const { return typed_.text().trimmed().compare(handle_, Qt::CaseInsensitive) == 0; }
    void deleteAccount();

    // Held by reference, so the service must outlive the dialog.
    QilCloudService& cloud_;
    const QString handle_;
    TextController typed_;
    FocusNode field_ = focusAtOnce();
    bool isBusy_ = false;
    QString error_;
    LifetimeGuard guard_;
};

}  // namespace quillo
