// Tables of the structure in which each entry begins with a name: help tips, formats, text styles,
// choice lists, pictures. Designers change one entry at a time; what others have changed beside it
// stays.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "design/common/design_change.h"
#include "net/protocol/resource_types.h"
#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct NamedTable {
  ResType type;
  int16_t id;
  TableShape shape;         // the first word of a head counts the entries
  int16_t idPlace;          // of the entry's number; 0: its name alone tells it from others
  int16_t stampPlace = 0;   // of a longint that grows with each change; 0: none
  int16_t lastIdPlace = 0;  // of the highest number that an entry has had; 0: it isn't kept
  std::string (*makeFirst)() = nullptr;  // what a database has until something is stored
};
std::string MakeFirstStyles();
constexpr NamedTable kTipTable{kTipsType, 0, {0, 18, 16}, 16};
constexpr NamedTable kFormatTable{kFormatsType, 0, {2, 114, 32}, 0};
constexpr NamedTable kStyleTable{kStylesType, 128, {4, 376, 32}, 32, 0, 2, MakeFirstStyles};
constexpr NamedTable kChoiceListTable{kChoiceListsType, 0, {6, 34, 32}, 32, 2};
constexpr NamedTable kPictureTable{kPicturesType, 128, {2, 34, 32}, 32};

struct NamedEntry {
  int16_t id = 0;
  PStr<80> name;
  std::string bytes;  // all of it
};
// As far as the table is sound.
std::vector<NamedEntry> ReadNamedEntries(const NamedTable& table, std::string_view bytes);
std::vector<NamedEntry> ListNamedEntries(const NamedTable& table);

// How an entry is stored; the rest of it is zeros.
std::string NewNamedEntry(const NamedTable& table, PView name, int16_t id = 0);
void SetNameOfEntry(const NamedTable& table, std::string& entry, PView name);

// Steps of a change: 0 or an error. kErrExists: another entry has the name already.
[[nodiscard]] OSErr AddNamedEntry(DesignChange& change, const NamedTable& table,
                                  std::string_view entry);
// The same under a number that none has had, or else one that is free.
[[nodiscard]] OSErr AddNumberedEntry(DesignChange& change, const NamedTable& table,
                                     std::string entry, int16_t& id);
// kPseudoResNotFound: it is gone.
[[nodiscard]] OSErr ChangeNamedEntry(DesignChange& change, const NamedTable& table,
                                     const NamedEntry& entry,
                                     const std::function<void(std::string& bytes)>& set);
[[nodiscard]] OSErr RemoveNamedEntry(DesignChange& change, const NamedTable& table,
                                     const NamedEntry& entry);

}  // namespace zv
