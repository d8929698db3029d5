/*
 * Takes four kinds of desktop events and turns them into messages or calls for the rest of the
 * program. Events are fetched by HandleWaitingAppleEvents while the program starts and by
 * RunAppleEvents, in a process, later. A document or address is proposed as the next server, and
 * the application process then gets the message to open it. Handlers return 0 even when they could
 * do nothing with an event.
 */
#include "app/apple_events.h"

#include <cstring>

#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/ui_events.h"
#include "shell/session.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

void OpenProposedServer() { PostProcessMessage(kApplicationProcessNumber, "OPEN"_4); }

// Only the first one counts: a client works with one database.
OSErr HandleOpenDocumentsAppleEvent(const AEDesc& event, AEDesc*, intptr_t) {
  AEDesc documents;
  FSRef first;
  const bool hasOne = AEGetParamDesc(event, kAEDirectObject, "list"_4, &documents) == 0 &&
                      AEGetNthPtr(documents, 1, "fsrf"_4, &first, sizeof first) == 0;
  if (!hasOne) return 0;
  VText path;
  FSRefToHFSPath(first, path);
  // Without an open database the path is only stored, for the first session to find. Otherwise the
  // message goes out only if ProposeServer accepts the file.
  if (!gDatabaseIsOpen) {
    gStartupConnectionFile = path;
  } else if (VFile file(path); ProposeServer(file)) {
    OpenProposedServer();
  }
  return 0;
}

OSErr HandleOpenAddressAppleEvent(const AEDesc& event, AEDesc*, intptr_t) {
  AEDesc address;
  if (!gDatabaseIsOpen || AEGetParamDesc(event, kAEDirectObject, "utxt"_4, &address) != 0) return 0;
  // Counted in units of two bytes, so an odd last byte is dropped.
  std::u16string characters(address.data.size() / 2, u'\0');
  std::memcpy(characters.data(), address.data.data(), characters.size() * 2);
  VText text;
  text.SetUniChars(characters);
  PStr<255> name;
  text.ToPString(name);
  ProposeServer(name);
  OpenProposedServer();
  return 0;
}

OSErr HandleQuitAppleEvent(const AEDesc&, AEDesc*, intptr_t) {
  gProcessHost.Quit();
  return 0;
}

OSErr HandlePreferencesAppleEvent(const AEDesc&, AEDesc*, intptr_t) {
  // The message needs the application process, which doesn't exist before the first session; until
  // then the request is dropped.
  if (IsProcessInUse(kApplicationProcessNumber))
    PostProcessMessage(kFrontProcess, kPreferencesMessage);
  return 0;
}

// Of events that come while a database is open. Later ones find their process still there.
void RunAppleEvents() {
  // Ten seconds without an event end the loop.
  constexpr int32_t kPatience = 600;  // ticks
  EventRecord event;
  while (ProcGetNextEvent(EventMaskOf(kHighLevelEvent), event, kPatience))
    AEProcessAppleEvent(&event);
}

}  // namespace

void InstallAppleEventHandlers() {
  gProcessHost.RunAppleEvents = RunAppleEvents;
  AEInstallEventHandler(kAECoreClass, kAEOpenDocuments, HandleOpenDocumentsAppleEvent, 0);
  AEInstallEventHandler(kAEGetURL, kAEGetURL, HandleOpenAddressAppleEvent, 0);
  AEInstallEventHandler(kAECoreClass, kAEQuit, HandleQuitAppleEvent, 0);
  AEInstallEventHandler(kAECoreClass, kAEPreferences, HandlePreferencesAppleEvent, 0);
}

void HandleWaitingAppleEvents() {
  EventRecord event;
  // With a wait of 0 this ends as soon as no event is left.
  while (WaitNextEvent(EventMaskOf(kHighLevelEvent), &event, 0, nullptr))
    AEProcessAppleEvent(&event);
}

}  // namespace zv
