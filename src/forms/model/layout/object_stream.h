// Form objects as they are stored: one chunk for each, with a layout for every kind. What many
// objects share stands before them in chunks of its own and holds until the next one of these.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "forms/model/records/form_record.h"
#include "platform/base/bytes.h"

namespace zv {

class LayoutObject;

struct StoredDrawing {
  Pattern fillPattern{}, penPattern{};
  int16_t penWidth = 0, penHeight = 0;
  int32_t foreColour = 0, backColour = 0;
  uint8_t fillPatternIndex = 0, penPatternIndex = 0;  // 0: not filled, no frame
  bool isHairline = false;
};

struct StoredFont {
  int16_t font = 0, fontSize = 0, alignment = 0, face = 0;
  int16_t styleSheet = -1;  // -1: none
  int16_t styleLineHeight = 0;
};

struct ObjectStreamReadState {
  int16_t version = 0;
  StoredDrawing drawing;
  StoredFont font;
  std::optional<DisplayAttributes> entry;  // of the next field or variable
  // One of the program's own, which has help tips in string lists and the interface's look.
  bool isProgramForm = false;
  bool isSwapped = false;  // stored in the other byte order
};

// Each gets the data of its chunk.
void ReadDrawState(ByteReader& chunk, ObjectStreamReadState& state);
void ReadFontState(ByteReader& chunk, ObjectStreamReadState& state);
void ReadEntryAttributes(ByteReader& chunk, ObjectStreamReadState& state);
std::vector<PStr<255>> ReadStringList(ByteReader& chunk);

// All but the two texts, which follow.
DisplayAttributes ReadEntryRules(ByteReader& bytes, bool isSwapped);
// Empty where it would be taken for a number or an address.
PStr<31> SafeVariableName(PView name);

// A blank object for the chunk of a kind; null: the chunk holds no object.
std::unique_ptr<LayoutObject> NewObjectForChunk(int32_t chunkId);
// Rooms enter the kinds that they add.
using LayoutObjectMaker = std::unique_ptr<LayoutObject> (*)();
void RegisterObjectChunk(int32_t chunkId, LayoutObjectMaker make);

}  // namespace zv
