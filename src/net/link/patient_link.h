// For a window with much to store: a lost server doesn't end its process, and the window can wait
// until the server is back.
//
//   PatientLink link;  // while the window is open
//   …
//   if (!link.HasServer()) return Alert(…);  // what was typed stays
#pragma once

namespace zv {

class PatientLink {
 public:
  PatientLink();
  // The user is asked now how to go on, if the server was lost meanwhile.
  ~PatientLink();
  PatientLink(const PatientLink&) = delete;
  PatientLink& operator=(const PatientLink&) = delete;

  // Asks it. One that was started again gets a new connection, which lasts as long as this object.
  [[nodiscard]] bool HasServer();
  // It has forgotten locks and selections of this client, and may serve another database now.
  bool WasLost() const { return fWasLost; }

 private:
  const bool fMayAlert;  // others besides
  bool fWasLost = false;
};

}  // namespace zv
