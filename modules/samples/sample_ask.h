/* For tests and for trying things out: a service of the program, called from a method. */
#ifndef SAMPLE_ASK_H
#define SAMPLE_ASK_H

#include "zvplugin.h"

/* "shortArg1=1 text='a b'" fills the block; a handle gets the text. The answer has the fields that
 * are others afterwards, in the same form. */
void AskProgram(ZvHostCall host, int32_t selector, const ZvText* request, ZvText* answer);

#endif
