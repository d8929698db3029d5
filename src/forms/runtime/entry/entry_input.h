// What keys, the mouse and the passing of time do to an entry: steps of RecordEntryHandleEvent. The
// port is that of its window.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// --- entry_keys.cpp ---

bool HelpKeyFilter(saisierec& entry, const EventRecord& event);  // true: help is shown
void RecordEntryDoKeyDown(saisierec& entry, const EventRecord& event);
void RecordEntryDoKeyUp(const EventRecord& event);  // may be that of an accent
// Presses the object that has the key, or the default button. False: there is none.
bool RecordEntryHandleShortcutKey(saisierec& entry, const EventRecord& event);

// --- entry_mouse.cpp ---

void RecordEntryDoMouseDown(saisierec& entry, const EventRecord& event);  // anywhere on the screen
void RecordEntryHandleContentClick(saisierec& entry, const EventRecord& event);
void RecordEntryDoWheel(saisierec& entry, const EventRecord& event);

// --- entry_idle.cpp ---

void RecordEntryIdle(saisierec& entry);
int32_t RecordEntryIdleSleepTicks(const saisierec& entry);  // until it wants the next kFormIdle

}  // namespace zv
