#include "platform/crash/stack_walk.h"

#include <csetjmp>

#include <unwind.h>

namespace quillo::platform {
namespace {

sigjmp_buf wayOut;
volatile std::sig_atomic_t walking = 0;

struct Walk {
    std::uintptr_t start;
    CallStack* stack;
    bool started = false;
};

_Unwind_Reason_Code visitFrame(_Unwind_Context* context, void* argument) {
    Walk& walk = *static_cast<Walk*>(argument);
    const std::uintptr_t address = _Unwind_GetIP(context);
    if (!walk.started) {
        // The first frames are the signal handler's own.
        walk.started = address == walk.start;
        return _URC_NO_REASON;
    }
    if (address == 0 || walk.stack->full()) return _URC_NORMAL_STOP;
    walk.stack->add(address);
    return _URC_NO_REASON;
}

// Adds the callers of the code at `start`.
void addCallers(std::uintptr_t start, CallStack& stack) {
    Walk walk{start, &stack};
    if (sigsetjmp(wayOut, 0) == 0) {
        walking = 1;
        _Unwind_Backtrace(visitFrame, &walk);
    }
    walking = 0;
}

// Adds what lies on top of the stack, which is where a function that has not touched the stack will return to.
std::uintptr_t addReturnAddress(std::uintptr_t top, CallStack& stack) {
    volatile std::uintptr_t address = 0;
    if (sigsetjmp(wayOut, 0) == 0) {
        walking = 1;
        address = *reinterpret_cast<const std::uintptr_t*>(top);
    }
    walking = 0;
    if (address != 0) stack.add(address);
    return address;
}

}  // namespace

void prepareStackWalk() {
    CallStack unused;
    addCallers(0, unused);
}

void walkStack(ucontext_t& registers, CallStack& stack) {
    greg_t& instruction = registers.uc_mcontext.gregs[REG_RIP];
    greg_t& top = registers.uc_mcontext.gregs[REG_RSP];
    stack.add(instruction);
    addCallers(instruction, stack);
    if (stack.frames().size() > 1) return;

    // A jump to where no code is, as through a null function pointer. The walk reads these registers: let it begin
    // at the caller.
    const greg_t failedInstruction = instruction, failedTop = top;
    if (const std::uintptr_t caller = addReturnAddress(top, stack)) {
        instruction = static_cast<greg_t>(caller);
        top += sizeof(std::uintptr_t);
        addCallers(caller, stack);
    }
    instruction = failedInstruction;
    top = failedTop;
}

void abandonStackWalk() {
    if (walking) siglongjmp(wayOut, 1);
}

bool isCalledBy(void (*function)()) {
    struct Search {
        void* function;
        int framesLeft = 6;
        bool found = false;
    } search{reinterpret_cast<void*>(function)};
    _Unwind_Backtrace(
        [](_Unwind_Context* context, void* argument) {
            Search& wanted = *static_cast<Search*>(argument);
            // A return address can lie behind the last instruction of its function.
            void* const call = reinterpret_cast<void*>(_Unwind_GetIP(context) - 1);
            wanted.found = _Unwind_FindEnclosingFunction(call) == wanted.function;
            return wanted.found || --wanted.framesLeft == 0 ? _URC_NORMAL_STOP : _URC_NO_REASON;
        },
        &search);
    return search.found;
}

}  // namespace quillo::platform
