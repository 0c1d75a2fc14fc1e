#pragma once

#include <string>
#include <string_view>

namespace Vantor::Core {

// The reason of the last failure, as `Core_LastError` hands it out.
class ErrorText {
public:
    // "vantor_core: " and the parts.
    void set(std::string_view reason, std::string_view detail = {}, std::string_view more = {}) noexcept;
    // Valid until the next `set`; empty before the first.
    const char* c_str() const noexcept { return outOfMemory_ ? "vantor_core: out of memory" : text_.c_str(); }

private:
    std::string text_;
    bool outOfMemory_ = false;
};

// For failures that have no model to keep them; one for each calling thread.
ErrorText& threadError() noexcept;

}  // namespace Vantor::Core
