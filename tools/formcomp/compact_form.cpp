#include "tools/formcomp/compact_form.h"

#include <cstdlib>
#include <map>
#include <set>
#include <stdexcept>

#include "data/assets/default_events.h"
#include "toolbox/screen/colours.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

constexpr char kCompactVersion = 13;
constexpr int kMaxNesting = 63;

enum ElementKind : uint8_t {
  kField = 1,
  kRectangle = 2,
  kRoundRectangle = 3,
  kOval = 4,
  kText = 5,
  kLine = 6,
  kVariable = 9,
  kPicture = 10,
  kSubform = 11,
  kGroup = 18,
  kMatrix = 19,
  kBox = 20,
};

// Any other kind ends a list.
bool IsElement(uint8_t kind) {
  return (kind >= kField && kind <= kLine) || (kind >= kVariable && kind <= kSubform) ||
         (kind >= kGroup && kind <= kBox);
}

class CompactReader {
 public:
  explicit CompactReader(std::string_view data) : fBytes(data) {}
  FormDescription Read();

 private:
  std::vector<FormItem> ReadList(int nesting);
  void ReadElement(uint8_t kind, FormItem& item, int nesting);
  void ReadShape(const char* word, FormItem& item);
  void ReadText(const char* word, FormItem& item);
  void ReadSubform(FormItem& item);
  void ReadField(FormItem& item);
  void ReadVariable(FormItem& item);
  void ReadColours(FormItem& item);
  void ReadControlEnd(FormItem& item);
  std::string TakePadded(size_t length);
  std::string TakePaddedString();
  std::string FreeName(const FormItem& item);

  ByteReader fBytes;
  std::set<std::string> fNames;
};

FormDescription CompactReader::Read() {
  FormDescription form;
  fBytes.Skip(2);
  for (int pages = fBytes.S16(); pages > 0 && fBytes.Ok(); --pages)
    form.pages.push_back(ReadList(0));
  if (!fBytes.Ok() || form.pages.size() < 2) throw std::runtime_error("the form is damaged");
  return form;
}

std::vector<FormItem> CompactReader::ReadList(int nesting) {
  if (nesting > kMaxNesting) throw std::runtime_error("the form is damaged");
  std::vector<FormItem> items;
  for (;;) {
    const auto kind = static_cast<uint8_t>(fBytes.U16() >> 8);
    if (!fBytes.Ok() || !IsElement(kind)) return items;
    FormItem& item = items.emplace_back();
    item.frame = TakeFrame(fBytes);
    ReadElement(kind, item, nesting);
    if (!item.kind) throw std::runtime_error("the form has an object that no source can describe");
    item.name = FreeName(item);
  }
}

void CompactReader::ReadElement(uint8_t kind, FormItem& item, int nesting) {
  switch (kind) {
    case kField: return ReadField(item);
    case kRectangle: return ReadShape("rect", item);
    case kOval: return ReadShape("oval", item);
    case kRoundRectangle: return ReadShape("rrect", item);
    case kLine: return ReadShape("line", item);
    case kText: return ReadText("text", item);
    case kBox: return ReadText("box", item);
    case kVariable: return ReadVariable(item);
    case kSubform: return ReadSubform(item);
    case kPicture:
      item.kind = FindItemKind("picture");
      item.picture = TakePadded(fBytes.U32());
      return;
    case kGroup:
      item.kind = FindItemKind("group");
      item.members = ReadList(nesting + 1);
      return;
  }
}

void CompactReader::ReadShape(const char* word, FormItem& item) {
  constexpr uint32_t kWithoutPen = 0x01020304;
  item.kind = FindItemKind(word);
  ItemFrame& frame = item.frame;  // whose corners may be any two
  frame = {std::min(frame.left, frame.Right()), std::min(frame.top, frame.Bottom()),
           std::abs(frame.width), std::abs(frame.height)};
  item.penWidth = fBytes.S16();
  fBytes.Skip(2);
  item.fillPattern = fBytes.U8() != 0;
  fBytes.Skip(9);
  if (fBytes.U32() == kWithoutPen) item.penWidth = 0;
  fBytes.Skip(4);
  ReadColours(item);
}

void CompactReader::ReadText(const char* word, FormItem& item) {
  item.kind = FindItemKind(word);
  fBytes.Skip(8);
  item.font.face = static_cast<int16_t>(fBytes.U16() >> 8);
  item.font.font = fBytes.S16();
  item.font.size = fBytes.S16();
  item.alignment = fBytes.S16();
  ReadColours(item);
  item.text = TakePadded(fBytes.U16());
}

void CompactReader::ReadSubform(FormItem& item) {
  constexpr size_t kNameBytes = 16;
  item.kind = FindItemKind("subform");
  fBytes.Skip(4);
  item.table = static_cast<int16_t>(std::abs(fBytes.S16()));
  item.listForm = fBytes.Block(kNameBytes).PString();
  item.detailForm = fBytes.Block(kNameBytes).PString();
  fBytes.Skip(2);
}

void CompactReader::ReadField(FormItem& item) {
  item.kind = FindItemKind("field");
  item.font.face = static_cast<int16_t>(fBytes.U16() >> 8);
  item.font.font = fBytes.S16();
  item.font.size = fBytes.S16();
  item.field = fBytes.S16();
  fBytes.Skip(1);
  item.table = fBytes.U8();
  item.events = GetDefaultObjectOptionBits(fBytes.U8() != 0);
  item.alignment = fBytes.U8();
  fBytes.Skip(2);
  ReadColours(item);
  item.methodId = fBytes.S16();
  ReadControlEnd(item);
}

void CompactReader::ReadVariable(FormItem& item) {
  constexpr size_t kNameBytes = 12;
  constexpr uint8_t kFormerEntry = 15;
  item.variable = fBytes.Block(kNameBytes).PString();
  item.font.font = fBytes.S16();
  item.font.face = static_cast<int16_t>(fBytes.U16() >> 8);
  const int16_t size = fBytes.S16();
  item.isInterprocess = size < 0;
  item.font.size = static_cast<int16_t>(std::abs(size));
  fBytes.Skip(1);
  item.alignment = fBytes.U8();
  ReadColours(item);
  const uint8_t type = fBytes.U8();
  item.kind = FindItemKind("VAR "_4, type == kFormerEntry ? uint8_t{0} : type);
  item.action = fBytes.U8();
  item.methodId = fBytes.S16();
  item.grows = fBytes.U8() == 0;
  item.events = GetDefaultObjectOptionBits(fBytes.U8() == 0);
  item.shortcut = {.character = fBytes.U8(), .keyCode = fBytes.U8(), .modifiers = fBytes.U16()};
  if (item.kind) item.valueType = item.kind->valueType;
  ReadControlEnd(item);
}

void CompactReader::ReadColours(FormItem& item) {
  const int16_t foreground = fBytes.S16();
  const ColourPair colours = GetColorByIndex(foreground, fBytes.S16());
  item.colour = colours.foreground;
  item.background = colours.background;
}

// Format, tip and rules of entry.
void CompactReader::ReadControlEnd(FormItem& item) {
  constexpr int16_t kTipFollows = -2;
  constexpr size_t kDefaultBytes = 32;
  if (item.kind) item.focus = item.kind->focus;
  item.text = TakePaddedString();
  int16_t hasRules = fBytes.S16();
  if (hasRules == kTipFollows) {
    fBytes.Skip(2);
    hasRules = fBytes.S16();
  }
  if (!hasRules) return;
  item.rules = TakeEntryRules(fBytes);
  item.rules->defaultValue = fBytes.Block(kDefaultBytes).PString();
  item.rules->filter = TakePaddedString();
}

std::string CompactReader::TakePadded(size_t length) {
  const std::string bytes(fBytes.Bytes(length));
  fBytes.Skip(length % 2);
  return bytes;
}

std::string CompactReader::TakePaddedString() {
  const std::string text(fBytes.PString());
  fBytes.Skip(1 - text.size() % 2);
  return text;
}

std::string CompactReader::FreeName(const FormItem& item) {
  if (!item.variable.empty() && fNames.insert(item.variable).second) return item.variable;
  const std::string stem(item.kind->unnamed.empty() ? item.kind->word : item.kind->unnamed);
  for (int number = 1;; ++number) {
    if (const auto [name, isNew] = fNames.insert(stem + std::to_string(number)); isNew)
      return *name;
  }
}

class CompactWriter {
 public:
  std::string Write(const FormDescription& form);

 private:
  void WriteList(const std::vector<FormItem>& items);
  void WriteBody(uint8_t kind, const FormItem& item);
  void WriteShape(const FormItem& item);
  void WriteText(const FormItem& item);
  void WriteSubform(const FormItem& item);
  void WriteField(const FormItem& item);
  void WriteVariable(const FormItem& item);
  void WriteControlEnd(const FormItem& item);
  void PutColours(const FormItem& item);
  void PutPadded(std::string_view text);
  void PutPaddedString(std::string_view text);
  void PutNumbers(std::initializer_list<int> numbers) {
    for (const int number : numbers) fOut.U16(static_cast<uint16_t>(number));
  }

  ByteWriter fOut;
};

std::string CompactWriter::Write(const FormDescription& form) {
  PutNumbers({kCompactVersion << 8, static_cast<int>(form.pages.size()) - 1});
  for (size_t page = 1; page < form.pages.size(); ++page) WriteList(form.pages[page]);
  return std::string(fOut.View());
}

void CompactWriter::WriteList(const std::vector<FormItem>& items) {
  static const std::map<uint32_t, uint8_t> kKinds = {
      {"FILD"_4, kField},   {"TEXT"_4, kText},    {"GRPB"_4, kBox},  {"VAR "_4, kVariable},
      {"PICT"_4, kPicture}, {"MULT"_4, kSubform}, {"GRUP"_4, kGroup}};
  static const std::map<std::string_view, uint8_t> kShapes = {
      {"rect", kRectangle}, {"rrect", kRoundRectangle}, {"oval", kOval}, {"line", kLine}};
  for (const FormItem& item : items) {
    const auto kind = kKinds.find(item.kind->chunk);
    const auto shape = kShapes.find(item.kind->word);
    if (kind == kKinds.end() && shape == kShapes.end())
      throw SourceError(item.place, "compact forms have no such objects");
    const uint8_t code = kind == kKinds.end() ? shape->second : kind->second;
    fOut.U16(static_cast<uint16_t>(code << 8));
    PutFrame(fOut, item.frame);
    WriteBody(code, item);
  }
  fOut.U16(0);
}

void CompactWriter::WriteBody(uint8_t kind, const FormItem& item) {
  switch (kind) {
    case kField: return WriteField(item);
    case kText:
    case kBox: return WriteText(item);
    case kVariable: return WriteVariable(item);
    case kSubform: return WriteSubform(item);
    case kPicture:
      fOut.U32(static_cast<uint32_t>(item.picture.size()));
      return PutPadded(item.picture);
    case kGroup: return WriteList(item.members);
    default: return WriteShape(item);
  }
}

void CompactWriter::WriteShape(const FormItem& item) {
  constexpr uint32_t kWithoutPen = 0x01020304, kSolid = 0xFFFFFFFF;
  PutNumbers({item.penWidth, item.penWidth, (item.fillPattern != 0) << 8});
  for (const uint32_t rows : {kSolid, kSolid, item.penWidth ? kSolid : kWithoutPen, kSolid})
    fOut.U32(rows);
  PutColours(item);
}

void CompactWriter::WriteText(const FormItem& item) {
  fOut.U64(~uint64_t{0});  // the colour of the look behind it
  PutNumbers({item.font.face << 8, item.font.font, item.font.size, item.alignment});
  PutColours(item);
  PutNumbers({static_cast<int>(item.text.size())});
  PutPadded(item.text);
}

void CompactWriter::WriteSubform(const FormItem& item) {
  constexpr size_t kNameBytes = 16;
  constexpr uint32_t kOptions = 0x5F000000;
  fOut.U32(kOptions);
  PutNumbers({-item.table});
  fOut.PStringSlot(item.listForm, kNameBytes);
  fOut.PStringSlot(item.detailForm, kNameBytes);
  PutNumbers({0});
}

void CompactWriter::WriteField(const FormItem& item) {
  PutNumbers({item.font.face << 8, item.font.font, item.font.size, item.field, item.table});
  PutNumbers({item.alignment, !item.grows << 8});
  PutColours(item);
  PutNumbers({item.methodId});
  WriteControlEnd(item);
}

void CompactWriter::WriteVariable(const FormItem& item) {
  constexpr size_t kNameBytes = 12;
  fOut.PStringSlot(item.variable, kNameBytes);
  const int size = item.isInterprocess ? -item.font.size : item.font.size;
  PutNumbers({item.font.font, item.font.face << 8, size, item.alignment});
  PutColours(item);
  PutNumbers({item.kind->displayType << 8 | item.action, item.methodId, !item.grows << 8 | 1,
              item.shortcut.character << 8 | item.shortcut.keyCode, item.shortcut.modifiers});
  WriteControlEnd(item);
}

void CompactWriter::WriteControlEnd(const FormItem& item) {
  constexpr size_t kDefaultBytes = 32;
  PutPaddedString(item.text);
  PutNumbers({item.rules.has_value()});
  if (!item.rules) return;
  PutEntryRules(fOut, *item.rules);
  fOut.PStringSlot(item.rules->defaultValue, kDefaultBytes);
  PutPaddedString(item.rules->filter);
}

void CompactWriter::PutColours(const FormItem& item) {
  constexpr int kLookForeground = 1000, kLookBackground = 1001, kColours = 8;
  int foreground = item.colour < 0 ? kLookForeground : 0;
  while (foreground < kColours && GetColorByIndex(foreground, 0).foreground != item.colour)
    ++foreground;
  if (foreground == kColours || item.background >= 0)
    throw SourceError(item.place, "compact forms have no such colour");
  PutNumbers({foreground, kLookBackground});
}

void CompactWriter::PutPadded(std::string_view text) {
  fOut.Bytes(text);
  fOut.Zeros(text.size() % 2);
}

void CompactWriter::PutPaddedString(std::string_view text) {
  fOut.PString(text);
  fOut.Zeros(1 - text.size() % 2);
}

}  // namespace

bool IsCompactForm(std::string_view data) { return data.starts_with(kCompactVersion); }

FormDescription ReadCompactForm(std::string_view data) { return CompactReader(data).Read(); }

std::string WriteCompactForm(const FormDescription& form) { return CompactWriter().Write(form); }

}  // namespace zv
