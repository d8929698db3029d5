/*
 * Reads and writes the list of user forms, and takes the stamp out of a stored form. The list is a
 * version and a count, then an id, a length and a name for each form.
 */
#include "net/protocol/user_form_records.h"

#include <bit>
#include <utility>

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr int32_t kVersion = 1;

}  // namespace

UserFormDirectory ReadUserFormDirectory(std::string_view stored) {
  // A version 1 in little-endian order reads as this number, so the reader starts again in that
  // order.
  constexpr uint32_t kVersionSwapped = 0x01000000;
  UserFormDirectory directory;
  ByteReader bytes(stored);
  const uint32_t version = bytes.U32();
  if (version >= kVersionSwapped) {
    bytes = ByteReader(stored, std::endian::little);
    bytes.Skip(sizeof version);
  } else if (version > kVersion) {
    return directory;
  }
  for (int32_t left = bytes.S32(); left > 0 && bytes.Ok(); --left) {
    UserFormEntry entry{.id = bytes.S16()};
    bytes.Skip(sizeof(int16_t));  // the length of what follows
    entry.name = bytes.PString();
    // An entry that is cut off is dropped and ends the loop; those before it stay.
    if (bytes.Ok()) directory.push_back(std::move(entry));
  }
  return directory;
}

std::string WriteUserFormDirectory(const UserFormDirectory& directory) {
  ByteWriter bytes;
  bytes.U32(kVersion);
  bytes.U32(static_cast<uint32_t>(directory.size()));
  for (const UserFormEntry& entry : directory) {
    bytes.U16(static_cast<uint16_t>(entry.id));
    // One more for the length byte: a name of 5 characters gives 6.
    bytes.U16(static_cast<uint16_t>(entry.name.View().size() + 1));
    bytes.PString(entry.name.View());
  }
  return std::string(bytes.View());
}

int32_t UserStampOf(std::string_view form) {
  ByteReader bytes(form);
  if (bytes.U32() != "FORM"_4) return 0;
  bytes.Skip(2 * sizeof(uint32_t));  // its size and type
  // The stamp is found only if this chunk comes first.
  if (bytes.U32() != "Vers"_4) return 0;
  ByteReader version = bytes.Block(bytes.U32());
  version.Skip(sizeof(int16_t));
  return version.S32();
}

}  // namespace zv
