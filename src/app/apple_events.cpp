#include "app/apple_events.h"

#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/connect_flow.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/ui_events.h"
#include "shell/session.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

// Only the first one counts: a client works with one database.
OSErr HandleOpenDocumentsAppleEvent(const AEDesc& event, AEDesc*, intptr_t) {
  AEDesc documents;
  FSRef first;
  const bool hasOne = AEGetParamDesc(event, kAEDirectObject, "list"_4, &documents) == 0 &&
                      AEGetNthPtr(documents, 1, "fsrf"_4, &first, sizeof first) == 0;
  if (hasOne) FSRefToHFSPath(first, gStartupConnectionFile);
  return 0;
}

OSErr HandleQuitAppleEvent(const AEDesc&, AEDesc*, intptr_t) {
  gProcessHost.Quit();
  return 0;
}

OSErr HandlePreferencesAppleEvent(const AEDesc&, AEDesc*, intptr_t) {
  if (IsProcessInUse(kApplicationProcessNumber))
    PostProcessMessage(kFrontProcess, kPreferencesMessage);
  return 0;
}

}  // namespace

void InstallAppleEventHandlers() {
  AEInstallEventHandler(kAECoreClass, kAEOpenDocuments, HandleOpenDocumentsAppleEvent, 0);
  AEInstallEventHandler(kAECoreClass, kAEQuit, HandleQuitAppleEvent, 0);
  AEInstallEventHandler(kAECoreClass, kAEPreferences, HandlePreferencesAppleEvent, 0);
}

void HandleWaitingAppleEvents() {
  EventRecord event;
  while (WaitNextEvent(EventMaskOf(kHighLevelEvent), &event, 0, nullptr))
    AEProcessAppleEvent(&event);
}

}  // namespace zv
