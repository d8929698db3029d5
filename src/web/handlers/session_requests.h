// What visitors ask of their sessions. All of it runs in the session's own process.
#pragma once

#include <cstdint>
#include <string_view>

#include "web/server/web_context.h"

namespace zv {

class saisierec;

// By the first part of the address.
enum class SessionAction : uint8_t {
  kShow,         // the form, or where the session begins
  kSendFile,     // of the web folder
  kSendPicture,  // of the form or the database
  kRunMethod,
  kChooseMenu,  // an item of the database's menus

  // With the form that shows.
  kTakeForm,    // what was entered there
  kTurnPages,   // of a selection
  kOpenRecord,  // of a selection
  kChooseTab,
  kClickMap,  // the picture of a plug-in's area
  kRunTimer,

  kNoteLeft,  // the visitor's browser shows another page
  kNoteBack,  // and this one again, without having asked for it
};
SessionAction ActionOf(const VWebContext& request);
// Only the newest page leads on: what older ones were about may be over.
bool NeedsNewestPage(SessionAction action);

// What the visitor's methods work on is free for others while he looks at a reply, and theirs again
// when he has come back.
void LendRecords();
void TakeRecordsBack();

// The request in hand, while no form is open.
void AnswerInSession();
// Of a session whose method is over; without another reply the visitor goes to the address.
void AnswerLastRequest(std::string_view next);
// While one is: what doesn't concern it. The form shows again, unless this sends a reply.
void AnswerBesideForm(SessionAction action, saisierec& form);

// The method that has chosen a page, or none, waits with it while the visitor works there. It goes
// on when a method of that page has taken the page away. Without a session, beside a form and in
// methods of such a page nobody waits: the page shows when the method has ended. False: the visitor
// has gone. With a last page the session ends, and the method goes on at once.
enum class PageUse : uint8_t { kWaits, kLast };
bool ServeChosenPage(PageUse use);

bool HasReply();  // the request in hand; also when there is none

}  // namespace zv
