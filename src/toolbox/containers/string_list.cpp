/*
 * Keeps strings back to back in one array of bytes, with a second array for the offset where each
 * begins. No lengths are stored: a string ends where the next one begins, so each change of the
 * bytes must shift the offsets behind it. Sorted lists find the place of a new string by bisection
 * with Compare. Two variants build on this: one puts a tag behind each name, the other uses
 * emptied slots again.
 */
#include "toolbox/containers/string_list.h"

#include "platform/files/text_utils.h"

namespace zv {
namespace {

int32_t CompareRuns(std::string_view a, std::string_view b) {
  return CompareText(a.data(), b.data(), static_cast<int32_t>(a.size()),
                     static_cast<int32_t>(b.size()));
}

// A tagged entry: the name with its length byte, filled up to whole tags, then the tag.
using Tag = int32_t;

// The length byte ends the name, which keeps the filling and the tag out of it.
std::string_view NameOf(std::string_view entry) {
  return PView(reinterpret_cast<ConstStr255Param>(entry.data()));
}

}  // namespace

int32_t VIndList::EndOf(int32_t index) const {
  // The last string has no successor and ends with the bytes: with offsets 0 and 3 and 7 bytes,
  // string 0 ends at 3 and string 1 at 7.
  return index + 1 < SlotCount() ? fOffsets[index + 1] : fCharacters.GetCount();
}

void VIndList::ShiftFrom(int32_t index, int32_t bytes) {
  for (; index < SlotCount(); ++index) fOffsets[index] += bytes;
}

std::string_view VIndList::GetText(int32_t index) const {
  if (index < 0 || index >= SlotCount()) return {};
  return fCharacters.GetBytes(fOffsets[index], EndOf(index) - fOffsets[index]);
}

void VIndList::GetPString(int32_t index, PBuffer text) const { text.Assign(GetText(index)); }

int32_t VIndList::Add(std::string_view text) {
  if (fOrder == kUnsortedArray) return Append(text);
  const int32_t index = FindPosition(text).index;
  return InsertAt(text, index) ? index : -1;
}

int32_t VIndList::Append(std::string_view text) {
  return InsertAt(text, SlotCount()) ? SlotCount() - 1 : -1;
}

bool VIndList::InsertAt(std::string_view text, int32_t index) {
  if (index < 0 || index > SlotCount()) return false;
  const int32_t offset = index < SlotCount() ? fOffsets[index] : fCharacters.GetCount();
  if (!fOffsets.InsertAt(offset, index)) return false;
  if (!fCharacters.InsertBytes(text, offset)) {
    // Takes the new offset out again, so that both arrays still agree.
    fOffsets.DeleteAt(index);
    return false;
  }
  // The new string keeps its offset, only those behind it move: "ab" put at index 1 of offsets 0,
  // 3 gives 0, 3, 3 and then 0, 3, 5.
  ShiftFrom(index + 1, static_cast<int32_t>(text.size()));
  return true;
}

bool VIndList::Replace(int32_t index, std::string_view text) {
  if (index < 0 || index >= SlotCount()) return false;
  const std::string copy(text);  // it may be the old one
  const int32_t offset = fOffsets[index], before = EndOf(index) - offset;
  fCharacters.DeleteBytes(offset, before);
  const bool replaced = fCharacters.InsertBytes(copy, offset);
  // The difference in length: 5 bytes in place of 3 shift by 2. If the insertion failed, the shift
  // is -3, and the string stays in the list, but empty.
  ShiftFrom(index + 1, (replaced ? static_cast<int32_t>(copy.size()) : 0) - before);
  return replaced;
}

void VIndList::Delete(int32_t index) { DeleteRange(index, 1); }

void VIndList::DeleteRange(int32_t index, int32_t n) {
  if (index < 0 || n <= 0 || int64_t{index} + n > SlotCount()) return;
  // Measured while the offsets are still there. Of offsets 0, 3, 5, deleting index 1 takes 5 - 3 =
  // 2 bytes; 0, 5 remain, and the shift from index 1 makes them 0, 3.
  const int32_t offset = fOffsets[index], bytes = EndOf(index + n - 1) - offset;
  fCharacters.DeleteBytes(offset, bytes);
  fOffsets.DeleteRange(index, n);
  ShiftFrom(index, -bytes);
}

void VIndList::Clear() {
  fOffsets.Clear();
  fCharacters.Clear();
}

void VIndList::Reserve(int32_t strings, int32_t bytes, bool withSpare) {
  fOffsets.Reserve(strings, withSpare);
  fCharacters.Reserve(bytes, withSpare);
}

void VIndList::Lock() {
  fOffsets.Lock();
  fCharacters.Lock();
}

void VIndList::Unlock() {
  fOffsets.Unlock();
  fCharacters.Unlock();
}

OrderedPlace VIndList::FindPosition(std::string_view text) const {
  return Bisect(SlotCount(), [&](int32_t i) { return Compare(GetText(i), text); });
}

int32_t VIndString::Compare(std::string_view a, std::string_view b) const {
  return CompareRuns(a, b);
}

int32_t VTaggedIndString::AddTagged(PView name, int32_t tag) {
  const PStr<255> stored(name);
  std::string entry(reinterpret_cast<const char*>(stored.bytes), stored.Length() + 1);
  // A name of 4 characters takes 5 bytes with its length, is filled up to 8, and makes an entry of
  // 12 with its tag.
  entry.resize((entry.size() + sizeof(Tag) - 1) / sizeof(Tag) * sizeof(Tag));
  entry.append(reinterpret_cast<const char*>(&tag), sizeof tag);
  return Add(entry);
}

int32_t VTaggedIndString::GetTagged(int32_t index, PBuffer name) const {
  const std::string_view entry = GetText(index);
  Tag tag = 0;
  name.Assign(entry.empty() ? PView() : PView(NameOf(entry)));
  // The tag is always the last 4 bytes, however long the name is. Without an entry the name is
  // empty and the tag 0.
  if (!entry.empty()) std::memcpy(&tag, entry.data() + entry.size() - sizeof tag, sizeof tag);
  return tag;
}

int32_t VTaggedIndString::Compare(std::string_view a, std::string_view b) const {
  // Tags don't count, so entries with the same name are equal whatever their tags.
  return CompareRuns(NameOf(a), NameOf(b));
}

int32_t VFIIndString::Add(std::string_view text) {
  if (fFree.IsEmpty()) return Append(text);
  // The slot freed last is used first. It leaves the free list only once the text is in, so a
  // failure keeps it free.
  const int32_t index = fFree[fFree.GetCount() - 1];
  if (!Replace(index, text)) return -1;
  fFree.DeleteLast();
  return index;
}

void VFIIndString::Delete(int32_t index) {
  // A slot that is free already is refused, or it would be handed out twice.
  if (index < 0 || index >= SlotCount() || fFree.Find(index) >= 0) return;
  // Emptied rather than removed, so that the other strings keep their indexes.
  Replace(index, {});
  fFree.Append(index);
}

void VFIIndString::Clear() {
  VIndString::Clear();
  // Otherwise Add would try to fill slots that are gone, and answer -1.
  fFree.Clear();
}

}  // namespace zv
