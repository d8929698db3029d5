// Hears what the user enters, so that it can be taken back. Hosts of objects may be one
// (entry_host.h).
#pragma once

#include <cstdint>

namespace zv {

class VFormObject;
class VFormObject_TextEntry;
struct EnteredValue;
struct RecordBuffer;

class EntryObserver {
 public:
  virtual void FieldWillChange(RecordBuffer& buffer, int16_t field) = 0;
  // He leaves the object with another value than he found there.
  virtual void HasEntered(VFormObject_TextEntry& object, EnteredValue&& before) = 0;

  virtual void WillBePressed(VFormObject& object) = 0;  // or gets a key

 protected:
  ~EntryObserver() = default;
};

}  // namespace zv
