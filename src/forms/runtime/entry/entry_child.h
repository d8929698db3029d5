// A record of an entry's list, or of one of its subforms, that is open in the window of the entry:
// another entry, which shows in its place and gets its events.
#pragma once

#include <memory>

namespace zv {

class VFormObject;
class saisierec;

class EntryChild {
 public:
  EntryChild();
  ~EntryChild();
  EntryChild(const EntryChild&) = delete;
  EntryChild& operator=(const EntryChild&) = delete;

  explicit operator bool() const { return fEntry != nullptr; }  // one is open
  saisierec* Get() const { return fEntry.get(); }
  saisierec& operator*() const { return *fEntry; }
  saisierec* operator->() const { return fEntry.get(); }

  VFormObject* GetSubform() const { return fSubform; }  // whose record it is; null: of the list
  bool IsOfList() const { return fEntry && !fSubform; }
  // While it begins, or gets another record, events stay with the entry.
  bool TakesEvents() const { return fEntry && !fIsChanging; }

  void Begin(std::unique_ptr<saisierec> entry, VFormObject* subform);
  void End();     // it has closed
  void Delete();  // with its process
  void SetChanging(bool isChanging) { fIsChanging = isChanging; }

 private:
  std::unique_ptr<saisierec> fEntry;
  VFormObject* fSubform = nullptr;
  bool fIsChanging = false;
};

}  // namespace zv
