#pragma once

// Choice lists, pictures, text styles and help tips, which forms know by numbers. What has come
// from the text of the database keeps its number there, and so does what was made in the program.

#include <cstdint>
#include <map>
#include <string>

#include "server/named_lists.h"

namespace zv::server {

class DatabaseResources;
class Store;
struct DatabaseText;

struct NumberedKind {
  std::string name;
  NamedList list;
};
inline const NumberedKind kStyleKind = {"text style", kStyleList},
                          kTipKind = {"help tip", kTipList};
inline const NumberedKind kNumberedKinds[] = {
    {"picture", kPictureList}, {"choice list", kChoiceLists}, kStyleKind, kTipKind};

// For the next time. `choices`: numbers of choice lists that are others in the database than in the
// text.
void NoteNumbersOfText(Store& store, DatabaseResources& wanted,
                       const std::map<int16_t, int16_t>& choices = {});

// Whether the text had such a thing, with this name and number, when it was taken last.
bool WasInText(Store& store, const NumberedKind& kind, const NamedEntry& entry);
// What a choice list of the text has in the database, whatever its name is by now. 0: it is new.
int16_t NumberOfChoices(Store& store, const std::string& nameInText);

// Text styles and help tips have the numbers of the database then. These stay with the names,
// wherever the text has them by now, and also when designers have given them others.
void UseKnownNumbers(Store& store, DatabaseText& text);

}  // namespace zv::server
