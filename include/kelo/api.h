// How the headers of this folder declare what the library exports.
#ifndef KELO_API_H
#define KELO_API_H

#include <stddef.h>
#include <stdint.h>

#define KELO_EXPORT __attribute__((visibility("default")))

#ifdef __cplusplus
#define KELO_API extern "C" KELO_EXPORT
#else
#define KELO_API extern KELO_EXPORT
#endif

// Records cross the library's boundary, so their layout is part of the interface.
#ifdef __cplusplus
#define KELO_LAYOUT(condition) static_assert(condition, #condition)
#else
#define KELO_LAYOUT(condition) _Static_assert(condition, #condition)
#endif

#endif
