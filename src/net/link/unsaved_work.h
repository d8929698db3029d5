// Work that isn't stored yet: a record that is being typed, an open method, a chart page, what a
// lost server didn't take. Each kind of it enters itself once, when the program starts:
//
//   RegisterUnsavedWork({.isThere = HasChangedReport,
//                        .mayLeave = AskAboutReports,
//                        .keep = KeepReportsOf});
//
// Every way out of a database walks this list, and knows nothing else of what there may be. What
// has to wait until the server is back lies in a KeptWork (kept_work.h) meanwhile.
#pragma once

#include <cstdint>
#include <string>

#include "toolbox/core/processes.h"

namespace zv {

// Who shows it, and is asked about it: the process of the design environment, or the others.
enum class WorkOf : uint8_t { kUser, kDesigner };

struct UnsavedWork {
  WorkOf whose = WorkOf::kUser;
  // Whether some of it would be gone if the program ended now, but for what `text` tells.
  bool (*isThere)() = [] { return false; };
  // For the clipboard, when the server is lost. Empty: there is none.
  std::string (*text)() = [] { return std::string(); };
  // The user wants to quit, or another database: stores it, or asks him. False: he goes on with it.
  bool (*mayLeave)() = [] { return true; };
  // The process ends without having been asked, as with a lost server. Its windows are still open.
  void (*keep)(ProcessNumber process) = [](ProcessNumber) {};
  // What was kept of the open database gets its windows back. Called whenever all is quiet.
  void (*showAgain)() = [] {};
};
void RegisterUnsavedWork(const UnsavedWork& work);

// --- For the ways out ---

// The latest kinds come first: they may open windows that earlier ones ask about.
[[nodiscard]] bool LeaveUnsavedWork(WorkOf whose);
void KeepUnsavedWork(WorkOf whose, ProcessNumber process);
void ShowUnsavedWork(WorkOf whose);
bool IsThereUnsavedWork();
std::string TextOfUnsavedWork();

}  // namespace zv
