/*
 * Keeps the runtime, its last failure and its frame runner together as one object behind the
 * handle.
 */
#pragma once

#include "native/core/capi/error_text.h"
#include "native/core/capi/frame_runner.h"
#include "native/core/runtime/runtime_model.h"
#include "native/rigbridge.h"

// What a `CoreModel` handle points to.
struct CoreModel {
    Vantor::Core::RuntimeModel runtime;
    Vantor::Core::ErrorText lastError;
    // Declared after `runtime`, so it is destroyed first and its thread has ended before the model
    // goes.
    Vantor::Core::FrameRunner frames{runtime};
};
