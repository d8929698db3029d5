#include "toolbox/system/host/event_queue.h"

#include <algorithm>
#include <utility>

namespace zv {

VZvEvent::VZvEvent(EventRef event, const EventRecord* record) : fEvent(RetainEvent(event)) {
  if (record) {
    fRecord = *record;
  } else if (!ConvertEventRefToEventRecord(event, &fRecord)) {
    fRecord = {};
  }
}

VZvEvent::~VZvEvent() {
  if (fEvent) ReleaseEvent(fEvent);
}

uint32_t VZvEvent::NextSerial() {
  static uint32_t last = 0;
  return ++last;
}

bool VZvEvent::HandleAndMark(ProcessNumber process) {
  const bool isDone = Handle(process);
  fHandled = true;
  return isDone;
}

void VZvEventQueue::Append(Counted<VZvEvent> event) {
  if (event) fEvents.push_back(std::move(event));
}

Counted<VZvEvent> VZvEventQueue::PopHead() {
  if (fEvents.empty()) return {};
  Counted<VZvEvent> head = std::move(fEvents.front());
  fEvents.pop_front();
  return head;
}

VZvEventIterator::VZvEventIterator(VZvEventQueue& queue, uint16_t mask)
    : fEvents(queue.fEvents), fMask(mask) {
  FindFrom(fEvents.begin());
}

VZvEvent* VZvEventIterator::Current() const {
  return fCurrent == fEvents.end() ? nullptr : fCurrent->get();
}

void VZvEventIterator::Next() {
  if (fIsBeforeFirst) {
    FindFrom(fEvents.begin());
  } else if (fCurrent != fEvents.end()) {
    FindFrom(std::next(fCurrent));
  }
}

void VZvEventIterator::FindFrom(Place place) {
  fIsBeforeFirst = false;
  fCurrent = std::find_if(place, fEvents.end(), [this](const Counted<VZvEvent>& event) {
    return fMask == kEveryEvent || (fMask & EventMaskOf(event->GetRecord().what));
  });
}

Counted<VZvEvent> VZvEventIterator::RemoveCurrent() {
  if (fCurrent == fEvents.end()) return {};
  Counted<VZvEvent> removed = std::move(*fCurrent);
  fIsBeforeFirst = fCurrent == fEvents.begin();
  const Place next = fEvents.erase(fCurrent);
  fCurrent = fIsBeforeFirst ? fEvents.end() : std::prev(next);
  return removed;
}

}  // namespace zv
