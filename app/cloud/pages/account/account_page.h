/*
 * A cloud page for the signed-in account; page() assembles the rows, and the three helpers append
 * to the list they are given.
 */
#pragma once

#include "app/cloud/pages/frame/cloud_page.h"

namespace quillo {

class AccountPage final : public CloudPage {
public:
    using CloudPage::CloudPage;

protected:
    Page page() override;
    QString title() const override;
    Task<> refresh(CloudCall how) override;

private:
    void addProfile(Views& rows, const MeOut& me);
    void addPrivacy(Views& rows, const MeOut& me);
    void addStorage(Views& rows);
};

}  // namespace quillo
