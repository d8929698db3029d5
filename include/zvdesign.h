/* Areas of plug-ins in the form editor, where nothing runs: the plug-in draws what designers see,
 * and may keep settings with the object. */
#ifndef ZVDESIGN_H
#define ZVDESIGN_H

#include "zvplugin.h"

/* `message` of the events below, and of kZvAreaDescription when `look.version` is at least
 * kZvWithSettings. */
typedef struct ZvDesignedArea {
  ZvAreaDescription look;
  const void* settings; /* what the plug-in keeps with the object; NULL: nothing */
  int32_t settingsSize;
} ZvDesignedArea;
enum { kZvWithSettings = 0x0660 };

enum ZvDesignEvent {
  kZvDesignDraw = 26,         /* answer in message kZvHasDrawn, or the program draws a frame */
  kZvDesignAskSettings = 600, /* the designer sets what you keep: put it into `settings`; answer in
                                 modifiers kZvHasSettings */
  kZvDesignSettingsTaken = 601, /* the program has its copy */
  kZvDesignHasSettings = 603,   /* answer the same number in message: there is something to set */
  /* Plug-ins of version 1632 and up may keep a reference between these two. Those who do get others
   * in place of the events above. */
  kZvDesignBegins = 605,
  kZvDesignEnds = 606,
  kZvDesignDrawAgain = 607,
  kZvDesignHasSettingsAgain = 608,
  kZvDesignAskSettingsAgain = 609,
  kZvDesignSettingsTakenAgain = 610
};
enum { kZvHasDrawn = 102, kZvHasSettings = 1536 };

#endif
