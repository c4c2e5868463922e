// Written before a loop whose output may be one of its inputs, where each sample is read just before it is written: the
// compiler may then turn it into vector code.
#pragma once

#ifdef __clang__
#define KELO_VECTOR_LOOP _Pragma("clang loop vectorize(assume_safety)")
#else
#define KELO_VECTOR_LOOP _Pragma("GCC ivdep")
#endif
