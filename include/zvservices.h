/* What the program does for plug-ins, and for its own toolbox. Fill a HostCallBlock, call the host
 * entry of ZvInitBlock with the selector, and read the answers from the block:
 *
 *   HostCallBlock call = {0};
 *   call.shortArg1 = table;
 *   host(-kZvCountSelection, &call);       // negated: `real` is a double
 *   if (call.error == 0) count = call.long1;
 *
 * The remarks say what goes in, and behind "->" what comes out. `error` comes out of all of them:
 * 0, or why nothing was done. A selector that isn't named here answers -1, as does a call that
 * lacks the address it works on. "Shown" tables and fields are those of the titles that the
 * database has set, in their order.
 *
 * Handles that come out are the plug-in's, which disposes of them, unless they are called lent.
 * Services marked * do nothing in the process of the design environment.
 *
 * Those for areas, windows and notifiers stand in zvplugin.h, those for the web server in zvweb.h.
 *
 * Plug-ins for former versions may send 39, 52 to 55, 58, 59, 62, 63, 70 to 72, 77 to 79, 114, 134,
 * 181, 182, 304, 341, 344 and 345: nothing happens, and `error` is 0. 592, 598 and 599 are the
 * toolbox's alone.
 *
 * For some there is another way, and they answer -1: 121, as kZvOpenWindow is told the place of a
 * window; 221, as areas of plug-ins stand in forms and windows; 524, 525 and 536, as areas get
 * kZvAreaDragOver and kZvAreaDrop, and kZvStartDrag carries something away; 532, as kZvReadVariable
 * finds the variables of compiled methods by their names; 593, as the resource 'FGS#' 128 of the
 * structure lists the templates of the form wizard. */
#ifndef ZVSERVICES_H
#define ZVSERVICES_H

#include "zvplugin.h"

/* clang-format off */
enum ZvServiceError {
  kZvNoSuchService = -1,
  kZvNoSuchTable = 4001,
  kZvNoSuchRecord = 4002,
  kZvNoSuchField = 4003,
  kZvNoRecordLoaded = 4004,
  kZvNoMethodName = 4013,
  kZvMethodExists = 4014,
  kZvNoAccess = -9991,
  kZvNoHandle = -50, /* an address that is none */
  kZvNoMemory = -108
};

/* Records of the running process. `shortArg1`: the table. Positions in its selection count from 0.
 * Where `flag1` and `flag2` go in: the records are loaded to which the record relates, and those
 * are selected that relate to it. */
enum ZvRecordService {
  kZvCreateRecord = 1,       /* * flag1, flag2; it is stored with kZvStoreRecord */
  kZvStoreRecord = 2,        /* * a new record becomes the selection */
  kZvNextRecord = 3,         /* * flag1, flag2 */
  kZvPreviousRecord = 4,     /* * flag1, flag2 */
  kZvGoToPosition = 5,       /* * longArg0 position, flag1, flag2 */
  kZvCountSelection = 6,     /* * -> long1 */
  kZvDeleteSelection = 7,    /* * all of its records */
  kZvFirstRecord = 8,        /* * flag1, flag2 */
  kZvSortSelection = 13,     /* * ZvCriteriaBlock; no criteria: the user gives them */
  kZvQueryTable = 14,        /* * ZvCriteriaBlock; no criteria: the user gives them */
  kZvIsBeforeSelection = 15, /* * -> long1 */
  kZvIsBehindSelection = 16, /* * -> long1 */
  kZvOutputMap = 24,         /* * -> handle: address of the 256 characters that documents get */
  kZvInputMap = 25,          /* * -> handle: the same for what is read from them */
  kZvMakeSet = 28,           /* * text name; of the selection */
  kZvUseSet = 29,            /* * text name, flag1, flag2; becomes the selection of its table */
  kZvIsRecordLocked = 40,    /* * -> long1: 1, somebody else has it */
  kZvSetReadOnly = 41,       /* * long1: 1, records of the table are loaded without locks */
  kZvReloadRecord = 42,      /* * */
  kZvLoadRelatedOne = 43,    /* * the records to which this one relates */
  kZvSelectRelatedMany = 44, /* * those that relate to it */
  kZvSelectedPosition = 51,  /* * -> long1; 17000000: before the first */
  kZvRecordNumber = 73,      /* * -> longArg0; -3 a new one, -1 none */
  kZvAddToSet = 74,          /* * text name; the current record */
  kZvMakeEmptySet = 75,      /* * text name */
  kZvDeleteSet = 76,         /* * text name */
  kZvGoToRecord = 96,        /* longArg0 record number; it becomes the selection */
  kZvRefreshCounts = 146,    /* shortArg1: -1, all tables */
  kZvKeepSelection = 354     /* text name, flag1: 1 copied, 0 moved there */
};

/* The structure. `shortArg1`: a table, or 0 and a subtable's number in `handle`; `shortArg2`: a
 * field. `long4`: 911, shown numbers and names; for the first three also 912, the same or, without
 * titles, all but what is invisible. */
enum { kZvShownStructure = 911, kZvVisibleStructure = 912 };
enum ZvStructureService {
  kZvCountTables = 9,        /* long4 -> long1 */
  kZvCountFields = 10,       /* shortArg1, long4 -> long1 */
  kZvTableInfo = 11,         /* shortArg1, long4 -> text name; long1: 1, invisible; long2: 1,
                                deleted records are overwritten; long3: 1, it has something to
                                show */
  kZvFieldInfo = 12,         /* shortArg1, shortArg2, long4 -> text name, long1 type, handle number
                                of the subtable, long2 length of an alpha, long3: 1, indexed, long4
                                attributes: 0x8000 indexed, 0x4000 unique, 0x2000 mandatory, 0x1000
                                choice list, 0x0800 modifiable, 0x0400 enterable, 0x0100
                                invisible */
  kZvChooseField = 48,       /* * shortArg1; shortArg2: 17272, without pictures; long1, long2:
                                where the menu opens, from the left and the top of the screen;
                                long4 -> shortArg2, name; 0: none */
  kZvChooseTableField = 49,  /* * the same for all tables -> shortArg1, shortArg2, name */
  kZvFindField = 50,         /* text "[Table]Field", long4 -> shortArg1, shortArg2; 0: none */
  kZvPreferencesFile = 115,  /* -> long1 and shortArg2 volume, longArg0 folder, text name. long2
                                'PATH', handle buffer, long4 its size -> the folder's path, long4
                                length */
  kZvFieldRelation = 131,    /* shortArg1, shortArg2 -> long1 table, long2 field, long4 attributes,
                                text choice list */
  kZvShownToReal = 302,      /* shortArg1 -> shortArg1 */
  kZvShownFieldToReal = 303, /* shortArg1, shortArg2 -> both */
  kZvHasTitles = 301,        /* -> long1: 1, shown numbers differ from the real ones */
  kZvRelatedField = 353,     /* shortArg1, shortArg2 -> long1 table, long2 field; 0: none */
  kZvRealToShown = 382,      /* shortArg1 -> shortArg1 */
  kZvRealFieldToShown = 383, /* shortArg1, shortArg2 -> both */
  kZvMayUseTable = 533       /* shortArg1; long1: 1 reading, 2 changing -> long1: 1, the user
                                may */
};

/* Building structures, of the open database or of a file. `shortArg1`: its file of resources. Tables
 * come first, then fields, then relations. */
enum ZvStructureBuildingService {
  kZvAddTableWithFields = 167,  /* handle: their number in 16 bits, then the fields as 'FIZv' has them;
                                   a new last table of the open database; it gets a list and an entry
                                   form, from the templates `name` and the text in valueHandle */
  kZvCreateStructureFile = 346, /* handle address of a path -> shortArg1, shortArg2 resource file;
                                   -1: it exists, or could not be made */
  kZvAddTable = 349,            /* text name, long1 left and long2 top of its box, flag2: 1, visible;
                                   flag1: 1, only a definition for a subtable -> shortArg1 table, or
                                   the id of the definition */
  kZvAddField = 350,            /* text name, long1 table, shortArg2 subtable field or 0, long2 type,
                                   long3 length of an alpha, long4 attributes as kZvFieldInfo tells
                                   them -> shortArg2 field */
  kZvAddRelation = 351,         /* long1 table, long2 field, long3 table and long4 field that it
                                   relates to */
  kZvArrangeTables = 352        /* related boxes go beside each other */
};

/* The forms of a table that the user may use. All handles of the description are the plug-in's; texts
 * end with a zero byte. */
enum ZvFormDescriptionService {
  kZvDescribeForms = 601 /* long1 table -> handle: the first ZvFormDescription; its number is 0 when
                            there are no forms */
};
typedef struct ZvFormDescription {
  int32_t number;        /* in the table's list of forms, from 1 */
  intptr_t name;
  int32_t width, height; /* above 0: fixed; else that of the objects and this much more */
  intptr_t method;       /* its lines, with a line feed between them; 0: none */
  intptr_t objects;      /* the first ZvObjectDescription; behind the last one comes an empty one. 0:
                            the form is damaged, and nothing but its number is set */
  intptr_t next;         /* 0: the last form */
} ZvFormDescription;
typedef struct ZvObjectDescription {
  int32_t group; /* 0: it is in no group */
  int32_t kind;  /* 1 rectangle, 4 line, 7 text, 12 field, 13 variable, 14 button ... */
  int16_t top, left, bottom, right;
  intptr_t text; /* that it shows, or the name of its field or variable; 0: none */
  intptr_t name; /* without the zero byte; 0: none */
  intptr_t method;
  intptr_t next;
  int16_t font, size, style; /* -32000, 32000, -1: it has no text */
  int16_t picture;           /* in the library */
  int32_t colour;            /* red in the low byte */
} ZvObjectDescription;

/* Fields of current records. `shortArg1`: the table, `shortArg2`: the field; with `long4` 911 shown
 * ones. Values stand where their type says:
 *
 *   0 alpha                    name, length-prefixed
 *   1 real                     real
 *   2 text, 3 picture, 30 BLOB valueHandle; valueLength: its bytes, -1: more than 32767
 *   4 date                     dateDay, dateMonth, dateYear
 *   6 boolean, 8 integer       shortArg3
 *   9 longint, 11 time         long5
 *   25 8-byte integer          the last 8 bytes of text */
enum ZvFieldService {
  kZvReadField = 17,       /* * -> long1 type, the value; its handle is lent */
  kZvWriteField = 18,      /* * the value, whose handle the record takes over -> long1 type */
  kZvCountSubrecords = 36, /* * -> long1 */
  kZvReadSubfield = 559,   /* * long1 field of the subtable, long2 subrecord -> long1 type, 5:
                              there is none; the value, lent */

  /* Whole records, packed. */
  kZvPackRecord = 26,      /* * -> handle; 0: there is no current record */
  kZvUnpackRecord = 27,    /* * handle; becomes the current record, all changed */
  kZvReadPacked = 128,     /* handle, long1 ZvPackedRecord, long2 field -> name as text, or
                              valueHandle. The table loses its current record */
  kZvPackedType = 150,     /* the same -> long3 type */
  kZvReadPackedAlone = 151 /* as 128, by what the record says of itself; the table isn't touched */
};
typedef struct ZvPackedRecord {
  uint8_t ofCaller[18];
  int16_t table;
  int32_t length; /* of the packed record */
} ZvPackedRecord;

/* Variables and values. `handle`: address of a ZvValue. One that comes out is a copy, which
 * kZvReleaseValue releases; of one that goes in, the variable takes over what it owns. */
enum ZvValueService {
  kZvReadVariable = 19,       /* * text name -> the value; type 5: there is none */
  kZvWriteVariable = 20,      /* * text name, the value */
  kZvReadInterprocess = 125,  /* text name -> the value */
  kZvWriteInterprocess = 126, /* text name, the value */
  kZvCreateVariable = 514,    /* text name, "<>" in front: interprocess; long1 type; one that
                                 exists stays */
  kZvReadPointer = 585,       /* long1 address of a ZvPointer -> the value */
  kZvWritePointer = 586,      /* long1 address of a ZvPointer, the value */
  kZvReleaseValue = 410,      /* long1 address of a ZvValue */
  kZvSelectionToArrays = 504, /* handle address of a ZvArrayRequest -> handle of ZvValues, an array
                                 each */
  kZvSortArrays = 518,        /* ZvCriteriaBlock: table scope, field element, op 0: no key */
  kZvSortDialogArrays = 553,  /* the same in the dialog long1 */

  kZvFormatValue = 47,     /* long1 type, the value as fields have it; long2: format of a date or a
                              time; the pattern in name, of an alpha in text -> name */
  kZvParseValue = 61,      /* long1 type, name -> the value */
  kZvCompareTexts = 60,    /* long1, long2 addresses; long3, long4 lengths, long3 below 0: a query,
                              the second is a pattern -> long1: 0 equal, 1 first greater, 2 first
                              less */
  kZvConvertText = 424,    /* long1: 0 UTF-16 to Mac, 1 back, 2 Mac to Windows, 3 back, 4 a copy.
                              long2: 0, the text in handle; else from long3 to long4: 1, 2 length-
                              prefixed, 3, 4 zero-terminated; 1, 3 as length-prefixed, 2, 4 zero-
                              terminated */
  kZvHostString = 505,     /* long1: 2 and 3, the marks around a table's name -> text */
  kZvDrawText = 534,       /* valueHandle, valueLength; long1 to long4 left, top, right, bottom;
                              shortArg3 justification */
  kZvMeasureText = 538,    /* valueHandle, valueLength, long1 width -> shortArg1 height, shortArg2
                              width, longArg0 lines */
  kZvEditPicture = 402,    /* handle picture, text its name -> handle: a new one, or the same when
                              the user leaves it as it was */
  kZvTextRoutines = 401,   /* long1 address of a ZvTextRoutines -> filled */
  kZvRealToExtended = 154, /* real */
  kZvExtendedToReal = 155, /* real */
  kZvCentury = 531         /* -> long1 first year of two digits that belongs to it, long2
                              century */
};
typedef struct ZvArrayRequest {
  int32_t first, count; /* records of the selection, from 1; first 0: all */
  int16_t table, fieldCount;
  struct {
    int16_t table, field;
  } fields[1]; /* as many as `fieldCount` says */
} ZvArrayRequest;
/* Length-prefixed texts; results have at most 80 characters. */
typedef struct ZvTextRoutines {
  void (*parseDate)(const uint8_t* text, ZvDate* date);
  void (*formatDate)(const ZvDate* date, uint8_t* text, int32_t format);
  void (*formatTime)(int32_t seconds, uint8_t* text, int32_t format);
  int32_t (*parseTime)(const uint8_t* text); /* seconds */
  void (*formatNumber)(uint8_t* text, const uint8_t* pattern);
  void (*formatText)(uint8_t* text, const uint8_t* pattern);
} ZvTextRoutines;

/* Code. Methods are known by their place in the list, from 1, and by an id that stays. */
enum ZvCodeService {
  kZvExecuteText = 30,       /* * handle text; a line of a method */
  kZvEvaluateText = 31,      /* * handle text, long1 address of a ZvValue -> the value */
  kZvExecuteTokens = 83,     /* handle tokens */
  kZvEvaluateTokens = 84,    /* handle tokens, long1 address of a ZvValue -> the value */
  kZvTextToTokens = 82,      /* handle text -> long1 handle of the tokens; 0: they can't be made */
  kZvTokensToEditor = 116,   /* long1 tokens -> handle of a text editor */
  kZvTokensToText = 185,     /* long1 tokens -> handle of the text, which ends with a zero */
  kZvSwapTokens = 162,       /* handle tokens; into the other byte order */
  kZvFindMethod = 117,       /* text name -> long1 place; 0: none */
  kZvCallMethod = 118,       /* long1 place, handle of ZvValues: the result, then long2
                                parameters */
  kZvMethodId = 508,         /* text name -> long1 id; 0: none */
  kZvMethodName = 509,       /* shortArg3 id -> name */
  kZvMethodList = 442,       /* -> handle: 16-bit 32, then names of 32 bytes, from element 1; long1
                                handle of their 16-bit ids; long2 count */
  kZvMakePointer = 513,      /* shortArg1, shortArg2 of a field, or text variable -> handle of a
                                ZvPointer */
  kZvCountField = 510,       /* long1: 1 sum, 2 average, 3 maximum, 4 minimum of the selection;
                                shortArg1, shortArg2 -> real */
  kZvCreateMethod = 32,      /* * text name, handle text of its lines */
  kZvOpenMethod = 423,       /* long1 id or text name; flag1: 1, in the design environment, at line
                                long2 -> long1 id */
  kZvFieldsToVariables = 166 /* * long1 to long2: records of the selection, from 1; handle of long3
                                ZvFieldToVariable -> the variables become arrays */
};
typedef struct ZvFieldToVariable {
  uint8_t name[32]; /* length-prefixed */
  int32_t element;  /* -1: the variable itself */
  uint8_t scope;    /* 1 process, 2 interprocess */
  int16_t table, field;
} ZvFieldToVariable;

/* Processes, events, windows and forms. */
enum ZvProcessService {
  kZvUpdateWindows = 46,   /* * draws what is to be drawn in the process's windows */
  kZvCurrentProcess = 91,  /* -> long1 */
  kZvProcessInfo = 94,     /* long1 process; long4: -1, or -2 to read the ticks since they were
                              reset, else they are reset -> name, long2 state, long3 ticks,
                              long4 */
  kZvCountProcesses = 95,  /* -> long1 highest number, long2 processes */
  kZvStartProcess = 158,   /* handle routine without arguments, name, long3 bytes of stack ->
                              long1; 0: it did not start */
  kZvStartProcessToo = 85, /* the same */
  kZvEndProcess = 86,      /* the running one */
  kZvPauseProcess = 87,    /* long1 */
  kZvResumeProcess = 88,   /* long1 */
  kZvDelayProcess = 89,    /* long1, long2 ticks */
  kZvYieldIfDue = 93,      /* others run when the slice is over */
  kZvYield = 122,
  kZvFreeStack = 255,      /* long1 bytes needed -> long2 bytes; -9996: the user was told */
  kZvMustStop = 414,       /* long1 process, 0: the running one -> flag1 */
  kZvCallProcess = 135,    /* long1; its form gets the event of an outside call. -1: all forms show
                              their fields anew */

  kZvNextEvent = 361,       /* long1 mask, handle ZvEvent, long2 ticks -> the event, long4: 1,
                               there is one */
  kZvPostEvent = 560,       /* handle, long1 process; flag1 1: a ZvEvent, else an event of the
                               toolbox */
  kZvCurrentEvent = 561,    /* -> handle, lent */
  kZvKeyEventProcess = 567, /* -> long1 process that takes all keys; 0: none */
  kZvOfferToDialogs = 360,  /* handle ZvEvent, long1 -> long2: 1, one has taken it */

  kZvProcessOfWindow = 90,    /* handle window, or 0 and long2: the frontmost one, 1 of a document
                                 -> handle, long1 process */
  kZvSetProcessOfWindow = 92, /* handle window, long1 process */
  kZvNewWindow = 379,         /* long1 ZvRect, text title, long2 kind, long3: 1, close box, long4
                                 own number -> handle */
  kZvWindowClass = 357,       /* long1; of the next window */
  kZvSetWindowState = 418,    /* handle window, flag1: 1, it can be activated */
  kZvCanActivateWindow = 419, /* handle window -> flag1 */
  kZvIsWindowActive = 422,    /* handle window -> flag1 */
  kZvTrackControl = 300,      /* long1 control, long2 point, long3 routine -> shortArg3 part */
  kZvCurrentPort = 161,       /* handle: 0 -> handle */

  kZvShowChanges = 65,        /* tells areas and windows what they watch and has changed */
  kZvFormPage = 80,           /* -> long1; 1: there is no form */
  kZvRedrawVariable = 511,    /* text name; objects of the form that show it */
  kZvRedrawField = 512,       /* shortArg1, shortArg2 */
  kZvGoToObject = 306,        /* text variable, long1: 1, interprocess; gets the focus */
  kZvStartDrag = 180,         /* while an area of a form serves a press and its form lets it be
                                 dragged -> long1: 1, the user has dragged it */
  kZvBeginDropList = 143,     /* around a list that drops down */
  kZvEndDropList = 144,
  kZvBeginSystemDialog = 147, /* around dialogs that the program knows nothing of */
  kZvEndSystemDialog = 148
};

/* Printing, the server, users, and the program. */
enum ZvProgramService {
  kZvTryPrinter = 120,           /* -> long1: 0, the process has it now; else who has it */
  kZvWaitForPrinter = 104,       /* -> long1 who had it; error 128: the wait was ended */
  kZvReleasePrinter = 105,
  kZvTryPrintSession = 558,      /* as 120 -> long2: 1, give it back with 557 */
  kZvWaitForPrintSession = 556,  /* as 104 -> long2: 1, give it back with 557 */
  kZvReleasePrintSession = 557,
  kZvPrintSettings = 130,        /* -> handle classic print record; 0: nobody prints. long1
                                    settings, long2 page format, lent */
  kZvStorePrintSettings = 581,   /* -> handle; error 1: done */
  kZvRestorePrintSettings = 582, /* handle; long1 above 0: all pages; error 1: done */
  kZvSwapPrintSettings = 584,    /* handle; into the other byte order; error 1: done */
  kZvSetPrintDestination = 583,  /* long1: 1 printer, 2 PostScript, 3 PDF, 4 pictures, 5 preview, 6
                                    fax; text path of a file */
  kZvPrinterName = 563,          /* -> text */
  kZvChoosePrinter = 564,        /* text name -> error 1: there is none */

  kZvSetWorkHook = 168, /* long1 kZvHookOfProgress, long2 ZvProgressHook, or kZvHookOfPrinting,
                           long2 ZvPrintHook; 0: none. long3 its resource file -> error -2: no such
                           hook, -3: it shows something now */

  kZvReadServerFile = 100,   /* text name, long3, long4 numbers -> handle */
  kZvWriteServerFile = 101,  /* text name, long3, long4, handle address of long2 bytes */
  kZvServerFileExists = 127, /* text name, long3, long4 -> long1 */
  kZvReadServerData = 102,   /* long1, long3, long4 numbers -> handle */
  kZvWriteServerData = 103,  /* long1, long3, long4, handle address of long2 bytes */
  kZvServerUsage = 431,      /* -> long1 load in percent, long2 requests */

  kZvUserNames = 112,  /* -> handle names of 32 bytes; long1 and long2: those of the designer, of
                          others */
  kZvGroupNames = 145, /* the same for groups */
  kZvUserId = 400,     /* -> long1 */
  kZvUserName = 403,   /* -> text */

  kZvHostInformation = 56,    /* -> long1 flags, long2 version, long3 folder and dateDay volume of
                                 the database, text its name, long5 resource file */
  kZvNoteInterest = 57,       /* * long1: shows in the flags of 56 */
  kZvEnvironment = 535,       /* -> long1: 1 user, 2 menus of the database, 0 design */
  kZvIsClient = 45,           /* -> long1: 1 */
  kZvValueSize = 153,         /* long5 'real' -> shortArg3 bytes */
  kZvLook = 164,              /* -> long1 that the toolbox draws in */
  kZvDatabaseParameter = 554, /* shortArg1 table, long1 number; flag1: 1, long2 is set -> long1 */
  kZvCurrentPlugin = 23,      /* -> long1 id of the caller */
  kZvPluginInfo = 169,        /* long1 number from 1 -> long1 id, text name, long2 entry, handle
                                 its own word, long4 resource file; long2 0: there is none */
  kZvFindPlugin = 64,         /* long1 id -> long2 number, handle its own word; 0: there is none */
  kZvWebPort = 174,           /* -> long1, long2 process of the server; 0: it doesn't run */
  kZvSetWebPort = 175,        /* long1 */
  kZvWebSessionTimeout = 177, /* long1 seconds, 0 none, -1 as it is -> long2 as it was */
  kZvFormerHandle = 129,      /* -> handle 0 */
  kZvFormerNumber = 432,      /* -> long1 0 */
  kZvGetSharedRoutine = 184,  /* -> handle that a plug-in left for the others */
  kZvSetSharedRoutine = 183,  /* handle */
  kZvExchangeSharedWord = 436 /* handle -> the one before */
};

/* Hooks show how far work is, in place of the program, and may open a window for it. `event` is a
 * ZvWorkEvent, or the user's click or key; `what` 0 afterwards: the user wants to stop. `ownWord`
 * is the hook's, 0 when the work begins. */
enum { kZvHookOfProgress = 1, kZvHookOfPrinting = 2 };
enum ZvWorkEvent { kZvWorkBegins = 16, kZvWorkEnds = 17, kZvWorkGoesOn = 18 };
typedef void (*ZvProgressHook)(ZvEvent* event, void** window, const uint8_t* title, int32_t* value,
                               int32_t* maximum, intptr_t* ownWord);
typedef void (*ZvPrintHook)(ZvEvent* event, void** window, const uint8_t* title, void* printRecord,
                            int32_t page, int32_t line, intptr_t* ownWord);

/* Resources of the structure and of files of their kind. `shortArg1`: the number of the file, 0 the
 * structure. `long1`: the type, `long2`: the id. What goes in by its handle needs neither. */
enum ZvResourceService {
  kZvAddResource = 310,        /* handle, long1, long2, text name; flag1 1: a new id -> long2; the
                                  file takes the handle over */
  kZvRemoveResource = 311,     /* handle, or long1 and long2, or long1 and text name */
  kZvGetResource = 312,        /* long1, long2; flag1 1: to change it -> handle, lent; flag1 1:
                                  another user has it */
  kZvGetNthResource = 313,     /* long1, long2 place from 1 -> handle, lent */
  kZvMayForgetResource = 314,  /* handle, or long1 and long2 -> handle */
  kZvDetachResource = 315,     /* handle; it is the plug-in's then */
  kZvWriteResource = 316,      /* handle, after its bytes were changed */
  kZvCountResources = 317,     /* long1 -> long3 */
  kZvResourceInfo = 318,       /* handle, or long1 and long2 or text name -> long1, long2,
                                  shortArg3 id, text, long3 size */
  kZvNameResource = 319,       /* handle, or long1 and long2; text */
  kZvCountResourceTypes = 320, /* -> long3 */
  kZvNthResourceType = 321,    /* long3 place from 1 -> long1 */
  kZvLockResource = 322,       /* handle; flag1: 1 it stays where it is, 0 no longer */
  kZvLoadResources = 323,      /* -> flag1 1: they always are */
  kZvResourceIds = 324,        /* long1 -> handle of 16-bit ids */
  kZvResourceNames = 325,      /* long1 -> handle of names of 32 bytes */
  kZvResourceTypes = 326,      /* -> handle of 32-bit types */
  kZvFreeResourceId = 392,     /* long1 -> long2 */
  kZvFileOfResource = 417,     /* handle, or long5 type and shortArg3 id -> long1; 0: none */
  kZvUnlockResource = 439,     /* handle, or long1 and long2; others may change it */
  kZvOpenPreferences = 334,    /* flag1: 1 -> long1 resource file; 0: closes it */
  kZvOpenResourceFile = 342,   /* handle address of a path; long1 'PRez': without resource file ->
                                  shortArg1, shortArg2 resource file; -1: none */
  kZvCloseResourceFile = 343,  /* shortArg1 */
  kZvStructureFile = 347,      /* -> shortArg1 */
  kZvUpdateResourceFile = 348, /* shortArg1 */
  kZvUseResourceFile = 384     /* shortArg1 -> shortArg1 the one before */
};

/* Messages, files, memory and others. */
enum ZvOtherService {
  kZvAlert = 249,       /* long1 address of a length-prefixed text */
  kZvConfirm = 250,     /* long1 the same -> long2: 1, OK */
  kZvRequest = 407,     /* long1 message, long2 proposal of 81 bytes, long3, long4 titles of the
                           buttons, all length-prefixed -> flag1: 1, OK; the answer at long2 */
  kZvShowTip = 305,     /* long1 ZvRect, name or, with long5 'TIPS', text; long2 'WHER': beside
                           long3, long4 */
  kZvMayShowTips = 256, /* -> long1 */
  kZvAllowTips = 257,   /* long1 */
  kZvToolBarInfo = 178, /* -> long1: 1, it is shown; long2 height */
  kZvShowToolBar = 179, /* long1: 1, 0, 2 the other one */
  kZvEnableMenus = 307, /* long1 bits: undo, redo, cut, copy, paste, clear, select all; text and
                           name what the first two are called, "Undo Move" */
  kZvOpenAddress = 264, /* handle text of a web address; long1 'URL ': with spaces and accents */

  kZvSetSemaphore = 602,   /* text name, long2 process, 0: the running one -> long1: 0, it has
                              it */
  kZvClearSemaphore = 603, /* text name, long2 */
  kZvSemaphoreOwner = 604, /* text name -> long2 process; 0: none */
  kZvAwaitSemaphore = 605, /* text name, long2 ticks -> long1: 0, the running process has it */

  kZvFileDigest = 606,            /* long1 address of a path -> text: 32 characters of the MD5
                                     digest and a zero */
  kZvFolderPath = 427,            /* long3 'GZvF', long1 folder, else that of the database ->
                                     text */
  kZvDatabaseFolder = 335,        /* -> text */
  kZvDatabasePath = 411,          /* -> text */
  kZvPlace = 551,                 /* long1 place, long2: 1, it is made -> text path */
  kZvChooseServer = 552,          /* the user does -> text name, handle: its address, from malloc;
                                     both end with a zero; 0: none */
  kZvOwnAddresses = 437,          /* long1 address of 32-bit numbers, long2 room -> long3 how many;
                                     -1: no network */
  kZvHandleWork = 434,            /* long1: 1 new, long2 bytes; 2 dispose; 3 resize, long2; 4 size
                                     -> long2; 5 lock -> long3 address; 6 unlock; 7 state -> long2;
                                     8 set it, long2. handle */
  kZvMethodWindow = 440,          /* long1 'dirt'; handle: a window of the process that shows a
                                     method -> long2: 1, it has changes that aren't stored */
  kZvCompress = 441,              /* flag1: 1 compress, 0 expand; handle: 1 LZ3a, else LZSS; long1
                                     source, long2 its bytes, long3 target, long4 its room -> long5
                                     bytes, or below 0 an error */
  kZvDeclareArray = 438,          /* long1 address of a ZvValue, long2 type of its elements, long3
                                     count, long4 characters of a string */
  kZvSameVariable = 566,          /* text, name; flag1, flag2 scopes -> long1 */
  kZvGetSetting = 445,            /* shortArg1, 14 to 17: top, left, bottom, right of the main
                                     window -> shortArg2 */
  kZvChangeSetting = 446,         /* shortArg1, shortArg2 */
  kZvPictureToFormat = 254,       /* handle picture; long2 'QTIM', long3 format, else GIF -> long1
                                     handle */
  kZvSpeller = 565,               /* long1 'USID', long3 language, 0 the usual one -> handle
                                     bundle, long1 session, long2 the user's dictionary, long3
                                     language; 0: there is none */
  kZvLendConverterTables = 595,   /* long1 language, handle address -> the tables, lent */
  kZvReturnConverterTables = 596,
  kZvLastKeyEvent = 607           /* handle address of a ZvEvent -> the last key */
};

/* Dialogs: forms of the program's resources, run by code. `long1` is the dialog, `name` the
 * variable or object, ending with a zero. Routines go as addresses; `long3` 'MACH' says so and
 * isn't needed. */
enum ZvDialogService {
  kZvNewDialog = 200,          /* -> long1; with variables of its own */
  kZvNewProcessDialog = 449,   /* -> long1; with those of the process */
  kZvOpenDialog = 201,         /* text form, ending with a zero; name title; long2 ZvRect, empty:
                                  the usual place; long3 kind of window; shortArg3: 0 plain, 1
                                  modal, 2 floating; flag1 close box; long4 dialog or 0; long5
                                  '6565' and flag2: hidden -> long1; 0: there is no such form */
  kZvDisposeDialog = 202,
  kZvDisposeDialogToo = 336,
  kZvCloseDialog = 363,
  kZvSaveAndCloseDialog = 359, /* keeps the place of its window */
  kZvCloseModeless = 448,
  kZvRunDialog = 203,          /* one event, long2 routine -> name object that was hit, flag1
                                  cancelled, flag2 ended */
  kZvDialogEvent = 385,        /* long3 ZvEvent, long2 routine -> as 203; long5: 1, it was the
                                  dialog's; shortArg3: 1, an object was hit */
  kZvMakeModeless = 358,       /* long2 routine for its events, long3 kind, long4 own number */
  kZvEndDialog = 425,          /* handle dialog, long1: 0 cancelled */
  kZvEnterDialog = 215,        /* methods see its variables -> long2 number for 216 */
  kZvLeaveDialog = 216,        /* long2 */
  kZvDialogOfWindow = 261,     /* long2 window -> long1; 0: none */
  kZvDialogWindow = 262,       /* -> long2 */
  kZvSetDialogKey = 258,       /* long2 own number */
  kZvDialogKey = 259,          /* -> long2 */
  kZvDialogForm = 405,         /* -> text */
  kZvDialogPage = 234,         /* -> long2 */
  kZvGoToDialogPage = 233,     /* long2 */
  kZvSetDialogTimer = 409,     /* long2, long3 ticks */
  kZvDialogSizeLimits = 396,   /* -> long1, long2 least and greatest width; long3, long4 height */
  kZvResizeDialog = 397,       /* long2 width, long3 height */
  kZvHoldUpdates = 226,
  kZvShowUpdates = 227,
  kZvExchangeWindowKey = 408,  /* long1 key; flag1: 0 set, long2; 1 the one before */
  kZvSameName = 214,           /* text, name -> flag1 */

  /* Objects. */
  kZvObjectRect = 222,      /* long2 ZvRect -> filled */
  kZvRedrawObject = 244,
  kZvEnableObject = 251,    /* flag1 */
  kZvShowObject = 337,      /* long2 */
  kZvSetObjectTitle = 340,  /* text; flag1: those of the variable */
  kZvSetObjectFormat = 330, /* text */
  kZvSetMinimum = 252,      /* long2: 1 real, 11 time, 4 date, 5 none */
  kZvSetMaximum = 253,      /* the same */
  kZvFocusObject = 416,
  kZvDescribeDrag = 237,    /* while something is dropped, or over an object -> name of that, long3
                               its row, text name of what is dragged, long5 its row, long4 its
                               dialog or 0 */
  kZvSelectText = 428,      /* long2, long3 from and to */
  kZvEditedText = 515,      /* -> handle; 0: nothing is edited */

  /* Variables. Elements count from 1; -1 adds one. */
  kZvGetDialogVariable = 205, /* handle address of a ZvValue -> the value */
  kZvDefineVariable = 206,    /* handle address of a ZvValue */
  kZvEnableVariable = 204,    /* flag1 */
  kZvIsVariableEnabled = 447, /* -> flag1 */
  kZvShowVariable = 232,      /* long2 */
  kZvGetLong = 207,           /* -> long5 */
  kZvSetLong = 208,           /* long5 */
  kZvGetReal = 209,           /* -> real */
  kZvSetReal = 210,           /* real */
  kZvGetText = 211,           /* -> text */
  kZvSetText = 212,           /* text */
  kZvGetDate = 231,           /* -> dateDay, dateMonth, dateYear */
  kZvSetDate = 230,
  kZvGetTextHandle = 309,     /* -> handle */
  kZvSetTextHandle = 308,     /* handle, which the variable takes over */
  kZvSetPicture = 213,        /* handle, the same */

  kZvNewStringArray = 228,
  kZvNewTextArray = 331,
  kZvNewLongArray = 239,
  kZvNewRealArray = 327,
  kZvNewDateArray = 587,
  kZvNewBooleanArray = 589,
  kZvNewPictureArray = 245,
  kZvArraySize = 242,         /* -> long2 */
  kZvDeleteElements = 243,    /* long2 first, long3 count */
  kZvGetElementText = 218,    /* long2 -> text */
  kZvSetElementText = 229,    /* long2, text */
  kZvGetElementHandle = 333,  /* long2, handle -> filled */
  kZvSetElementHandle = 332,  /* long2, handle */
  kZvGetElementLong = 219,    /* long2 -> long3 */
  kZvSetElementLong = 240,    /* long2, long3 */
  kZvGetElementBoolean = 594, /* long2 -> long3 */
  kZvSetElementBoolean = 590, /* long2, flag3 */
  kZvSetElementReal = 328,    /* long2, real */
  kZvSetElementDate = 588,    /* long2, date */
  kZvSetElementPicture = 246, /* long2, handle */
  kZvAppendPictures = 247,    /* handle address of long2 16-bit ids */
  kZvFillFromResource = 223,  /* long2 'STR#', 'MENU' or 'TXT#', long3 id */
  kZvFillFromText = 241,      /* handle text, long2 what separates the elements */
  kZvFillWithTables = 224,    /* long4 911: by titles */
  kZvFillWithFields = 225,    /* shortArg1 table, long2 types that are wanted, up to a zero,
                                 long4 */
  kZvFindText = 516,          /* text, long2 start -> long2; -1: none */
  kZvFindLong = 398,          /* long5, long2 -> long2 */
  kZvFindReal = 399,          /* real, long2 -> long2 */

  /* Hierarchical lists. */
  kZvMakeFieldList = 235,   /* shortArg1 table or 0; long2 types to leave out, each + 1, up to a
                               zero; flag1: follow relations; flag2: icons; long3: 0 sorted; long4
                               911 */
  kZvSelectedField = 238,   /* long4 -> shortArg1, shortArg2; of a subtable -1 and its number in
                               handle */
  kZvSelectField = 263,     /* shortArg1, shortArg2, long4 */
  kZvCountListRows = 517,   /* -> long2 */
  kZvSelectedListRow = 528, /* -> long2 */
  kZvSelectListRow = 529,   /* long2 */
  kZvDisposeList = 236
};

/* Quick reports, each known by the number that `handle` brings out, until it is disposed of. Those
 * that are still there end with the process. */
enum ZvReportService {
  kZvMakeReport = 526,       /* shortArg1 table -> handle */
  kZvOpenReport = 520,       /* shortArg1 table, handle address, long1 length of a document -> handle */
  kZvDisposeOfReport = 521,  /* handle */
  kZvAddReportColumn = 527,  /* handle, shortArg1 table, shortArg2 field, flag1: sort and group by it */
  kZvSetReportProperty = 530, /* handle, long1: 'HIDE' or 'SHOW', long2 line; 'REPT', long2 column, long3;
                                'STAT', long2 column, long3 line, long4 below 32; 'TITL', long2, long3,
                                text. Lines: -1 headings, -2 records, -3 total, 1 the innermost group */
  kZvRunReport = 522,        /* handle, shortArg1 table -> long1: its text, with tabs and returns */
  kZvDesignReport = 519      /* shortArg1 table or 0; the user designs it -> handle: the document;
                                -1: he cancelled */
};
/* clang-format on */

#endif
