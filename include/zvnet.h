/* Network components: how ZvClient reaches servers over anything but TCP, which it speaks itself.
 *
 * A component is a shared object with the type 'NCZv' (or the name ending .zvnet) in the extensions
 * folder. It exports
 *
 *   ZV_EXPORT void ZvFragmentMain(NetworkCallBlock* call);
 *
 * and must serve kZvNetRegister, Idle, Close, Resolve, Connect, CloseSession, Receive, Send,
 * NextLength and BufferSmall. The others may answer 0 or -1.
 *
 * A call that takes time answers kZvNetPending. The component then keeps the block's address and
 * fills the block in later, `result` last: the caller goes on when it is no longer above 0.
 *
 * IPv4 addresses are numbers: 127.0.0.1 is 0x7F000001. */
#ifndef ZVNET_H
#define ZVNET_H

#include "zvmodule.h"

typedef struct NetworkCallBlock {
  int32_t selector;       /* ZvNetSelector */
  int32_t result;         /* 0 done, above 0 pending, below 0 a ZvNetError */
  intptr_t componentData; /* the component's own word, given at registration */
  intptr_t session;       /* of a server or a stream */
  intptr_t connection;    /* the one under the session */
  intptr_t address;       /* address record, server browser, or a peer's IPv4 address */
  uint8_t* name;  /* length-prefixed; kZvNetPollStream: the local IPv4 address, as a number */
  uint8_t* label; /* length-prefixed: the name published, or the component's own */
  void* data;
  int32_t length;
  int32_t marker;
  intptr_t security; /* opaque object for encryption, seconds, or a ZvNetActivity */
  uint32_t optionCode;
  intptr_t optionValue;
  int32_t extraResult; /* kZvNetListen: of the encrypted listener */
} NetworkCallBlock;

typedef void (*ZvNetEntry)(NetworkCallBlock* call);

enum ZvNetSelector {
  kZvNetRegister = 0, /* in: marker, security, optionValue = version of the program;
                         out: componentData, label, optionValue = kind */
  kZvNetIdle = 1,     /* in: length 0, security kZvNetAsked; out: security, length */
  kZvNetClose = 2,
  kZvNetPublish = 3, /* in: label, security */
  kZvNetStopPublishing = 4,
  kZvNetAccept = 5,  /* out: session, connection, address, optionValue = port */
  kZvNetDialog = 6,  /* in: optionValue, not 0 for a button of the program's own, which answers 2;
                        out: address and its text as name, which the caller frees, like label */
  kZvNetResolve = 7, /* in: name; out: address. Or in: address, optionCode kZvNetFreeAddress */
  kZvNetConnect = 8, /* pending; in: address, length, security;
                        out: session, connection, name and label = the server's name */
  kZvNetCloseSession = 9,
  kZvNetReceive = 10,       /* pending; one whole message. In: session, data, length,
                               security = seconds to wait (0 the usual, below 0 as before) */
  kZvNetSend = 11,          /* pending; in: session, data, length, optionValue, not 0 when another
                               message follows at once, which this one may wait for */
  kZvNetSetOption = 12,     /* in: optionCode, optionValue or data, session */
  kZvNetGetOption = 13,     /* out: optionValue, or a text where it points */
  kZvNetPollStream = 14,    /* out: session, connection (0: none), address = peer, name = own */
  kZvNetIdleStreams = 15,   /* as kZvNetIdle; out: also a new session and connection */
  kZvNetCloseStream = 16,   /* in: optionValue, not 0 when the peer has nothing more to send */
  kZvNetReceiveStream = 17, /* pending; length 0: a line; below 0: what there is, at most so much;
                               above 0: exactly so much. Out: length, 0 when the peer has ended */
  kZvNetSendStream = 18,    /* pending */
  kZvNetNextLength = 19,    /* result: length of the message that waits, 0 none, -1 closed */
  kZvNetListen = 21,        /* in: label, security; out: result, extraResult */
  kZvNetStopListening = 22,
  kZvNetBufferSmall = 23, /* below 128 bytes, sent with the next message */
  kZvNetIsEncrypted = 24, /* out: optionValue */
  kZvNetInterfaces = 25,  /* in: data = room for IPv4 addresses, length; out: marker = count */
  kZvNetOpenBrowser = 27, /* out: address */
  kZvNetCloseBrowser = 28,
  kZvNetQueryServers = 29,   /* in: address, name, optionValue */
  kZvNetCollectServers = 30, /* out: data = list, length = count */
  kZvNetCollectNamed = 31,   /* the same with a name */
  kZvNetPause = 32,          /* in: optionValue, not 0 pauses */
  kZvNetOpenStream = 33,     /* pending; in: address, security (null: plain) */
  kZvNetEncryptStream =
      34, /* in: session, security, name = the server's, if another than connected to */
  kZvNetSelectors = 35
};

enum { kZvNetPending = 1 };

enum ZvNetError {
  kZvNetFailed = -1,
  kZvNetKindTaken = -2,
  kZvNetPortTaken = -3212, /* another program listens there */
  kZvNetNoSession = -10001,
  kZvNetConnectionLost = -10002,
  kZvNetRefused = -10003,     /* the server takes nobody from this address, or no more from it */
  kZvNetMustEncrypt = -10004, /* it takes encrypted connections alone */
  kZvNetUntrusted = -10005,   /* nobody whom we trust vouches for it */
  kZvNetDialogCancelled = -10020,
  kZvNetNoSuchAddress = -10021,
  kZvNetNotIdle = -10030,
  kZvNetSendPending = -10031,
  kZvNetWrongLength = -10033,
  kZvNetUnknownOption = -10050,
  kZvNetReconnected = -10066 /* the call was cut off by a reconnection that succeeded */
};

/* The word `security` of idle calls. */
enum ZvNetActivity { kZvNetNoActivity = 0, kZvNetActive = 1, kZvNetAsked = 42 };

/* Values of `length` with a meaning of their own. */
enum {
  kZvNetDidReconnect = 33, /* out of kZvNetIdle: since the last one */
  kZvNetReconnect = 666,   /* kZvNetConnect */
  kZvNetReattach = 667     /* kZvNetAccept: a peer that reconnects */
};

enum { kZvNetMarker = 0x4D4D4D4D, kZvNetFreeAddress = 0x64656C65 }; /* 'MMMM', 'dele' */
enum { kZvNetTcpKind = 29 };

/* Option codes, ZV_CODE of their names:
 *   time  seconds to wait     port  server port           altp  web port
 *   sslp  encrypted web port  alta  web address           altT  seconds a web connection is kept
 *   ndel  send at once        reco  reconnect by itself   IPTa  addresses let in, data and length
 *   brst  look up by broadcast                            tpub, tsel  name published, looked for
 *   ipcl, noMe, tfin, cryp    the built-in component's own */

#endif
