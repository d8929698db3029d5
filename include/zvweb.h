/* What a plug-in may do in the web server of the program: serve its visitors over connections of
 * its own, change what they ask in sessions and what they get, and refuse them a session. It hands
 * its functions over with host entries kZvServeWeb and kZvFilterWeb; null: that one stays the
 * program's. */
#ifndef ZVWEB_H
#define ZVWEB_H

#include "zvplugin.h"

enum {
  kZvServeWeb = 170,  /* long1 ZvWebAccept, long2 ZvWebReceive, long3 ZvWebSend, long4 ZvWebClose,
                         long5 ZvWebSession. From the next start of the web server on */
  kZvFilterWeb = 171, /* long1 and long2 ZvWebFilter, of requests and replies; long3 ZvWebRelease;
                         long4 not 0: replies are in the program's set of characters */
  kZvStartWeb = 172,
  kZvStopWeb = 173,
  kZvWebSessionMark = 176 /* out: text, as it stands behind "##" in addresses of the session */
};

/* A call that takes time returns at once. `status` is 1 until the plug-in, which may do so on
 * another thread, writes 0, or an error below 0, as the last thing. */
typedef void (*ZvWebAccept)(int32_t* status, intptr_t* connection); /* not 0: a visitor's */
/* `length` comes in as the room in the buffer. 0 comes out when the visitor has ended. */
typedef void (*ZvWebReceive)(intptr_t connection, void* buffer, int32_t* length, int32_t* status);
typedef void (*ZvWebSend)(intptr_t connection, const void* bytes, int32_t length, int32_t* status);
/* Ends calls that are pending on the connection. */
typedef void (*ZvWebClose)(intptr_t connection, int32_t* status);

/* When the process of a session begins and ends. -1 refuses it. */
enum ZvWebSessionCode { kZvWebSessionBegins = 11, kZvWebSessionEnds = 12 };
typedef int32_t (*ZvWebSession)(int32_t code);

/* Of a session: a whole request, or a whole reply with its head. Null: it stays as it is. What the
 * plug-in answers is copied, and then given back. */
typedef const char* (*ZvWebFilter)(const char* text, int32_t length, int32_t* newLength);
typedef void (*ZvWebRelease)(const char* text);

#endif
