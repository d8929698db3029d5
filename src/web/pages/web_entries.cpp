/*
 * Keeps the pages that a session has sent and what was entered in them. Values reach fEntered
 * through Enter; those that a form couldn't take go to fWaiting, from KeepEntered or KeepPosted,
 * until they are dropped, sent again or taken over by another session's entries.
 */
#include "web/pages/web_entries.h"

#include <utility>

#include "web/handlers/posted_form.h"

namespace zv {

void WebEntries::Entry::Add(const WebEntryPlace& at, WebInputValues entered) {
  // merge adds just the keys that are missing, so new values win: old {a:1, b:2} and new {b:3}
  // give {a:1, b:3}. Replacing the whole entry also sets sentFrom to 0, so KeepPosted sets it
  // afterwards.
  if (place == at) entered.merge(values);
  *this = {at, std::move(entered)};
}

// --- Pages ---

void WebEntries::NotePage(int32_t stamp, WebSentPage page) {
  constexpr size_t kMostPages = 16;
  fPages.insert_or_assign(stamp, std::move(page));
  // The map is ordered by stamp, so the lowest one goes.
  if (fPages.size() > kMostPages) fPages.erase(fPages.begin());
}

WebSentPage WebEntries::PageOf(int32_t stamp) const {
  const auto page = fPages.find(stamp);
  return page == fPages.end() ? WebSentPage() : page->second;
}

void WebEntries::ForgetOldPages() {
  while (fPages.size() > 1) fPages.erase(fPages.begin());
}

// --- Entries ---

void WebEntries::Enter(const WebEntryPlace& place, uint32_t record, WebInputValues values) {
  if (std::exchange(fRecord, record) != record) fEntered = {};
  fEntered.Add(place, std::move(values));
}

void WebEntries::KeepEntered() { fWaiting = fEntered; }

void WebEntries::KeepPosted(const VWebContext& request) {
  constexpr size_t kMostKept = 256 * 1024;  // bytes
  const WebSentPage page = PageOf(request.PageStamp());
  // Table 0 means that the page is no longer known.
  if (page.place.table == 0 || request.body.empty() || request.body.size() > kMostKept) return;
  WebInputValues changed = WebChangedValues(ReadPostedForm(request), page.taken);
  if (changed.empty()) return;
  fWaiting.Add(page.place, std::move(changed));
  fWaiting.sentFrom = request.PageStamp();
}

void WebEntries::NoteSentAgain(int32_t stamp) {
  if (fWaiting.sentFrom == stamp) fWaiting = {};
}

const WebInputValues* WebEntries::WaitingFor(const WebEntryPlace& place) const {
  return HaveWaiting() && fWaiting.place == place ? &fWaiting.values : nullptr;
}

void WebEntries::DropWaiting(const WebSentPage& page) {
  if (fWaiting.place != page.place) return;
  std::erase_if(fWaiting.values,
                [&](const auto& value) { return page.taken.contains(value.first); });
}

void WebEntries::TakeWaiting(WebEntries& from) {
  fWaiting = std::exchange(from.fWaiting, {});
  fWaiting.sentFrom = {};  // a page of the other session
}

}  // namespace zv
