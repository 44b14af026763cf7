#pragma once

/// Goes before a function that is mostly vector arithmetic, which then has all that it calls inlined. It is compiled
/// twice, and runs the code with AVX where the processor has that: a tenth fewer instructions, and the same bits. GCC
/// cannot do this to virtual functions.
#if defined(__x86_64__) && defined(__gnu_linux__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define PH_VECTOR_CODE [[gnu::flatten, gnu::target_clones("avx", "default")]]
#else
#define PH_VECTOR_CODE [[gnu::flatten]]
#endif
