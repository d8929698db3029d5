/* Plug-ins: commands, areas of forms and windows for ZvClient.
 *
 * A plug-in is a bundle, made by zv_add_bundle of cmake/bundles.cmake from code and resources. The
 * resources say what it offers; `rescomp` compiles them from a text:
 *
 *   'ZBNX' 15601 "My plug-in" { fill 8 i16 15601 }   // its number, from 15000 on, and its name
 *   'STR#' 15601 {
 *     1 "My_Add(&L;&T):L"  // a command: a letter for each parameter, and for the result
 *     2 "%My_Area"         // draws the areas of forms that have this name as their format
 *     3 "_My Window"       // is a window that the menu Tools opens as "My Window"
 *   }
 *   'WNDX' 15601 { i16 300 200 }                 // width and height of its windows
 *   'ZvK#' 15601 { i16 2 p"Dozen:12" p"Pi:3.14:r" }  // constants: l longint, r real, s and t text
 *
 * Its name has to be its own: a server with two plug-ins of one name can't be opened. Begin commands
 * with it, since of two that are called the same methods get the one that was loaded last. A bundle
 * without 'ZBNX' or its list of commands is passed over without a word.
 *
 * The executable starts
 *
 *   ZV_PLUGIN_ENTRY {
 *     switch (selector) { case kZvInitialise: ... case 1: ... }
 *   }
 *
 * `selector` is the number of a command in the list, or a message below 0. `data` is the plug-in's
 * own word, kept between calls. Several processes may be inside the plug-in at a time: whatever it
 * asks of the program may let others run. */
#ifndef ZVPLUGIN_H
#define ZVPLUGIN_H

#include "zvmodule.h"
#include "zvvalue.h"

#define ZV_PLUGIN_ENTRY                                                                       \
  ZV_EXPORT void QuillPack(int32_t selector, void* params, intptr_t* data, void* result);     \
  ZV_EXPORT void ZvFragmentMain(int32_t selector, void* params, intptr_t* data, void* result) \
      __attribute__((alias("QuillPack")));                                                    \
  void QuillPack(int32_t selector, void* params, intptr_t* data, void* result)

typedef void (*ZvPluginEntry)(int32_t selector, void* params, intptr_t* data, void* result);

/* Messages. The answer goes into *(int32_t*)result, which holds -1. */
enum ZvMessage {
  kZvInitialise = -1, /* params: ZvInitBlock; answer kZvWantsMemoryShort to get that message */
  kZvEnd = -2,
  kZvProcessStarts = -3, /* params: the process's number, as a pointer's value */
  kZvProcessEnds = -4,   /* the same */
  kZvMemoryShort = -10   /* answer above 0: memory was freed */
};
enum { kZvWantsMemoryShort = 1022 };

/* Commands: `params` is an array with the address of each parameter's cell, `result` the result's
 * cell. By the letter of the declaration:
 *
 *   I, B  int16_t; as a result int32_t     P, O  ZvHandle of a picture, a BLOB
 *   L     int32_t                          Z     ZvPointer
 *   H     int32_t, seconds                 X, Y  ZvValue of the variable passed, written back
 *   8     double                           none  int64_t
 *   N, R  10-byte extended real            S     uint8_t[256], length first
 *   D     ZvDate                           T     ZvText
 *
 * Result cells of numbers and handles are 8 bytes wide. A handle's cell that still holds 2 means
 * none. */

/* What plug-in and program hand each other in a call of the host entry. Numbers in the remarks are
 * the places of the fields as the descriptions of services count them. 32-bit results are stored
 * sign-extended. */
typedef struct HostCallBlock {
  int16_t shortArg1, shortArg2;        /* 0, 2 */
  intptr_t longArg0;                   /* 4 */
  uint8_t flag1, flag2;                /* 8, 9 */
  uint8_t text[256];                   /* 10: length-prefixed */
  intptr_t handle;                     /* 266: handle, pointer or routine */
  int16_t error;                       /* 270: 0 done, -1 no such service */
  intptr_t long1, long2, long3, long4; /* 272, 276, 280, 284 */
  union {
    double real;
    uint8_t real80[10];
  };                                    /* 288 */
  int16_t dateDay, dateMonth, dateYear; /* 298, 300, 302 */
  intptr_t long5;                       /* 304 */
  int16_t shortArg3;                    /* 308 */
  uint8_t name[82];                     /* 310: length-prefixed */
  int16_t valueLength;                  /* 392 */
  intptr_t valueHandle;                 /* 394 */
  uint8_t flag3;                        /* 398 */
  uint8_t nativeReal;                   /* 399: set by the host */
} HostCallBlock;

/* The host entry. Pass the selector negated: `real` is then a double; otherwise an extended real.
 */
typedef void (*ZvHostCall)(int16_t selector, HostCallBlock* block);

/* Queries, sorts and requests for arrays have criteria behind the block. */
enum ZvComparison {
  kZvEqual = 1,
  kZvNotEqual = 2,
  kZvGreater = 3,
  kZvGreaterOrEqual = 4,
  kZvLess = 5,
  kZvLessOrEqual = 6,
  kZvContains = 7,
  kZvContainsNot = 8,
  kZvDescending = 5 /* in sorts */
};
enum ZvConjunction { kZvFirstCriterion = 0, kZvAnd = 1, kZvOr = 2, kZvExcept = 3 };
typedef struct ZvCriterion {
  uint8_t conjunction;  /* with what the ones before it found */
  int16_t field, table; /* arrays: scope, or -1 for positions; element */
  uint8_t op;           /* ZvComparison */
  union {
    uint8_t value[42]; /* length-prefixed, or a number or ZvDate as the type of the field has it */
    intptr_t handle;
  };
} ZvCriterion;

typedef struct ZvCriteriaBlock {
  HostCallBlock block;
  int16_t count;
  ZvCriterion criteria[1]; /* as many as `count` says */
} ZvCriteriaBlock;

typedef struct ZvInitBlock {
  int32_t hostVersion;
  int32_t size;         /* sizeof(ZvInitBlock) */
  int32_t blockVersion; /* 2 */
  ZvHostCall host;
  /* Set by the plug-in. Above 1535: area events 602, 603, 607 and 608; above 1615: messages of
   * processes; above 1631: area event 605. */
  int32_t interfaceVersion;
} ZvInitBlock;

/* Areas: rectangles of forms and whole windows that a command draws and serves. */
typedef struct ZvPoint {
  int16_t v, h;
} ZvPoint;

typedef struct ZvRect {
  int16_t top, left, bottom, right;
} ZvRect;

typedef struct ZvEvent {
  uint16_t what;    /* ZvAreaEvent */
  intptr_t message; /* also the answer */
  uint32_t when;    /* ticks */
  ZvPoint where;
  uint16_t modifiers;
} ZvEvent;

enum ZvAreaEvent {
  kZvAreaIdle = 0,
  kZvAreaMouseDown = 1, /* `where` in the coordinates of the port, as always */
  kZvAreaKeyDown = 3,   /* message: the key; codes below 256 have bit 31 set */
  kZvAreaAutoKey = 5,
  kZvAreaUpdate = 6,      /* when 2: only what belongs to the record has to be drawn */
  kZvAreaInitialise = 16, /* when: the table, -1 for a window */
  kZvAreaEnd = 17,        /* message kZvClosedByProgram or 0 */
  kZvAreaMouseMoved = 18,
  kZvAreaOpened = 20,
  kZvAreaSelect = 21,
  kZvAreaDeselect = 22, /* store what was typed; message 1: the area stays the one typed into */
  kZvAreaResized = 24,
  kZvAreaWillResize = 25, /* also: an area of a form has moved */
  kZvAreaQuery = 26,
  kZvAreaPrintHeight = 28, /* answer: the pixels that the area needs */
  kZvAreaPrint = 29,
  kZvAreaUndo = 30,
  kZvAreaCut = 31,
  kZvAreaCopy = 32,
  kZvAreaPaste = 33,
  kZvAreaClear = 34,
  kZvAreaSelectAll = 35,
  kZvAreaRedo = 36,
  kZvAreaActivate = 40,
  kZvAreaDeactivate = 41,
  kZvAreaMenuCommand = 42,
  kZvAreaEditMenu = 43,   /* message: the menu, whose items the area enables */
  kZvAreaSizeLimits = 50, /* answer in modifiers 121; message: least height << 16 | width, or -1 */
  kZvAreaRecordChanged = 69, /* answer in modifiers 1: the area shows it already */
  kZvAreaRecordIsLeft = 70,  /* the last chance to write into it; when 1: it is dropped */
  kZvAreaPageChanged = 71,   /* when: the new page; where.h: the old one */
  kZvAreaMustRedraw = 72,    /* answer in modifiers 1: yes */
  kZvAreaDragOver = 80,      /* message: a ZvDragged; answer in modifiers kZvRefusesDrop */
  kZvAreaDrop = 82,          /* the same, dropped */
  /* In browsers. Answer in modifiers a ZvWebArea; 1: HTML at `message`, `when` bytes long, which
   * comes back with kZvAreaHtmlUsed. */
  kZvAreaHtml = 128,
  kZvAreaPicture = 129, /* answer: a ZvHandle in message; modifiers 0 PICT, 1 GIF, 2 JPEG */
  kZvAreaHtmlUsed = 130,
  kZvAreaMapClick = 131,    /* `where` from the area's corner */
  kZvAreaDescription = 602, /* message: a ZvAreaDescription */
  kZvAreaDescriptionAgain = 607
};

enum ZvWebArea { kZvWebHtml = 1, kZvWebPicture = 2, kZvWebImageMap = 3 };

/* Answers in `message`. */
enum ZvAreaAnswer {
  kZvTakesFocus = 101,      /* kZvAreaOpened */
  kZvKeepsFocus = 103,      /* kZvAreaDeselect: the user can't leave the area */
  kZvKeyToNext = 110,       /* keys: the next object gets the focus, */
  kZvKeyToPrevious = 111,   /* or the one before, */
  kZvNotDone = 112,         /* or the key is not for the area; kZvAreaUpdate: draw all of it */
  kZvStaysOpen = 122,       /* kZvAreaEnd of a window */
  kZvClosedByProgram = 130, /* in kZvAreaEnd */
  kZvRunMethod = 301        /* clicks, keys, idle: the method of the area runs */
};

/* What the user drags from a form onto an area that takes drops. */
typedef struct ZvDragged {
  int16_t table, field; /* that the dragged object shows; 0: a variable */
  uint8_t name[32];     /* of the variable, length-prefixed */
  uint8_t scope;        /* as in ZvPointer */
  int32_t element;      /* of an array, from 1; -1: the object has none */
  int32_t process;
} ZvDragged;
enum { kZvRefusesDrop = 0x4E4F };

/* How an area of a form is set up, for plug-ins of interface version 1536 and up. They may answer
 * in modifiers kZvDescribeAgain, or kZvIsInitialised: then kZvAreaInitialise doesn't follow. */
typedef struct ZvAreaDescription {
  int16_t version; /* 0x0606 */
  int16_t font;
  int16_t alignment; /* 8 left, 9 right, 10 as the system writes, 11 centred */
  uint8_t size, face;
  int32_t foreColour, backColour;
  int16_t page, table;
  uint8_t isDraggable, isDroppable;
  int16_t look; /* that the form is drawn in */
  void *window, *port;
} ZvAreaDescription;
enum { kZvDescribeAgain = 2304, kZvIsInitialised = 1536 };

/* `params` of an area's command. */
typedef struct ZvAreaBlock {
  ZvEvent* event;
  ZvRect* rect;
  uint8_t* name;      /* length-prefixed: the area's variable */
  int32_t* reference; /* 0 at first; keep ZvRefMake(object) here, free it at kZvAreaEnd */
  intptr_t zero;
} ZvAreaBlock;

/* What the program does for areas and windows; see zvservices.h for how to ask. `handle`: the
 * reference of the area or window. */
enum ZvAreaService {
  kZvSetWindowTitle = 66, /* text */
  kZvOpenWindow = 67,     /* name of the command, long1 address of a ZvRect, text title -> handle */
  kZvCloseWindow = 68,    /* -> long5: 0, there is none */
  kZvNotifyOfVariable = 500,  /* long1 ZvNotifier, long2 tag, long3 process, text name, flag1: 1,
                                 interprocess */
  kZvNotifyOfField = 501,     /* long1 to long3 as above, shortArg1 table, shortArg2 field */
  kZvNotifyOfSelection = 502, /* the same, shortArg1 table */
  kZvRemoveNotifier = 503,    /* long1 tag */
  kZvSkipNotice = 539,        /* long1 tag; what has changed so far is not told */
  kZvSetOpaque = 597 /* flag1: 1, the area paints all of itself, and nothing is drawn below */
};

/* Told about watched variables, selections and fields that changed. */
typedef void (*ZvNotifier)(int32_t reference, int32_t* tags, int32_t count);

/* Objects as numbers of the language. One number for each address until it is freed, never used
 * again; any other number gives null. */
ZV_C int32_t ZvRefMake(void* object);
ZV_C void* ZvRefGet(int32_t reference);
ZV_C void ZvRefFree(int32_t reference);

#endif
