/* What all modules of ZvClient share. Plain C; a module needs nothing but the headers of this
 * folder. A module is a shared object with one exported function. No exception may leave it. */
#ifndef ZVMODULE_H
#define ZVMODULE_H

#include <stdint.h>

#ifdef __cplusplus
#define ZV_C extern "C"
#else
#define ZV_C
#endif
#define ZV_EXPORT ZV_C __attribute__((visibility("default")))

/* A four-character code, first character highest: ZV_CODE('W', 'H', 'E', 'R'). */
#define ZV_CODE(a, b, c, d) \
  ((int32_t)((uint32_t)(a) << 24 | (uint32_t)(b) << 16 | (uint32_t)(c) << 8 | (uint32_t)(d)))

/* A block of memory that may move when it is resized; *handle is its data. See zvcalls.h. */
typedef char** ZvHandle;

#endif
