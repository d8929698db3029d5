/* The smallest module: a main function, another function, and data. */
#include "zvmodule.h"

ZV_EXPORT int32_t SampleCount;
int32_t SampleCount = 40;

ZV_EXPORT int32_t SampleNext(void);
int32_t SampleNext(void) { return ++SampleCount; }

ZV_EXPORT int32_t ZvFragmentMain(int32_t* block);
int32_t ZvFragmentMain(int32_t* block) { return *block * 2; }
