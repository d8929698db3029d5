// Events on their way to a process. Each process has a queue of its own, which the scheduler fills.
#pragma once

#include <cstdint>
#include <list>

#include "platform/ui/ui_events.h"
#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"

namespace zv {

// Queues and whoever works on an event are its owners; see Counted and MakeCounted.
class VZvEvent : public VObject, public IRefCountable {
 public:
  explicit VZvEvent(const EventRecord& record = {}) : fRecord(record) {}
  // One of the platform, which is kept. Without a record it is converted; a null event when it
  // can't be.
  explicit VZvEvent(EventRef event, const EventRecord* record = nullptr);
  ~VZvEvent() override;
  VZvEvent(const VZvEvent&) = delete;
  VZvEvent& operator=(const VZvEvent&) = delete;

  const EventRecord& GetRecord() const { return fRecord; }
  EventRef GetEventRef() const { return fEvent; }  // null: made from a record
  // Later events have higher ones.
  uint32_t GetSerial() const { return fSerial; }

  // Lets the event act in the process that took it. True: nothing is left for the process to do.
  bool HandleAndMark(ProcessNumber process);
  bool WasHandled() const { return fHandled; }

 protected:
  virtual bool Handle(ProcessNumber) { return false; }

 private:
  static uint32_t NextSerial();

  EventRecord fRecord;
  EventRef fEvent = nullptr;
  uint32_t fSerial = NextSerial();
  bool fHandled = false;
};

class VZvEventQueue final : public VObject {
 public:
  void Append(Counted<VZvEvent> event);  // an empty one is left out
  Counted<VZvEvent> PopHead();           // empty when the queue is
  int32_t Count() const { return static_cast<int32_t>(fEvents.size()); }

 private:
  friend class VZvEventIterator;
  std::list<Counted<VZvEvent>> fEvents;
};

// Walks the events that match a mask (see EventMaskOf), from the oldest on. It stands on the first
// one at the start. While it is used, only it takes events out of the queue.
class VZvEventIterator final {
 public:
  explicit VZvEventIterator(VZvEventQueue& queue, uint16_t mask = kEveryEvent);

  VZvEvent* Current() const;  // null at the end
  void Next();
  // Afterwards the event before it is the current one, whether it matches or not, so that Next goes
  // on behind it. There is none after the removal of the oldest.
  Counted<VZvEvent> RemoveCurrent();

 private:
  using Place = std::list<Counted<VZvEvent>>::iterator;
  void FindFrom(Place place);

  std::list<Counted<VZvEvent>>& fEvents;
  uint16_t fMask;
  Place fCurrent;               // the end: none
  bool fIsBeforeFirst = false;  // no current event, but Next begins anew
};

}  // namespace zv
