// Lists of byte strings in one block of characters: name lists of pop-up menus, texts of trees.
// Indexes count from 0, -1 means absent.
#pragma once

#include <cstdint>
#include <string_view>

#include "toolbox/containers/owning_arrays.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VIndList : public VObject {
 public:
  virtual int32_t GetCount() const { return fOffsets.GetCount(); }
  int32_t GetTextSize() const { return fCharacters.GetCount(); }  // of all strings together

  // Good until the next change; empty when there is no such string.
  std::string_view GetText(int32_t index) const;
  void GetPString(int32_t index, PBuffer text) const;

  // At the end, or where it belongs in a sorted list. Like Append it answers the index, -1 when
  // memory is short.
  virtual int32_t Add(std::string_view text);
  int32_t Append(std::string_view text);
  bool InsertAt(std::string_view text, int32_t index);  // at most at the end
  // Without memory for the new text the string is empty.
  bool Replace(int32_t index, std::string_view text);

  virtual void Delete(int32_t index);
  void DeleteLast() { DeleteRange(fOffsets.GetCount() - 1, 1); }
  void DeleteRange(int32_t index, int32_t n);  // nothing unless all of them are there
  virtual void Clear();

  // Room for so many more strings, and for their characters together.
  void Reserve(int32_t strings, int32_t bytes, bool withSpare = false);
  // While it is locked, the list can't move in memory, and so not grow.
  void Lock();
  void Unlock();

  // In a sorted list.
  OrderedPlace FindPosition(std::string_view text) const;
  // -1, 0 or 1 as a comes before b, is equal or comes behind it.
  virtual int32_t Compare(std::string_view a, std::string_view b) const = 0;

 protected:
  explicit VIndList(ArrayOrder order) : fOrder(order) {}
  int32_t SlotCount() const { return fOffsets.GetCount(); }

 private:
  int32_t EndOf(int32_t index) const;
  void ShiftFrom(int32_t index, int32_t bytes);

  VLongArray fOffsets{10};
  VDataArray fCharacters{256};
  ArrayOrder fOrder;
};

// In the order of the user's language.
class VIndString : public VIndList {
 public:
  explicit VIndString(ArrayOrder order = kSortedArray) : VIndList(order) {}
  int32_t Compare(std::string_view a, std::string_view b) const override;
};

// Names with a number each, in the order of the names.
class VTaggedIndString : public VIndList {
 public:
  explicit VTaggedIndString(ArrayOrder order = kSortedArray) : VIndList(order) {}

  int32_t AddTagged(PView name, int32_t tag);
  // Answers the tag. 0 and the empty name when there is no such entry.
  int32_t GetTagged(int32_t index, PBuffer name) const;
  int32_t Compare(std::string_view a, std::string_view b) const override;  // of whole entries
};

// Strings keep their index when others are deleted; the next one added takes the index last freed.
// Use nothing but Add, Delete, Replace, Clear and the readers.
class VFIIndString : public VIndString {
 public:
  VFIIndString() : VIndString(kUnsortedArray) {}

  int32_t GetCount() const override { return SlotCount() - fFree.GetCount(); }
  int32_t Add(std::string_view text) override;
  void Delete(int32_t index) override;
  void Clear() override;

 private:
  VLongArray fFree;
};

}  // namespace zv
