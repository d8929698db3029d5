// Strings of the platform, of resources and in handles.

#include <algorithm>
#include <array>
#include <cstring>

#include "toolbox/core/memory.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/string.h"

namespace zv {

void VString::FromCFString(const CFString* text) {
  const CFOwned<CFString> composed = CFStringCreateMutableCopy(text);
  // Composes first, so a letter and its accent become one character: "e" with U+0301, length 2,
  // turns into U+00E9, length 1. The length is therefore read afterwards.
  CFStringNormalize(composed.get(), kCFStringNormalizationFormC);
  const int32_t length = CFStringGetLength(composed.get());
  // The platform may have no 16-bit buffer to lend and gives null then; the characters are copied
  // instead.
  if (const UniChar* characters = CFStringGetCharactersPtr(composed.get())) {
    return SetUniChars({characters, static_cast<size_t>(length)});
  }
  std::u16string characters(length, 0);
  CFStringGetCharacters(composed.get(), {0, length}, characters.data());
  SetUniChars(characters);
}

CFOwned<CFString> VString::CreateCFString() const {
  const UniView view(*this);
  const std::u16string_view text = view;
  return CFStringCreateWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}

CFOwned<CFString> VString::CreateMutableCFString() const {
  return CFStringCreateMutableCopy(CreateCFString().get());
}

void VString::FromResource(ResourceSource& file, int16_t listId, int16_t item,
                           const VString* listName) {
  Clear();
  if (listName) listId = file.GetIDByName("STR#"_4, *listName);
  // After a search by name -1 means "not found", and the string stays empty because of Clear
  // above. An id passed in as -1 without a name still goes through.
  if (listName && listId == -1) return;
  file.GetString(*this, listId, item);
}

void VString::FromResourceText(ResourceSource& file, int16_t id, const VString* name) {
  Clear();
  if (name) id = file.GetIDByName("TEXT"_4, *name);
  if (name && id == -1) return;
  const Handle text = file.GetResource("TEXT"_4, id);
  if (text) SetChars({*text, static_cast<size_t>(GetHandleSize(text))}, kMacCharSet);
}

bool VString::ToHandle(Handle handle, CharSet charSet, bool terminate) const {
  if (charSet == kOwnCharSet) charSet = GetCharSet();
  const auto put = [=](const void* text, size_t bytes, size_t zeros) {
    if (!terminate) zeros = 0;
    // Resizing can move the block, so *handle is read after it. Zeros are counted in bytes: "AB"
    // in UTF-16 with a terminator takes 4 + 2 = 6 bytes, in a one-byte set 2 + 1 = 3.
    if (!gMemoryMgr.SetHandleSize(handle, static_cast<Size>(bytes + zeros))) return false;
    if (bytes > 0) std::memcpy(*handle, text, bytes);
    std::fill_n(*handle + bytes, zeros, 0);
    return true;
  };
  if (charSet == kUniCharSet) {
    // The view has to outlive `text`, which may point to a copy it holds.
    const UniView view(*this);
    const std::u16string_view text = view;
    return put(text.data(), text.size() * sizeof(UniChar), sizeof(UniChar));
  }
  const ByteView view(*this, charSet);
  const std::string_view text = view;
  return put(text.data(), text.size(), 1);
}

OwnedHandle VString::ToNewHandle(CharSet charSet, bool terminate) const {
  OwnedHandle handle = gMemoryMgr.NewEmptyHandle();
  if (handle) ToHandle(handle.get(), charSet, terminate);
  return handle;
}

}  // namespace zv
