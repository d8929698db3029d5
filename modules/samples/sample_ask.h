/* For tests and for trying things out: a service of the program, called from a method. */
#ifndef SAMPLE_ASK_H
#define SAMPLE_ASK_H

#include <stddef.h>

#include "zvplugin.h"
#include "zvservices.h"

/* "shortArg1=1 text='a b'" fills the block; a handle gets the text. The answer has the fields that
 * are others afterwards, in the same form. That of kZvDescribeForms is the form "name": its named
 * objects with their places and the first lines of their methods. */
void AskProgram(ZvHostCall host, int32_t selector, const ZvText* request, ZvText* answer);

/* Answers the length of what it has written, and releases the descriptions. */
size_t TakeForms(intptr_t first, const char* wanted, char* text, size_t room);

#endif
