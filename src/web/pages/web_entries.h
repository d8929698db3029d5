// What the pages of a session have shown, and what its visitor has entered there.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "web/forms/form_page.h"
#include "web/server/web_context.h"

namespace zv {

// Where something was entered.
struct WebEntryPlace {
  int16_t user = 0, form = 0, table = 0;
  int32_t record = 0;
  bool operator==(const WebEntryPlace&) const = default;
};

// A page as it was sent.
struct WebSentPage {
  WebEntryPlace place;
  WebInputValues taken;  // see WebFormPage

  // Of a list: its rows, by their numbers.
  int32_t firstRow = 0;
  std::vector<int32_t> records;
};

class WebEntries {
 public:
  // --- Pages, by their stamps ---

  void NotePage(int32_t stamp, WebSentPage page);
  bool HavePages() const { return !fPages.empty(); }
  WebSentPage PageOf(int32_t stamp) const;  // empty: it is too old
  void ForgetOldPages();                    // all but the last one

  // --- Into the record that the form shows, taken or not ---

  // `record` is the serial of its buffer. With another one all begins anew.
  void Enter(const WebEntryPlace& place, uint32_t record, WebInputValues values);
  bool HaveEnteredAt(const WebEntryPlace& place) const { return fEntered.place == place; }
  // Their last values were refused: the next ones count even if the form holds them.
  std::vector<ObjectGuard> refused;

  // --- What a form couldn't take: the connection to the database was lost, the session had ended,
  // or another form was open. It waits until the form shows again, maybe in another session. ---

  void KeepEntered();
  void KeepPosted(const VWebContext& request);  // from a page that doesn't lead on
  void NoteSentAgain(int32_t stamp);            // from the page of which it was kept
  bool HaveWaiting() const { return !fWaiting.values.empty(); }
  const WebInputValues* WaitingFor(const WebEntryPlace& place) const;  // null: nothing
  void DropWaiting(const WebSentPage& page);                           // what has an input there
  void TakeWaiting(WebEntries& from);

 private:
  struct Entry {
    WebEntryPlace place;
    WebInputValues values;
    int32_t sentFrom = 0;  // the stamp of the page that was sent in vain; 0: none was
    void Add(const WebEntryPlace& at, WebInputValues entered);  // in the place of older ones
  };

  std::map<int32_t, WebSentPage> fPages;  // the last ones
  Entry fEntered, fWaiting;
  uint32_t fRecord = 0;
};

}  // namespace zv
