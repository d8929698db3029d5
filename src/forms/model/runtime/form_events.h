// What happens to forms and their objects, as the methods of both are told it.
#pragma once

#include <cstdint>
#include <string>

namespace zv {

struct FormObjectRecord;
struct FormPageTable;

enum FormEvent : int32_t {
  kEventAlways = 0,  // runs the methods whatever they have asked for
  kEventLoad = 1,
  kEventAlways2 = 2,
  kEventValidate = 3,  // the record is about to be saved
  kEventClick = 4,
  kEventHeader = 5,
  kEventPrintBreak = 6,  // of a printed list, with sums
  kEventPrintFooter = 7,
  kEventRow = 8,
  kEventCommit = 10,
  kEventActivate = 11,
  kEventDeactivate = 12,
  kEventDoubleClick = 13,  // those who ask for clicks alone get a click
  kEventLoseFocus = 14,
  kEventGainFocus = 15,
  kEventDrop = 16,
  kEventBeforeKey = 17,
  kEventMenu = 18,
  kEventPlugin = 19,
  kEventDataChange = 20,
  kEventDragOver = 21,
  kEventCloseBox = 22,
  kEventPrintRow = 23,  // a record is about to be printed
  kEventUnload = 24,
  kEventRecordOpens = 25,  // from a list, whose form gets both
  kEventRecordClosed = 26,
  kEventTimer = 27,
  kEventAfterKey = 28,
  kEventResize = 29,
  kEventSorted = 30,           // a list box, by a click on a header
  kEventSelectionChange = 31,  // other rows of a list are highlighted
  kEventColumnMoved = 32,      // these three in a list box, by the user
  kEventColumnResized = 33,
  kEventRowMoved = 34,
  kEventMouseEnter = 35,
  kEventMouseLeave = 36,
  kEventMouseMove = 37,
  kEventLongClick = 38,
  kEventArrowClick = 39,
  kEventRowEntered = 40,
  kEventCellOpens = 41,    // in a list box, to be changed
  kEventHeaderClick = 42,  // whose answer keeps the list box from sorting, unless it is 0
  kEventExpand = 43,       // of an item of a hierarchical list
  kEventCollapse = 44,
  kEventTextChange = 45,
};

std::string NameOfFormEvent(int32_t event);  // for the log

// Whether a method that asked for the events of the mask runs, and what it is told then; 64 and up
// are in no mask.
struct EnabledEvent {
  bool enabled = false;
  int32_t effective = 0;
  explicit operator bool() const { return enabled; }
};
EnabledEvent EventInMask(uint64_t mask, int32_t event);

// Of the form's own method. No form: false.
bool FormHasEventEnabled(const FormPageTable* form, int32_t event);
EnabledEvent FormEventEnabled(const FormPageTable& form, int32_t event);

// A method ends the walk through the objects that are still to get the event. Of the running
// process; cleared when an event begins.
bool& FormEventStopped();

// Lists raise it before they run a method for an event that they handle themselves, too. A method
// that clears it has done so in their place. Of the running process.
bool& FormEventPassesOn();

}  // namespace zv
