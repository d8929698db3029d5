// Settings kept as resources: those of the machine in the preferences file, those of a database in
// its structure.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct FSSpec;

enum PreferencePlace : uint8_t { kPreferencesFile = 0, kStructurePreferences = 1 };

// Other errors come from the platform.
enum PreferenceError : OSErr {
  kNoPreferences = -1,  // the file can't be opened, or there is no structure
  kPreferenceMissing = -2,
  kPreferenceTooShort = -3,
};

const FSSpec* PreferencesFile();  // null: there is none, and it can't be made
bool OpenPreferencesFile();       // false: the same
// Between these the file is the running process's current resource file. They nest; what follows
// needs neither, but is quicker between them.
bool OpenPrefsResFile();
void ClosePrefsResFile();

// The first bytes of a resource, or nothing at all.
OSErr ReadPrefResource(ResType type, int16_t id, void* bytes, int32_t length,
                       PreferencePlace place);
// A copy of the whole resource; null when there is none.
OwnedHandle ReadPrefResourceHandle(ResType type, int16_t id, PreferencePlace place);
OSErr WritePrefResource(ResType type, int16_t id, const void* bytes, int32_t length,
                        PreferencePlace place);
OSErr WritePrefResourceHandle(ResType type, int16_t id, Handle bytes, PreferencePlace place);
OSErr RemovePrefResource(ResType type, int16_t id, PreferencePlace place);  // 0 also without one

// The first failure of the running process to write a setting since the last call; 0: none. For
// whoever writes many and tells the user once.
OSErr TakePreferenceFailure();
void NotePreferenceFailure(OSErr error);  // of a setting written in another way; 0 is none

// How often the running process has taken a setting of the structure for a missing one that the
// server didn't tell. What it seems to be may neither open a door nor be stored.
int32_t CountUnreadPreferences();

// Single values. Those with a negative id lie in the structure.
int32_t ReadPrefLong(ResType type, int16_t id, int32_t otherwise);
int16_t ReadPrefShort(ResType type, int16_t id, int16_t otherwise);
int8_t ReadPrefByte(ResType type, int16_t id, int8_t otherwise);
OSErr WritePrefLong(ResType type, int16_t id, int32_t value);
OSErr WritePrefShort(ResType type, int16_t id, int16_t value);
OSErr WritePrefByte(ResType type, int16_t id, int8_t value);
OSErr ReadPrefPString(ResType type, int16_t id, PBuffer text);  // empty after an error
OSErr WritePrefPString(ResType type, int16_t id, PView text);

// What a method chooses for its database, so with a negative id. Where its user may not store that,
// it holds here until the database closes, for all who read the setting.
void ChoosePrefResource(ResType type, int16_t id, const void* bytes, int32_t length);
void ChoosePrefLong(ResType type, int16_t id, int32_t value);
void ForgetChosenPrefs();

// Where the current user of the database left a window, in global coordinates. After an error: the
// settings' usual place.
OSErr GetPrefRect(ResType type, Rect& bounds);
OSErr SetPrefRect(ResType type, WindowRef window);

}  // namespace zv
