#pragma once

namespace quillo {

class ServiceLocator;

/// Registers every service of the app, in a fixed order; runs once, before the first look-up. Throws
/// when the engine library cannot be opened.
void registerServices(ServiceLocator& services);

}  // namespace quillo
