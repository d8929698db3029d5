/*
 * Writes a form description as nested chunks of bytes. Within one group stand a head for the whole
 * form and then, for each page, its items and a closing PAGE chunk. WriteItem picks the method for
 * an item by the chunk type of its kind. Colours and pens (DRAW) and fonts (FONT) are states that
 * hold until the next such chunk, so the writer remembers the last ones and writes new ones only
 * on a change. Within a chunk the order and width of the calls on the ByteWriter are the format
 * itself, so no line there can be moved or left out alone.
 */
#include "tools/formcomp/form_writer.h"

#include <algorithm>

#include "tools/formcomp/stored_list_box.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

constexpr uint16_t kVersion = 3;
// The looks for a form that names none: the automatic one if it belongs to a database, otherwise
// the program's.
constexpr int32_t kProgramLook = 6, kAutomaticLook = -1;
constexpr uint8_t kTextType = 2, kPictureType = 3;

// What the last DRAW chunk said. WriteShape fills it by position, so the order of the members
// matters. The comparison covers them all, and a member added here counts as a change without
// further code.
struct DrawingState {
  int16_t penWidth = 1;
  int32_t colour = -1, background = -2;
  uint8_t fillPattern = 0, penPattern = 1;
  bool operator==(const DrawingState&) const = default;
};

// Alignment is kept beside the style because one FONT chunk holds both, and a change in either
// calls for a new one.
struct FontState {
  FontStyle style;
  int16_t alignment = 0;
  bool operator==(const FontState&) const = default;
};

// Layer 0, every row of a list, and what else holds for all kinds.
void PutLayerFlags(ByteWriter& out, const FormItem& item) {
  out.Zeros(2);
  out.U8(item.isHidden);
  out.U8(item.isForUsers);
}

// The place of a tip in a list. PutControlHead has by then written whether there is one.
void PutTip(ByteWriter& out, const FormItem& item) {
  out.U16(static_cast<uint16_t>(item.tipList));
  out.U16(static_cast<uint16_t>(item.tipItem));
}

// The common beginning of fields and variables; what follows differs between the two.
void PutControlHead(ByteWriter& out, const FormItem& item, bool isMultiLine) {
  PutFrame(out, item.frame);
  out.U8(item.checksSpelling);
  out.U8(isMultiLine);
  out.U16(0);
  // Either the number of the tip itself or, when there is only one in a list, a 1 that says so;
  // PutTip gives the place in that list later. Tip 12 writes 12, item 3 of a list writes 1, and no
  // tip writes 0.
  out.U16(item.tip ? static_cast<uint16_t>(item.tip) : item.tipItem != 0);
  out.U16(static_cast<uint16_t>(item.methodId));
  out.PString(item.text);
  // Keeps the length even. The text takes one byte more than its characters, for its length, so
  // four characters fill 5 bytes and need a zero, while three fill 4 and need none.
  out.Zeros(1 - item.text.size() % 2);
}

class FormWriter {
 public:
  // A look of 0 counts as not given. The result goes into the head and stands in for items without
  // a look of their own.
  explicit FormWriter(const FormDescription& form)
      : fForm(form),
        fLook(form.look           ? form.look
              : form.isOfDatabase ? kAutomaticLook
                                  : kProgramLook) {}

  std::string Write();

 private:
  template <class Put>
  void Chunk(uint32_t id, const Put& put) {
    PutChunk(fOut, id, put);
  }
  template <class Put>
  void Group(uint32_t type, const Put& put);

  void WriteHead();
  void PutFlags(ByteWriter& out) const;
  void WriteDrawing(const DrawingState& state);
  void WriteFont(const FontState& state);
  void WriteEntryRules(const ItemEntryRules& rules, bool selectsSeveral);

  void WriteItems(const std::vector<FormItem>& items);
  void WriteItem(const FormItem& item);
  void WriteShape(const FormItem& item);
  void WriteText(const FormItem& item);
  void WritePicture(const FormItem& item);
  void WriteLibraryPicture(const FormItem& item);
  void WriteGroup(const FormItem& item);
  void WriteSubform(const FormItem& item);
  void WriteField(const FormItem& item);
  void WriteVariable(const FormItem& item);
  void WriteChoices(const std::vector<std::string>& choices);

  // What several kinds share.
  void WriteFontOf(const FormItem& item);
  void WriteControlStates(const FormItem& item);
  void PutLook(ByteWriter& out, const FormItem& item) const;
  void PutPictureOptions(ByteWriter& out, const FormItem& item) const;

  const FormDescription& fForm;
  const int32_t fLook;
  ByteWriter fOut;
  // These two mirror the last DRAW and FONT chunks in fOut. Change them only through WriteDrawing
  // and WriteFont, or an item would go without a state that it needs.
  DrawingState fDrawing;
  FontState fFont;
};

// A group is a FORM chunk that starts with its type and holds further chunks. The function passed
// in gets no writer because the methods it calls append to fOut, while this chunk is still open.
template <class Put>
void FormWriter::Group(uint32_t type, const Put& put) {
  Chunk("FORM"_4, [&](ByteWriter& out) {
    out.U32(type);
    put();
  });
}

std::string FormWriter::Write() {
  Group("LAYO"_4, [this] {
    WriteHead();
    for (size_t page = 0; page < fForm.pages.size(); ++page) {
      WriteItems(fForm.pages[page]);
      // The page chunk comes behind the items and closes them off; a page without items gets one
      // too. Pages count from 0.
      Chunk("PAGE"_4, [&](ByteWriter& out) { out.U16(static_cast<uint16_t>(page)); });
    }
  });
  return std::string(fOut.View());
}

// The chunks about the whole form, which have to precede the first item.
void FormWriter::WriteHead() {
  constexpr int kLayers = 10, kNameCounters = 21;
  Chunk("Vers"_4, [this](ByteWriter& out) {
    out.U16(kVersion);
    out.U32(static_cast<uint32_t>(fForm.userStamp));
  });
  Chunk("KhPr"_4, [](ByteWriter& out) { out.Zeros(12); });  // the printer isn't known
  Chunk("Layr"_4, [](ByteWriter& out) {
    out.U16(kLayers);
    out.U8(0);
    for (int layer = 0; layer < kLayers; ++layer) out.U8(1), out.U8(1), out.PString("");
  });
  Chunk("Nam#"_4, [](ByteWriter& out) { out.Zeros(kNameCounters * sizeof(uint32_t)); });
  // Writing the default states puts the chunks in step with fDrawing and fFont. An item that uses
  // the defaults can then do without chunks of its own.
  WriteDrawing({});
  WriteFont({});
  Chunk("FLAG"_4, [this](ByteWriter& out) { PutFlags(out); });
  // Holds the number of the last page, not the count: three pages write 2. The form needs at least
  // one page.
  Chunk("PAG#"_4,
        [this](ByteWriter& out) { out.U16(static_cast<uint16_t>(fForm.pages.size() - 1)); });
}

void FormWriter::PutFlags(ByteWriter& out) const {
  const FormSize& size = fForm.size;
  out.U8(1);  // the order of entry is that of the source
  // Only the lower 32 events fit here. PutEvents gets the whole number further down, so an event
  // at bit 40 can be found only there.
  out.U32(static_cast<uint32_t>(fForm.events));
  // The minimum comes before the maximum, width before height, and the size itself last. Sizes of
  // automatic forms are negative and are written as 16 bits, so -20 becomes 65516.
  for (const int16_t value : {size.minimumWidth, size.maximumWidth, size.minimumHeight,
                              size.maximumHeight, size.width, size.height})
    out.U16(static_cast<uint16_t>(value));
  out.U8(size.isResizable ? 2 : 0);
  // These two say that width or height is fixed: because its limits are equal, or because the form
  // can't be resized at all.
  out.U8(size.minimumWidth == size.maximumWidth || !size.isResizable);
  out.U8(size.minimumHeight == size.maximumHeight || !size.isResizable);
  out.PString(size.object);
  out.PString(fForm.title);
  out.U32(static_cast<uint32_t>(fLook));
  out.U16(static_cast<uint16_t>(fForm.inheritedTable));
  out.PString(fForm.inheritedForm);
  PutEvents(out, fForm.events);
  out.U8(0);
}

// Remembers the state along with writing it, which the comparisons in WriteShape and
// WriteControlStates rely on.
void FormWriter::WriteDrawing(const DrawingState& state) {
  fDrawing = state;
  Chunk("DRAW"_4, [&](ByteWriter& out) {
    for (int pattern = 0; pattern < 2; ++pattern) out.U64(~uint64_t{0});
    // The pen has the same width across and down, so the one number is written twice.
    for (int axis = 0; axis < 2; ++axis) out.U16(static_cast<uint16_t>(state.penWidth));
    out.U32(static_cast<uint32_t>(state.colour));
    out.U32(static_cast<uint32_t>(state.background));
    out.U8(state.fillPattern);
    out.U8(state.penPattern);
    out.Zeros(2);
  });
}

void FormWriter::WriteFont(const FontState& state) {
  fFont = state;
  Chunk("FONT"_4, [&](ByteWriter& out) {
    // The values of such a list must share one type, hence int16_t{0} for the last.
    for (const int16_t value : {state.style.font, state.style.size, state.alignment,
                                state.style.face, state.style.sheet, int16_t{0}})
      out.U16(static_cast<uint16_t>(value));
  });
}

// The selection of several rows is part of this chunk although it is no rule of entry, so an item
// without rules may need it as well.
void FormWriter::WriteEntryRules(const ItemEntryRules& rules, bool selectsSeveral) {
  Chunk("SATT"_4, [&](ByteWriter& out) {
    PutEntryRules(out, rules);
    out.PString(rules.defaultValue);
    out.PString(rules.filter);
    out.U8(selectsSeveral);
    out.U8(static_cast<uint8_t>(rules.filter.size()));
  });
}

void FormWriter::WriteItems(const std::vector<FormItem>& items) {
  for (const FormItem& item : items) {
    WriteItem(item);
    // The chunk doesn't name its item and has to stand right behind it. For a group that is after
    // its members.
    if (!item.themes.empty()) Chunk("Thm#"_4, [&](ByteWriter& out) { out.Bytes(item.themes); });
  }
}

void FormWriter::WriteItem(const FormItem& item) {
  switch (item.kind->chunk) {
    case "TEXT"_4:
    case "GRPB"_4: return WriteText(item);
    case "PICT"_4: return WritePicture(item);
    case "SPIC"_4: return WriteLibraryPicture(item);
    case "GRUP"_4: return WriteGroup(item);
    case "MULT"_4: return WriteSubform(item);
    // PutListBox is a function of its own that can't call PutLook, so it gets the look of the form
    // as an argument.
    case kListBoxChunk: return PutListBox(fOut, item, static_cast<int16_t>(fLook));
    case "FILD"_4: return WriteField(item);
    case "VAR "_4: return WriteVariable(item);
    default: return WriteShape(item);
  }
}

// A shape takes colours, pen and fill from the DRAW chunk in force, so the full state is compared
// and written ahead of it. A pen width of 0 also turns the pen pattern to 0.
void FormWriter::WriteShape(const FormItem& item) {
  const DrawingState state{item.penWidth, item.colour, item.background, item.fillPattern,
                           static_cast<uint8_t>(item.penWidth > 0)};
  if (state != fDrawing) WriteDrawing(state);
  Chunk(item.kind->chunk, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.PString(item.name);
    PutLook(out, item);
    out.U8(item.resizeFlags);
    PutLayerFlags(out, item);
  });
}

// The colours stand in the chunk itself, so a text depends on the font state only and writes no
// DRAW.
void FormWriter::WriteText(const FormItem& item) {
  WriteFontOf(item);
  Chunk(item.kind->chunk, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.Zeros(8);  // no pattern behind it
    out.U8(0);
    // The length has 32 bits and the bytes follow bare, so this text may be longer than the 255
    // characters of a PString.
    out.U32(static_cast<uint32_t>(item.text.size()));
    out.Bytes(item.text);
    out.PString(item.name);
    out.U8(item.resizeFlags);
    out.U32(static_cast<uint32_t>(item.colour));
    out.U32(static_cast<uint32_t>(item.background));
    PutLook(out, item);
    PutLayerFlags(out, item);
  });
}

// The common end of both picture chunks. A change here alters the two formats at once.
void FormWriter::PutPictureOptions(ByteWriter& out, const FormItem& item) const {
  out.U8(item.isTransparent);
  out.U8(item.resizeFlags);
  out.U8(0);  // scaled to its frame
  PutLook(out, item);
  PutLayerFlags(out, item);
  out.U8(0);
}

void FormWriter::WritePicture(const FormItem& item) {
  Chunk("PICT"_4, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.U32(static_cast<uint32_t>(item.picture.size()));
    out.Bytes(item.picture);
    out.PString(item.name);
    PutPictureOptions(out, item);
  });
}

void FormWriter::WriteLibraryPicture(const FormItem& item) {
  Chunk("SPIC"_4, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.U16(static_cast<uint16_t>(item.libraryPicture));
    out.PString("");
    out.PString(item.name);
    PutPictureOptions(out, item);
  });
}

// The frame of the group comes first and its members right behind, in a group of chunks of their
// own. They go through WriteItems, so groups can be nested, and the states for drawing and font
// carry on into and out of them.
void FormWriter::WriteGroup(const FormItem& item) {
  Chunk("GRUP"_4, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.PString(item.name);
    PutLook(out, item);
    out.U8(item.resizeFlags);
    PutLayerFlags(out, item);
  });
  Group("OBJG"_4, [&] { WriteItems(item.members); });
}

void FormWriter::WriteSubform(const FormItem& item) {
  // Rows can be scrolled and reached by tab, and those that aren't for reading alone deleted and
  // entered. A double click opens one, or a new one when it is below them.
  constexpr uint8_t kForReading = 0x0E, kForEntry = 0x1F, kSeveralRows = 2;
  constexpr uint8_t kOpenForEntry = 12, kOpenNew = 14, kShow = 30;
  const bool isEnterable = item.IsEnterable();
  Chunk("MULT"_4, [&](ByteWriter& out) {
    PutFrame(out, item.frame);
    out.PString(item.name);
    PutLook(out, item);
    // Entry adds the bits 0x11 to those for reading, and the bits for printing are laid over
    // either.
    out.U8((isEnterable ? kForEntry : kForReading) | item.printing);
    out.U8(0);
    // The sign is turned round here. A subtable, which the attribute "subtable" stores as minus
    // its field number, becomes positive: -3 is written as 3, while table 5 is written as -5, that
    // is 65531.
    out.U16(static_cast<uint16_t>(-item.table));
    out.PString(item.detailForm);
    out.PString(item.listForm);
    out.U8(item.resizeFlags);
    out.Zeros(3);  // its size, layer and rows
    out.U8(isEnterable ? kOpenForEntry : kShow);
    out.U8(isEnterable ? kOpenNew : 0);
    out.U8(kSeveralRows);
    out.U8(item.isHidden);
    out.U8(item.isForUsers);
  });
}

void FormWriter::WriteFontOf(const FormItem& item) {
  const FontState state{item.font, item.alignment};
  if (state != fFont) WriteFont(state);
}

// Writes the states that fields and variables need, before their own chunk is opened. Rules come
// last, directly in front of the control.
void FormWriter::WriteControlStates(const FormItem& item) {
  // Starts from the state in force and changes the colours alone. Pen and fill left over from a
  // shape then don't cause a new chunk.
  DrawingState drawing = fDrawing;
  drawing.colour = item.colour;
  drawing.background = item.background;
  if (drawing != fDrawing) WriteDrawing(drawing);
  WriteFontOf(item);
  // Several selectable rows need the chunk too, in which case default rules fill the rest.
  if (item.rules || item.selectsSeveral)
    WriteEntryRules(item.rules.value_or(ItemEntryRules()), item.selectsSeveral);
}

void FormWriter::WriteField(const FormItem& item) {
  // Only fields with texts or pictures can be written as having several lines, and only when they
  // don't grow.
  const bool hasLines = item.valueType == kTextType || item.valueType == kPictureType;
  WriteControlStates(item);
  Chunk("FILD"_4, [&](ByteWriter& out) {
    PutControlHead(out, item, hasLines && !item.grows);
    out.U16(static_cast<uint16_t>(item.field));
    out.U16(static_cast<uint16_t>(item.table));
    out.Zeros(2);
    PutLook(out, item);
    out.PString(item.name);
    out.U32(static_cast<uint32_t>(item.events));
    out.U8(item.focus);
    out.U8(item.resizeFlags);
    out.U8(item.verticalScrollBar);
    PutTip(out, item);
    out.U8(item.isTransparent);
    out.U32(0);
    out.U8(item.horizontalScrollBar);
    out.U8(0);
    PutEvents(out, item.events);
    out.U8(0);
    out.U8(item.isHidden);
    out.U8(item.isForUsers);
    out.U8(item.autoDrag);
    out.U8(item.autoDrop);
    out.U8(0);
  });
}

void FormWriter::WriteVariable(const FormItem& item) {
  constexpr size_t kShortestNameBlock = 8;
  // The block for the name holds a length byte and the characters, and is at least 8 bytes long.
  // "Total" needs 6 and gets 8, while a name of 12 characters gets 13. The size goes into one byte
  // in front, which limits a name to 254 characters.
  const size_t nameBlock = std::max(kShortestNameBlock, item.variable.size() + 1);
  WriteControlStates(item);
  Chunk("VAR "_4, [&](ByteWriter& out) {
    PutControlHead(out, item, !item.grows);
    out.U8(static_cast<uint8_t>(nameBlock));
    out.PStringSlot(item.variable, nameBlock);
    out.U32(item.kind->displayType);
    out.U32(item.action);
    out.U8(item.isInterprocess);
    out.Zeros(5);
    out.U8(item.shortcut.character);
    out.U8(item.shortcut.keyCode);
    out.U16(item.shortcut.modifiers);
    PutLook(out, item);
    out.PString(item.name);
    out.U32(static_cast<uint32_t>(item.events));
    out.U8(item.focus);
    out.U8(item.resizeFlags);
    out.U8(item.verticalScrollBar);
    PutTip(out, item);
    out.U8(item.isTransparent);
    out.U32(0);
    out.U8(0);
    out.U8(1);  // readers take a chunk without it for an older one
    out.U8(item.horizontalScrollBar);
    out.U8(0);
    PutEvents(out, item.events);
    out.U8(0);
    out.U8(item.hasThreeStates);
    out.U8(item.isHidden);
    out.U8(item.isForUsers);
    out.U8(item.autoDrag);
    out.U8(item.autoDrop);
    out.U8(item.valueType);
    out.U8(0);
  });
  // Settings and choices use the same chunk type behind the variable, so only one can be written.
  // Settings win.
  if (!item.areaSettings.empty())
    Chunk("DfSt"_4, [&](ByteWriter& out) { out.Bytes(item.areaSettings); });
  else if (item.choices)
    WriteChoices(*item.choices);
}

// The choices are a list of strings inside the chunk: a type, the count in 16 bits and then the
// strings, whose length bytes limit each to 255 characters.
void FormWriter::WriteChoices(const std::vector<std::string>& choices) {
  Chunk("DfSt"_4, [&](ByteWriter& out) {
    out.U32("STR#"_4);
    out.U16(static_cast<uint16_t>(choices.size()));
    for (const std::string& choice : choices) out.PString(choice);
  });
}

// A look of 0 means that the item has none of its own and takes that of the form.
void FormWriter::PutLook(ByteWriter& out, const FormItem& item) const {
  out.U32(static_cast<uint32_t>(item.look ? item.look : fLook));
  out.U16(static_cast<uint16_t>(item.border));
}

}  // namespace

std::string WriteForm(const FormDescription& form) { return FormWriter(form).Write(); }

}  // namespace zv
