#pragma once

#include <exception>

#include <QString>

namespace quillo {

/// What the user reads about a cloud call that failed: the service's own words when there are any.
QString cloudErrorText(const std::exception_ptr& error);

/// The same for the exception being handled; call it inside a catch block.
QString cloudErrorText();

}  // namespace quillo
