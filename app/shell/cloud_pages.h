#pragma once

namespace quillo {

class CloudPageTable;
class ServiceLocator;

/// Enters the pages of the cloud workspace, one for each section.
void addCloudPages(ServiceLocator& services, CloudPageTable& pages);

}  // namespace quillo
