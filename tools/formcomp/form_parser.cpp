/*
 * Reads a form's source in one pass into a FormDescription. Parse takes the head, then gives line
 * after line to ParseStatement, which sets a property of the form or hands the line to ParseItem.
 * Indented members and method blocks come from the same LineReader, taken by the parser of the
 * line above them. fPage says where new objects go, so the order of page lines and objects
 * matters. ParseFontStyles reads the separate list of styles, whose "dialog" entry gives objects
 * their usual font.
 */
#include "tools/formcomp/form_parser.h"

#include <algorithm>
#include <tuple>

namespace zv {
namespace {

constexpr int kLargest = INT16_MAX;
constexpr size_t kMostLevels = 10;
constexpr int kMostPages = 100;

class FormParser {
 public:
  FormParser(const std::string& path, std::string_view text, const FormSettings& settings)
      : fLines(path, text), fSettings(settings) {}

  FormDescription Parse();

 private:
  void ParseHead(SourceLine line);
  void ParseStatement(SourceLine line);
  void ParseOpens(SourceLine& line);
  void ParseSize(SourceLine& line);
  void ParseLimits(SourceLine& line);
  void ParseMarkers(SourceLine& line);
  void ParsePage(SourceLine& line);
  void ParseMethod(SourceLine& line);
  FormItem ParseItem(SourceLine line, const FormItem* owner = nullptr);
  FormItem BlankItem(const ItemKind& kind, const SourcePlace& place) const;
  void ParseColumn(SourceLine& line, FormItem& column);
  void ParsePlacedItem(SourceLine& line, FormItem& item);
  void ParseName(SourceLine& line, FormItem& item);
  std::string NameOfUnnamed(const ItemKind& kind);

  LineReader fLines;
  // A reference, so the settings must outlive the parser.
  const FormSettings& fSettings;
  FormDescription fForm;
  size_t fPage = 1;
  // Numbers given so far, by the beginning of the made-up name. The keys are views of the kinds'
  // own text.
  std::map<std::string_view, int> fUnnamed;
};

FormDescription FormParser::Parse() {
  ParseHead(fLines.Take());
  while (fLines.Peek()) ParseStatement(fLines.Take());
  // Page 1 exists even in a form without objects. The result is moved out, so a parser serves for
  // one form.
  fForm.pages.resize(std::max<size_t>(fForm.pages.size(), 2));
  return std::move(fForm);
}

void FormParser::ParseHead(SourceLine line) {
  fForm.place = line.Place();
  // The means to look up fields marks a form of a database. Its source gives no id, and fForm.id
  // stays 0.
  fForm.isOfDatabase = fSettings.findField != nullptr;
  line.Expect("form");
  fForm.name = line.TakeText();
  if (fForm.name.empty() || fForm.name.size() > kLongestName)
    line.Fail("a form's name has 1 to 31 characters");
  if (!fForm.isOfDatabase) {
    line.Expect("id");
    fForm.id = static_cast<int16_t>(line.TakeNumber(1, kLargest));
  }
  line.ExpectEnd();
}

void FormParser::ParseStatement(SourceLine line) {
  static const std::map<std::string_view, void (FormParser::*)(SourceLine&)> kStatements = {
      {"opens", &FormParser::ParseOpens},     {"size", &FormParser::ParseSize},
      {"limits", &FormParser::ParseLimits},   {"page", &FormParser::ParsePage},
      {"markers", &FormParser::ParseMarkers}, {"method", &FormParser::ParseMethod},
  };
  if (line.Indent() > 0) line.Fail("only the members of a group are indented");
  if (line.TakeIf("title")) {
    fForm.title = line.TakeText();
    if (fForm.title.size() > kLongestName) line.Fail("the title is longer than 31");
  } else if (line.TakeIf("inherits")) {
    fForm.inheritedForm = line.TakeText();
    fForm.inheritedTable = fSettings.table;
  } else if (line.TakeIf("on")) {
    // Starts from the bits so far, so a second such line adds to the first.
    fForm.events = ChangedBits(fForm.events, line.TakeWord(), line.Place());
  } else if (line.TakeIf("look")) {
    fForm.look = static_cast<int16_t>(line.TakeNumber(1, 6));
  } else if (line.TakeIf("help")) {
    fForm.helpTopic = line.TakeNumber(1, kLargest);
  } else if (line.TakeIf("measures")) {
    fForm.reasonForOwnMeasures = line.TakeText();
  } else if (line.TakeIf("compact")) {
    fForm.isCompact = true;
  } else {
    for (const auto& [word, parse] : kStatements)
      if (line.TakeIf(word)) {
        (this->*parse)(line);
        return line.ExpectEnd();
      }
    // A new form has only page 0 while fPage starts at 1, so the first object without a page line
    // makes its page here. ParseItem checks the end of its line itself and may read on through the
    // members, hence the return.
    if (fPage >= fForm.pages.size()) fForm.pages.resize(fPage + 1);
    fForm.pages[fPage].push_back(ParseItem(std::move(line)));
    return;
  }
  line.ExpectEnd();
}

void FormParser::ParseOpens(SourceLine& line) {
  const std::string way = line.TakeWord();
  if (way != "modal" && way != "modeless" && way != "floating") line.Fail("unknown word: " + way);
  fForm.isModal = way == "modal";
  line.TakeNumber(0, kLargest);  // the type of the window, for readers
}

void FormParser::ParseSize(SourceLine& line) {
  FormSize& size = fForm.size;
  if (line.TakeIf("auto")) {
    // The sign tells the cases apart: auto 20 20 is kept as -20 and -20, while 480 x 300 stays
    // positive. With an object's name, 0 means no room beyond its corner.
    size.width = static_cast<int16_t>(-line.TakeNumber(0, kLargest));
    size.height = static_cast<int16_t>(-line.TakeNumber(0, kLargest));
  } else if (line.TakeIf("by")) {
    size.object = line.TakeText();
    size.width = size.height = 0;
  } else {
    size.width = static_cast<int16_t>(line.TakeNumber(1, kLargest));
    line.Expect("x");
    size.height = static_cast<int16_t>(line.TakeNumber(1, kLargest));
  }
}

void FormParser::ParseLimits(SourceLine& line) {
  FormSize& size = fForm.size;
  size.isResizable = true;
  std::tie(size.minimumWidth, size.maximumWidth) = line.TakePair("..", 0, kLargest);
  line.Expect("x");
  std::tie(size.minimumHeight, size.maximumHeight) = line.TakePair("..", 0, kLargest);
}

void FormParser::ParseMarkers(SourceLine& line) {
  ListMarkers& markers = fForm.markers;
  // Rises through the whole line, so that no area ends above the one before it: after levels 60 a
  // detail of 50 fails, while 60 makes an empty area.
  int lowest = 0;
  const auto take = [&](std::string_view word) {
    line.Expect(word);
    return static_cast<int16_t>(lowest = line.TakeNumber(lowest, kLargest));
  };
  // Several, with commas between them.
  const auto takeSome = [&](std::vector<int16_t>& places) {
    const std::string words = line.TakeWord();
    places.clear();
    // For 96,116 the first piece ends at 2 and gives 96, the next runs from 3 to 6 and gives 116,
    // and at 7 the loop stops. The <= passes an empty piece to NumberOf after a comma at the end,
    // which would otherwise go unnoticed.
    for (size_t at = 0; at <= words.size();) {
      const size_t end = std::min(words.find(',', at), words.size());
      lowest =
          NumberOf(std::string_view(words).substr(at, end - at), lowest, kLargest, line.Place());
      places.push_back(static_cast<int16_t>(lowest));
      at = end + 1;
    }
    if (places.size() > kMostLevels) line.Fail("there are at most 10 levels");
  };
  markers.header = take("header");
  if (line.TakeIf("levels")) takeSome(markers.levels);
  markers.detail = take("detail");
  line.Expect("break");
  takeSome(markers.breaks);
  markers.footer = take("footer");
}

void FormParser::ParsePage(SourceLine& line) {
  if (line.At("landscape") || line.At("portrait")) {
    constexpr int kLargestScale = 400;
    fForm.paper.emplace().isLandscape = line.TakeWord() == "landscape";
    if (!line.AtEnd()) fForm.paper->scale = line.TakeNumber(1, kLargestScale);
    return;
  }
  // A page may be named again to add to it, and pages that are skipped stay empty.
  fPage = static_cast<size_t>(line.TakeNumber(0, kMostPages));
  if (fPage >= fForm.pages.size()) fForm.pages.resize(fPage + 1);
}

void FormParser::ParseMethod(SourceLine& line) {
  FormMethod method{.place = line.Place()};
  if (!line.At("<<")) method.object = line.TakeName();
  line.Expect("<<");
  // Moves the reader on to the lines after the head; ParseStatement still holds the head and
  // checks its end afterwards.
  method.lines = fLines.TakeBlock();
  fForm.methods.push_back(std::move(method));
}

FormItem FormParser::ParseItem(SourceLine line, const FormItem* owner) {
  const std::string word = line.TakeWord();
  const ItemKind* const kind = FindItemKind(word);
  if (!kind) line.Fail("unknown word: " + word);
  // Both sides must agree: a column outside a list box fails, and so does an entry inside one.
  if (kind->IsColumn() != (owner && owner->kind->chunk == kListBoxChunk))
    line.Fail("a list box has columns, and nothing else has");
  // The kind's defaults come first, as ParseName replaces the value type of a field and the
  // attributes are read over both.
  FormItem item = BlankItem(*kind, line.Place());
  ParseName(line, item);
  kind->IsColumn() ? ParseColumn(line, item) : ParsePlacedItem(line, item);
  line.ExpectEnd();
  const bool isOfListBox = kind->IsColumn() || kind->chunk == kListBoxChunk;
  if (isOfListBox && (item.tip || item.tipItem || item.autoDrag || item.autoDrop))
    line.Fail("list boxes and their columns have no tip, autodrag or autodrop");

  // Depth is measured against this line. With indents 0, 2 and 4, the inner group takes the line
  // at 4 and returns at the next one at 2, which the outer group then takes.
  while (fLines.Peek() && fLines.Peek()->Indent() > line.Indent()) {
    if (word != "group" && word != "listbox")
      fLines.Peek()->Fail("only the members of a group are indented");
    item.members.push_back(ParseItem(fLines.Take(), &item));
  }
  return item;
}

FormItem FormParser::BlankItem(const ItemKind& kind, const SourcePlace& place) const {
  FormItem item;
  item.kind = &kind;
  item.place = place;
  item.border = kind.border;
  item.alignment = kind.alignment;
  item.focus = kind.focus;
  item.action = kind.action;
  item.valueType = kind.valueType;
  item.isTransparent = kind.isTransparent;
  item.text = kind.format;
  // Without such a style the defaults of FontStyle remain.
  if (const auto usual = fSettings.styles.find("dialog"); usual != fSettings.styles.end())
    item.font = usual->second;
  return item;
}

void FormParser::ParseColumn(SourceLine& line, FormItem& column) {
  constexpr size_t kLongestHeader = 63;
  if (line.AtText()) column.header = line.TakeText();
  if (column.header.size() > kLongestHeader) line.Fail("the title is too long");
  ParseItemAttributes(line, fSettings, column);
  // Columns have no place with a size, so their width must come from an attribute; 0 counts as not
  // given.
  if (column.frame.width == 0) line.Fail("a column needs its width");
}

void FormParser::ParsePlacedItem(SourceLine& line, FormItem& item) {
  if (line.AtText()) {
    if (item.kind->text == ItemText::kNone)
      line.Fail("a " + std::string(item.kind->word) + " has no title");
    // Goes before the format that BlankItem copied from the kind, so both remain and the limit
    // below counts both.
    item.text.insert(0, line.TakeText());
    if (item.kind->text == ItemText::kTitle && item.text.size() > kLongestText)
      line.Fail("the title is too long");
  }
  ParseItemAttributes(line, fSettings, item);
  // The first call must leave this word standing; the second takes what follows the size. Places
  // may be negative, sizes may not.
  line.Expect("at");
  std::tie(item.frame.left, item.frame.top) = line.TakePair(",", -kLargest, kLargest);
  std::tie(item.frame.width, item.frame.height) = line.TakePair("x", 0, kLargest);
  ParseItemAttributes(line, fSettings, item);
}

void FormParser::ParseName(SourceLine& line, FormItem& item) {
  if (item.kind->word == "field") {
    if (!fSettings.findField) line.Fail("only forms of a database show fields");
    const std::string reference = line.TakeName();
    const FieldPlace place = fSettings.findField(reference, line.Place());
    item.table = place.table;
    item.field = place.field;
    item.valueType = place.type;
    // [People]Name gives Name. Without a bracket find answers npos, and npos + 1 wraps to 0, so
    // the whole reference is kept.
    item.name = reference.substr(reference.find(']') + 1);
  } else if (line.TakeIf("-")) {
    if (item.kind->unnamed.empty()) line.Fail("this needs a name");
    item.name = NameOfUnnamed(*item.kind);
  } else {
    item.name = line.TakeName();
  }
  if (item.name.empty() || item.name.size() > kLongestName)
    line.Fail("a name has 1 to 31 characters");
  item.variable = item.name;
}

std::string FormParser::NameOfUnnamed(const ItemKind& kind) {
  // Kinds with the same beginning share one count, which starts at 1, so their made-up names
  // differ.
  return std::string(kind.unnamed) + std::to_string(++fUnnamed[kind.unnamed]);
}

}  // namespace

FontStyles ParseFontStyles(const std::string& path, std::string_view text) {
  FontStyles styles;
  LineReader lines(path, text);
  while (lines.Peek()) {
    SourceLine line = lines.Take();
    // A name given twice goes on with the same style, and attributes left out keep their defaults.
    FontStyle& style = styles[line.TakeWord()];
    while (!line.AtEnd()) {
      const std::string attribute = line.TakeWord();
      // size=13 splits at 4 into size and 13. Without an equals sign the place of the last
      // character is used, so that middle + 1 stays within the string and substr answers an empty
      // text instead of throwing.
      const size_t middle = std::min(attribute.find('='), attribute.size() - 1);
      const std::string_view name(attribute.data(), middle);
      int16_t* const place = name == "font"   ? &style.font
                             : name == "size" ? &style.size
                             : name == "face" ? &style.face
                                              : nullptr;
      if (!place) line.Fail("unknown attribute: " + attribute);
      *place = static_cast<int16_t>(
          NumberOf(std::string_view(attribute).substr(middle + 1), 0, kLargest, line.Place()));
    }
  }
  return styles;
}

FormDescription ParseForm(const std::string& path, std::string_view text,
                          const FormSettings& settings) {
  return FormParser(path, text, settings).Parse();
}

}  // namespace zv
