/* The password module: identifies the users of a database in place of the built-in login.
 *
 * A shared object named "Keywarden.ppc" in the program's support folder, which exports
 *
 *   ZV_EXPORT int32_t ZvFragmentMain(KeywardenBlock* block);
 *
 * The low 16 bits of the answer are an error code, 0 = done. While it is active, the login is an
 * exchange of messages between the module and the server; the program only carries them. */
#ifndef ZVPASSWORD_H
#define ZVPASSWORD_H

#include "zvmodule.h"

typedef struct KeywardenBlock {
  int16_t selector;    /* KeywardenSelector */
  int16_t outLength;   /* length of outData */
  int16_t inLength;    /* length of inData */
  int32_t version;     /* kKeywardenOpen: the module's; a database can ask for one */
  const void* outData; /* message for the server; the module's until it is released */
  const void* inData;  /* the server's answer */
} KeywardenBlock;

typedef int32_t (*KeywardenEntry)(KeywardenBlock* block);

enum KeywardenSelector {
  kKeywardenOpen = 101,
  kKeywardenClose = 102,
  kKeywardenFirstMessage = 103,
  kKeywardenReleaseMessage = 104,
  kKeywardenNextMessage = 105 /* no outData: the identification failed */
};

#endif
