// `QUILLO_VECTORS` before a function builds it twice, for processors with 256-bit vectors and for all others. Both do the
// same operations in the same order, so results don't depend on the machine. (Sanitizers can't run the choice, which the
// dynamic linker makes before they are ready.)
#pragma once

#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define QUILLO_VECTORS __attribute__((target_clones("avx2", "default")))
#else
#define QUILLO_VECTORS
#endif
