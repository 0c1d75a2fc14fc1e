// Crash reports, the text dump of model files, and calls that try whether the library answers.
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string>

#include "native/core/dump/dump_blob.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/rigbridge.h"
#include "platform/crash/crash_handler.h"

using namespace Vantor::Core;

int32_t Crash_InstallHandler(const uint16_t* folder) {
    if (!folder) return 0;
    return guardedCall(0, [&] {
        std::u16string path;
        while (*folder) path += static_cast<char16_t>(*folder++);
        return quillo::platform::installCrashHandler(std::filesystem::path(path).native());
    });
}

[[gnu::no_sanitize("undefined")]] void Crash_ForTesting(int32_t kind) {
    if (kind == 1) std::abort();
    volatile int* volatile nowhere = nullptr;
    *nowhere = 0;
}

char* Blob_DumpText(const uint8_t* bytes, int64_t size, int32_t* ok) { return dumpBlobForCaller(bytes, size, ok); }

void free_stringFFI(char* text) { std::free(text); }

char* get_greetingFFI() { return strdup("Hello, Quillo!"); }

int32_t intAddFFI(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

// No test picture can be attached yet, so there is nothing to draw and nobody to tell.
void render_update_frameFFI() {}

int32_t texture_mark_frame_availableFFI(void*, void*, void*, void*) { return 0; }
