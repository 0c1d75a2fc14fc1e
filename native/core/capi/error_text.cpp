/*
 * Builds a new text beside the old one and moves it in once complete, so running out of memory
 * sets a flag instead of leaving half a text.
 */
#include "native/core/capi/error_text.h"

#include <exception>
#include <utility>

namespace Vantor::Core {

void ErrorText::set(std::string_view reason, std::string_view detail, std::string_view more) noexcept {
    try {
        std::string text = "vantor_core: ";
        text.append(reason).append(detail).append(more);
        text_ = std::move(text);
        outOfMemory_ = false;
    } catch (const std::exception&) {
        outOfMemory_ = true;
    }
}

ErrorText& threadError() noexcept {
    thread_local ErrorText text;
    return text;
}

}  // namespace Vantor::Core
