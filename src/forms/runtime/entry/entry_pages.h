// The pages of an entry's form.
#pragma once

#include <cstdint>

namespace zv {

class saisierec;

class EntryPages {
 public:
  explicit EntryPages(saisierec& entry) : fEntry(entry) {}

  // By the user. It stays where it is when the focus can't be left, or there is no such page.
  void TurnToPage(int32_t page);
  void GoToPage(int32_t page);  // whatever the object with the focus says to it
  void ScrollToOrigin();
  void BeginInput();  // a page, or another record, shows: its first object gets the focus

  // By methods: when their event is over.
  void RequestPage(int32_t page) { fRequested = page; }
  int32_t GetRequestedPage() const { return fRequested; }  // 0: none
  void ShowRequestedPage();

 private:
  saisierec& fEntry;
  int32_t fRequested = 0;
};

}  // namespace zv
