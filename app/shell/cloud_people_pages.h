#pragma once

namespace quillo {

class ServiceLocator;

/// Enters the pages of the cloud workspace that are about people: connections, groups, businesses and support.
void addCloudPeoplePages(ServiceLocator& services);

}  // namespace quillo
