#pragma once

/// Goes before a function that is mostly vector arithmetic, which then has all that it calls inlined. It is compiled
/// three times: AVX saves a tenth of the instructions, and the registers of AVX-512 some more, with the same bits. The
/// processor decides which one runs. GCC cannot do this to virtual functions.
#if defined(__x86_64__) && defined(__gnu_linux__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define PH_VECTOR_CODE [[gnu::flatten, gnu::target_clones("arch=x86-64-v4", "avx", "default")]]
#else
#define PH_VECTOR_CODE [[gnu::flatten]]
#endif
