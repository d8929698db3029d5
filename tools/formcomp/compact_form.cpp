#include "tools/formcomp/compact_form.h"

#include <cstdlib>
#include <map>
#include <set>
#include <stdexcept>

#include "data/assets/compact_element.h"
#include "toolbox/screen/colours.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

constexpr int kMaxNesting = 63;

class CompactReader {
 public:
  explicit CompactReader(std::string_view data) : fBytes(data) {}
  FormDescription Read();

 private:
  std::vector<FormItem> ReadList(int nesting);
  std::string FreeName(const FormItem& item);

  ByteReader fBytes;
  std::set<std::string> fNames;
};

ItemFrame FrameOf(const Rect& bounds) {
  return {bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top};
}

void TakeColours(const CompactElement& element, FormItem& item) {
  item.colour = element.foreColour;
  item.background = element.backColour;
}

void TakeShape(const CompactElement& element, const char* word, FormItem& item) {
  item.kind = FindItemKind(word);
  TakeColours(element, item);
  const ItemFrame frame = item.frame;  // whose corners may be any two
  item.frame = {std::min(frame.left, frame.Right()), std::min(frame.top, frame.Bottom()),
                std::abs(frame.width), std::abs(frame.height)};
  item.penWidth = element.hasFrame ? element.penWidth : int16_t{0};
  item.fillPattern = element.isFilled;
}

void TakeText(const CompactElement& element, const ItemKind* kind, FormItem& item) {
  item.kind = kind;
  TakeColours(element, item);
  item.font = {element.font, element.size, element.face};
  item.alignment = element.justification;
  item.text = element.text;
}

void TakeControl(const CompactElement& element, const ItemKind* kind, FormItem& item) {
  TakeText(element, kind, item);
  if (kind) item.focus = kind->focus;
  item.methodId = element.method;
  item.events = element.events;
  if (!element.entryRules) return;
  ByteReader rules(*element.entryRules);
  item.rules = TakeEntryRules(rules);
  item.rules->defaultValue = element.defaultValue;
  item.rules->filter = element.filter;
}

void TakeVariable(const CompactElement& element, FormItem& item) {
  constexpr uint8_t kFormerEntry = 15;
  const uint8_t type = element.displayType;
  TakeControl(element, FindItemKind("VAR "_4, type == kFormerEntry ? uint8_t{0} : type), item);
  if (item.kind) item.valueType = item.kind->valueType;
  item.variable = element.variable;
  item.isInterprocess = element.isInterprocess;
  item.action = element.standardAction;
  item.grows = !element.isMultiLine;
  item.shortcut = {element.character, element.keyCode, element.modifiers};
}

FormItem ItemOf(const CompactElement& element) {
  FormItem item;
  item.frame = FrameOf(element.bounds);
  switch (element.kind) {
    case kFieldObject:
      TakeControl(element, FindItemKind("field"), item);
      item.table = element.table;
      item.field = element.field;
      break;
    case kRectangleObject: TakeShape(element, "rect", item); break;
    case kOvalObject: TakeShape(element, "oval", item); break;
    case kRoundRectObject: TakeShape(element, "rrect", item); break;
    case kLineObject: TakeShape(element, "line", item); break;
    case kTextObject: TakeText(element, FindItemKind("text"), item); break;
    case kGroupBoxObject: TakeText(element, FindItemKind("box"), item); break;
    case kActiveObject: TakeVariable(element, item); break;
    case kPictureObject:
      item.kind = FindItemKind("picture");
      item.picture = element.text;
      break;
    case kSubformObject:
      item.kind = FindItemKind("subform");
      item.table = static_cast<int16_t>(std::abs(element.source));
      item.listForm = element.listForm;
      item.detailForm = element.detailForm;
      break;
    case kGroupObject: item.kind = FindItemKind("group"); break;
    case kMatrixObject: item.kind = FindItemKind("GRID"_4, 0); break;
  }
  if (!item.kind) throw std::runtime_error("the form has an object that no source can describe");
  return item;
}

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
  CompactElement element;
  while (ReadCompactElement(fBytes, element)) {
    FormItem& item = items.emplace_back(ItemOf(element));
    if (element.kind == kGroupObject) item.members = ReadList(nesting + 1);
    item.name = FreeName(item);
  }
  return items;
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
  PutNumbers({kCompactFormVersion << 8, static_cast<int>(form.pages.size()) - 1});
  for (size_t page = 1; page < form.pages.size(); ++page) WriteList(form.pages[page]);
  return std::string(fOut.View());
}

void CompactWriter::WriteList(const std::vector<FormItem>& items) {
  static const std::map<uint32_t, uint8_t> kKinds = {
      {"FILD"_4, kFieldObject},  {"TEXT"_4, kTextObject},    {"GRPB"_4, kGroupBoxObject},
      {"VAR "_4, kActiveObject}, {"PICT"_4, kPictureObject}, {"MULT"_4, kSubformObject},
      {"GRUP"_4, kGroupObject}};
  static const std::map<std::string_view, uint8_t> kShapes = {{"rect", kRectangleObject},
                                                              {"rrect", kRoundRectObject},
                                                              {"oval", kOvalObject},
                                                              {"line", kLineObject}};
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
    case kFieldObject: return WriteField(item);
    case kTextObject:
    case kGroupBoxObject: return WriteText(item);
    case kActiveObject: return WriteVariable(item);
    case kSubformObject: return WriteSubform(item);
    case kPictureObject:
      fOut.U32(static_cast<uint32_t>(item.picture.size()));
      return PutPadded(item.picture);
    case kGroupObject: return WriteList(item.members);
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

FormDescription ReadCompactForm(std::string_view data) { return CompactReader(data).Read(); }

std::string WriteCompactForm(const FormDescription& form) { return CompactWriter().Write(form); }

}  // namespace zv
