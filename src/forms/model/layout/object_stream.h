// Form objects as they are stored: one chunk for each, with a layout for every kind. What many
// objects share stands before them in chunks of its own and holds until the next one of these.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "forms/model/layout/chunk_fields.h"
#include "forms/model/records/form_record.h"
#include "iff/iff_chunks.h"

namespace zv {

class LayoutObject;

constexpr int32_t kFieldNameChunk = "FNam"_4;  // of copied objects; others skip it

constexpr Pattern kSolidPattern{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

// Both begin with what all forms begin with.
struct StoredDrawing {
  Pattern fillPattern = kSolidPattern, penPattern = kSolidPattern;
  int16_t penWidth = 1, penHeight = 1;  // below 0: one of the 3D frames
  int32_t foreColour = kLookForeColour, backColour = kLookBackColour;
  uint8_t fillPatternIndex = 0, penPatternIndex = 1;  // 0: not filled, no frame
  bool isHairline = false;                            // on paper the thinnest line

  bool operator==(const StoredDrawing&) const = default;
};

struct StoredFont {
  int16_t font = 0, fontSize = 13, alignment = 0, face = 0;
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

// Writes objects into a group. The first failure stays, and nothing is written after it.
class ObjectStreamWriter {
 public:
  // What objects bring along when they leave their form, in chunks of their own: the code of
  // its methods by their ids, and the names of a field, since another database has other numbers.
  struct Luggage {
    std::function<std::string(int16_t id)> methods;
    std::function<std::string(const LayoutObject& object)> fields;
  };
  explicit ObjectStreamWriter(IFFContext& group, Luggage luggage = {});

  // In front of the first object.
  void WriteFirstStates();
  // With all that belongs to it.
  void Write(const LayoutObject& object);
  int32_t Status() const { return fStatus; }  // an IFFStatus

  // --- For the form and its objects ---

  // `put` gets a FieldSink.
  template <class Put>
  void Chunk(int32_t id, const Put& put) {
    ByteWriter data;
    FieldSink fields(data);
    put(fields);
    WriteChunk(id, data.View());
  }
  void WriteChunk(int32_t id, std::string_view data);
  void WriteMembers(const std::vector<std::shared_ptr<const LayoutObject>>& members);

  // State chunks, where something differs from the last ones.
  void UseDrawing(const StoredDrawing& drawing);
  void UseFont(const StoredFont& font);
  const StoredDrawing& Drawing() const { return fDrawing; }
  void WriteEntryAttributes(const DisplayAttributes& entry);

 private:
  void WriteDrawing();
  void WriteFont();

  IFFContext* fGroup;
  const Luggage fLuggage;
  StoredDrawing fDrawing;
  StoredFont fFont;
  int32_t fStatus = 0;
};

// A blank object for the chunk of a kind; null: the chunk holds no object.
std::unique_ptr<LayoutObject> NewObjectForChunk(int32_t chunkId);
// Rooms enter the kinds that they add.
using LayoutObjectMaker = std::unique_ptr<LayoutObject> (*)();
void RegisterObjectChunk(int32_t chunkId, LayoutObjectMaker make);

}  // namespace zv
