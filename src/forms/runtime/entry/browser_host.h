// Visitors of the web server, whose forms show in their browsers.
#pragma once

namespace zv {

class saisierec;

struct BrowserHost {
  // Whether the forms of the running process do.
  bool (*ShowsForms)() = [] { return false; };
  // In place of the loop that waits for events: it ends when the entry is done.
  void (*RunEntryLoop)(saisierec& entry) = [](saisierec&) {};
  // Of the error that has just ended a method of a form. Elsewhere the user has seen it already.
  void (*TellMethodError)() = [] {};
};
inline constinit BrowserHost gBrowserHost;

}  // namespace zv
