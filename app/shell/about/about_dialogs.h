#pragma once

#include <utility>
#include <vector>

#include <QString>

class QWidget;

namespace quillo {

class NoticeRegistry;

using LabelledTexts = std::vector<std::pair<QString, QString>>;

/// The version and the system, then what others have to add: the cloud, the account.
void showAboutDialog(QWidget* owner, LabelledTexts more = {});

/// How data is treated, with links to the terms and the privacy policy on the account site.
void showLegalDialog(QWidget* owner, QString accountSite);

/// The licence notices, by package.
void showLicensesDialog(QWidget* owner, const NoticeRegistry& notices);

}  // namespace quillo
