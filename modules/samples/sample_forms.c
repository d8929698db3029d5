/* The forms of a table, as a method can read them. */
#include <stdio.h>
#include <string.h>

#include "sample_ask.h"
#include "zvcalls.h"

/* All handles of a description are the plug-in's. */
static void Release(intptr_t handle) {
  if (handle) DisposeHandle((ZvHandle)handle);
}

/* The pointer leads into the handle and is good only until that is released. An empty text for 0
   spares the callers a check. */
static const char* TextOf(intptr_t handle) { return handle ? *(ZvHandle)handle : ""; }

static size_t WriteObject(const ZvObjectDescription* object, char* text, size_t room) {
  /* Names come without a zero byte. */
  const int nameLength = object->name ? GetHandleSize((ZvHandle)object->name) : 0;
  const char* method = TextOf(object->method);
  /* Of the method only the first line is written. A box from 10,20 to 110,40 gives "10,20 100x20". */
  const int written =
      snprintf(text, room, "; %.*s %d,%d %dx%d %.*s", nameLength, TextOf(object->name),
               object->left, object->top, object->right - object->left,
               object->bottom - object->top, (int)strcspn(method, "\n"), method);
  /* An object that doesn't fit counts as nothing, so the next one is written over its cut text. */
  return written > 0 && (size_t)written < room ? (size_t)written : 0;
}

static size_t TakeObjects(intptr_t first, int isWanted, char* text, size_t room) {
  size_t used = 0;
  while (first) {
    /* A copy, because the members, above all next, are still needed after the handle is released. */
    const ZvObjectDescription object = *(ZvObjectDescription*)*(ZvHandle)first;
    /* The last object of a chain, the one without a next, is never written, but it is released
       like the others. */
    if (isWanted && object.next && object.name)
      used += WriteObject(&object, text + used, room - used);
    Release(object.text);
    Release(object.name);
    Release(object.method);
    Release(first);
    first = object.next;
  }
  return used;
}

size_t TakeForms(intptr_t first, const char* wanted, char* text, size_t room) {
  size_t used = 0;
  while (first) {
    const ZvFormDescription form = *(ZvFormDescription*)*(ZvHandle)first;
    /* Unlike the names of objects, that of a form is read up to a zero byte. */
    const int isWanted = strcmp(TextOf(form.name), wanted) == 0;
    if (isWanted) used += (size_t)snprintf(text + used, room - used, "%s", wanted);
    used += TakeObjects(form.objects, isWanted, text + used, room - used);
    Release(form.name);
    Release(form.method);
    Release(first);
    first = form.next;
  }
  return used;
}
