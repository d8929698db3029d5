// Dialogs, notes and progress, which the shell shows. Each call works by itself until it does.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// A dialog form of the application. Its objects have names, such as "mess0".
class Dialog {
 public:
  virtual ~Dialog() = default;
  virtual void SetText(const char* object, PView text) = 0;
  virtual PStr<255> GetText(const char* object) = 0;
  virtual void SetLong(const char* object, int32_t value) = 0;
  virtual int32_t GetLong(const char* object) = 0;
  virtual void Enable(const char* object, bool enabled) = 0;
  virtual void Show(const char*, bool) {}
  // A list in which the user selects one text.
  virtual void SetList(const char*, std::span<const PStr<31>>) {}
  virtual PStr<31> GetSelected(const char*) { return {}; }  // empty: none
  virtual void Focus(const char*) {}
  // Characters of a text, from 0.
  virtual void SelectText(const char*, int32_t /*start*/, int32_t /*end*/) {}
  // Waits until the user acts on an object, whose name comes back. False: the dialog has ended.
  virtual bool Step(PStr<31>& hit) = 0;
  virtual bool WasCancelled() = 0;  // also true when the form could not be opened
};

// What takes long. Each kind has a title, and plug-ins that show the progress are told the number.
enum WorkKind : int16_t {
  kOtherWork = 0,
  kSearchWork = 7,
  kFormulaSearchWork = 8,
  kSortWork = 12,
  kRelateWork = 22,
  kJoinWork = 23,
};
struct Work {
  PView title;  // none: that of the kind
  WorkKind kind = kOtherWork;
  bool canStop = true;
};

// Default: texts go to the error output, and everything counts as cancelled.
struct DialogHost {
  static std::unique_ptr<Dialog> OpenNone(const char* form, WindowRef parent);
  static void Print(PView message);

  std::unique_ptr<Dialog> (*Open)(const char* form, WindowRef parent) = OpenNone;
  // Whether what the running process does belongs to one of the program's dialogs.
  bool (*IsProgramDialogCurrent)() = [] { return false; };
  // The system's own alert, which needs no form.
  void (*Note)(PView message) = Print;
  // Shows the resource and waits for a click, without yielding; goes on when it can't be shown.
  void (*MemoryIsLow)(int16_t dialogId) = [](int16_t) { Print("Memory is low."); };

  // Tells the server that the user may take so many seconds, in which the program can't answer it.
  void (*ExpectPause)(int32_t seconds) = [](int32_t) {};

  // Levels nest; the innermost title is shown. Updating lets other processes run when it is time,
  // and answers false when the user wants to stop: then all levels end, each as its work does.
  void (*OpenProgress)(const Work&) = [](const Work&) {};
  bool (*UpdateProgress)(int32_t value, int32_t maximum) = [](int32_t, int32_t) {
    gProcesses.YieldIfSliceElapsed();
    return true;
  };
  void (*CloseProgress)() = [] {};
};
inline constinit DialogHost gDialogHost;

// A signal ends the program, and nobody is there to answer: dialogs count as cancelled.
inline constinit bool gIsUserGone = false;
inline bool MustDialogsEnd() { return gIsUserGone || gProcesses.MustStop(); }

}  // namespace zv
