// The operating system as the toolbox sees it. Others of its services are in input_state.h,
// screens.h, fonts.h, regional_settings.h and serial_ports.h.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/base/clock.h"
#include "platform/base/types.h"
#include "toolbox/system/files/file_dialogs.h"

namespace zv {

class VResourceFile;

// Enters the services, with the types of files and the fonts, in the start of the toolbox.
void InstallSystemServices();

namespace VSystem {

struct LocalDateTime {
  int16_t year, month, day;
  int16_t dayOfWeek;  // from 0, Sunday
  int16_t hour, minute, second;
};

// What the bytes of names and typed text may be, in the Mac character set.
enum CharClass : uint8_t {
  kTypeableChar = 0,  // tab and return too
  kNameChar = 1,
  kNameStart = 2,
  kPlainNameChar = 3,  // without accents
  kPlainNameStart = 4,
  kDigitChar = 5,
};

int32_t GetOSVersion();  // 10.4.11 is 0x104B: 0x10, then four bits for each part
bool HasQuickTime();     // whether pictures of all formats can be read
std::unique_ptr<VFile> GetApplicationFile();  // null: not known

inline uint32_t GetTicks() { return TickCount(); }
LocalDateTime GetLocalDateTime();

// From the first number up to, without it, the first plus the distance to the second.
int32_t RandomInRange(int32_t first, int32_t second);
bool IsCharOfClass(uint8_t character, uint8_t charClass);

void Beep();
void Alert(const VString& text);  // the application shows it
// The converter of a dialect becomes the current one, and the keyboard follows.
void SetCurrentScript(int32_t dialect);

// Dialogs. Null: the user cancelled, or the dialog could not be shown.

inline std::unique_ptr<VFile> RunGetFileDialog(VGetFileDialogFilter& filter,
                                               std::vector<std::unique_ptr<VFile>>* all = nullptr) {
  return NavGetFile(filter, all);
}
inline std::unique_ptr<VFile> RunPutFileDialog(const VString& defaultName,
                                               VPutFileDialogFilter& filter) {
  return NavPutFile(defaultName, filter);
}
inline std::unique_ptr<VFolder> ChooseFolderDialog(VGetFolderDialogFilter& filter) {
  return NavChooseFolder(filter);
}

// By an 'FGET' or 'FPUT' resource. Each remembers where it was used last, unless the default folder
// exists. `chosenType` receives the type of the files that were shown. Both may be null.
std::unique_ptr<VFile> GetFileDialog(VResourceFile& file, int16_t id, OSType* chosenType = nullptr,
                                     const VFolder* defaultFolder = nullptr);
std::unique_ptr<VFile> GetFileDialogByName(VResourceFile& file, const VString& name,
                                           OSType* chosenType = nullptr,
                                           const VFolder* defaultFolder = nullptr);
std::unique_ptr<VFile> PutFileDialog(const VString& defaultName, VResourceFile& file, int16_t id,
                                     OSType* chosenType = nullptr,
                                     const VFolder* defaultFolder = nullptr);
std::unique_ptr<VFile> PutFileDialogByName(const VString& defaultName, VResourceFile& file,
                                           const VString& name, OSType* chosenType = nullptr,
                                           const VFolder* defaultFolder = nullptr);

// Red in the low byte, then green, then blue. True: the user chose another colour.
bool PickColor(uint32_t& color);

// Input methods write into the text at hand while this is on. Unless forced, a text that has
// activated a document of its own keeps it, and nothing is turned off under it.
void ActivateInlineInput(bool force);
void DeactivateInlineInput(bool force);

}  // namespace VSystem
}  // namespace zv
