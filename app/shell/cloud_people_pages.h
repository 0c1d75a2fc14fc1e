#pragma once

#include <QString>

namespace quillo {

class ServiceLocator;

/// Enters the pages of the cloud workspace that are about people: connections, groups, businesses and support.
void addCloudPeoplePages(ServiceLocator& services);

/// Shows a support thread (its id) or a poll ("poll:" and its id) in the cloud workspace.
void openSupportPage(ServiceLocator& services, const QString& selection);

}  // namespace quillo
