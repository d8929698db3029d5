/*
 * Turns stored style tables into fonts, sizes and line heights for drawing text. Each lookup goes
 * through CurrentStyles, which picks the table of the dialog in force or else the database's, and
 * the results are kept with the style until its table is read again or dropped. ReadStyleSheets
 * accepts both the present and the old entry layout and gives the present one. StDialogStyleSheets
 * switches tables for its lifetime, so nested ones must end in reverse order.
 */
#include "data/assets/style_sheets.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "data/assets/dialog_styles.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/module_objects.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/draw/similar_font.h"
#include "platform/files/resources.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr ResType kOldTable = "Styl"_4, kUsualTable = "Stl#"_4;
constexpr int16_t kTableID = 128, kFirstStyleID = 803, kIdsOfTable = 3000;
constexpr size_t kHeadSize = 4;

// Before there were styles for the newer desktops.
struct OldStyleSheetEntry {
  std::array<uint8_t, 32> name;
  be16 id;
  std::array<StoredStyleFont, 3> fonts;
};
// Entries are read straight from stored bytes, and ReadStyleSheets also tells the layouts apart by
// this size, so it must not change.
static_assert(sizeof(OldStyleSheetEntry) == 238);

StyleSheetEntry Convert(const OldStyleSheetEntry& old) {
  StyleSheetEntry entry{.name = old.name, .id = old.id, .mark = {}, .fonts = {}};
  // An old entry has no mark of its own; with this one the result counts as an entry of the
  // present layout.
  entry.mark = kStyleSheetMark;
  std::ranges::copy(old.fonts, entry.fonts.begin());
  // Desktops that the old layout doesn't know take over the font of their nearest relative among
  // the three old ones.
  entry.fonts[kHere] = old.fonts[kMacClassic];
  entry.fonts[kWindowsXP] = old.fonts[kWindows];
  return entry;
}

template <class Entry>
std::vector<Entry> ReadEntries(ByteReader bytes, int16_t count) {
  std::vector<Entry> entries;
  // Both the count and the bytes left set the limit, so a count that is too high does no harm and
  // a negative one reads nothing. The reader is a copy, and the caller can start again from the
  // same place.
  for (; count > 0 && bytes.Left() >= sizeof(Entry); --count) entries.push_back(bytes.Get<Entry>());
  return entries;
}

struct Style {
  StyleSheetEntry entry;
  // Found when somebody first asks.
  std::optional<SheetFont> font = {};
  // 0: not measured yet.
  int16_t lineHeight = 0;
};

}  // namespace

struct StyleSheetTable {
  std::vector<Style> styles;
};

namespace {

std::shared_ptr<StyleSheetTable> gOfDialog;  // null: the database's styles hold

// Read again whenever a resource of the structure, or the structure, has changed.
std::vector<Style>& StylesOfDatabase() {
  static std::vector<Style> styles;
  static std::pair<uint32_t, int16_t> readAt{0, 0};
  // Both values are needed: another structure may be open although the count of changes is the
  // same. A reload replaces all styles, so references to them, and the fonts and heights kept in
  // them, last only until then.
  const std::pair now{gResourceChanges, StructurePseudoResFile()};
  if (now.second == 0) {
    styles.clear();
  } else if (readAt != now) {
    styles.clear();
    for (const StyleSheetEntry& entry : ListStyleSheetEntries()) styles.push_back({entry});
  }
  readAt = now;
  return styles;
}

std::vector<Style>& CurrentStyles() { return gOfDialog ? gOfDialog->styles : StylesOfDatabase(); }

// Usual tables have a twin for this kind of desktop behind them.
std::vector<StyleSheetEntry> ReadTableOfDialogs(int16_t id) {
  // The first table that gives any entries wins. The twin has the next id and is tried before the
  // usual table itself, so for 6000 the order is the styles type 6000, 'Stl#' 6001 and 'Stl#'
  // 6000.
  for (const Handle table :
       {GetResource(kStylesType, id), GetResource(kUsualTable, static_cast<int16_t>(id + 1)),
        GetResource(kUsualTable, id)})
    if (std::vector<StyleSheetEntry> entries = ReadStyleSheets(table); !entries.empty())
      return entries;
  return {};
}

Style* FindStyle(int16_t id) {
  std::vector<Style>& styles = CurrentStyles();
  for (size_t i = styles.size(); i-- > 0;)  // of two with one number the later one counts
    if (styles[i].entry.id == id && id != kNoStyleSheet) return &styles[i];
  return nullptr;
}

// Texts are also measured while no window is open.
class PortToMeasure {
 public:
  PortToMeasure() {
    CGrafPtr current = nullptr;
    GetPort(&current);
    // With a usable port nothing is made, and fOwn stays null, which tells the destructor to leave
    // everything alone.
    if (IsValidPort(current)) return;
    fBefore = current;
    fOwn = CreateNewPort();
    SetPort(fOwn);
  }
  ~PortToMeasure() {
    if (!fOwn) return;
    // The former port is set again first, so that the current port is never one that has been
    // disposed of.
    SetPort(fBefore);
    DisposePort(fOwn);
  }
  PortToMeasure(const PortToMeasure&) = delete;
  PortToMeasure& operator=(const PortToMeasure&) = delete;

 private:
  CGrafPtr fBefore = nullptr, fOwn = nullptr;
};

}  // namespace

SheetFont GetStyleSheet(int16_t id) {
  Style* style = FindStyle(id);
  // An unknown id gives a default SheetFont, so callers get no error.
  if (!style) return {};
  if (!style->font) {
    const StoredStyleFont& font = style->entry.fonts[kHere];
    style->font = SheetFont{FontOfStyle(font), font.size, font.face};
  }
  return *style->font;
}

int16_t GetStyleSheetFontInfo(int16_t id) {
  Style* style = FindStyle(id);
  if (style && style->lineHeight > 0) return style->lineHeight;
  // The port must come before the saver: destructors run in reverse, so the font is put back while
  // the port still exists.
  const PortToMeasure port;
  const FontSaver saver;
  SetPortStyleSheet(id, 0);
  FontInfo font;
  GetFontInfo(&font);
  const auto height = static_cast<int16_t>(font.ascent + font.descent + font.leading);
  // Only a known style has a place to keep the height; for an unknown id it is measured at each
  // call.
  if (style) style->lineHeight = height;
  return height;
}

void SetPortStyleSheet(int16_t id, uint8_t extraFace, double scale) {
  const SheetFont sheet = GetStyleSheet(id);
  TextFont(sheet.font);
  TextSize(TruncToLong(sheet.size * scale));
  // Extra face bits are added to those of the style and can't take any away. The size above is
  // scaled before it is cut to a whole number: 12 at a scale of 1.5 gives 18.
  TextFace(sheet.face | extraFace);
}

std::vector<StyleSheetName> ListStyleSheets() {
  std::vector<StyleSheetName> names;
  for (const auto& [entry, font, lineHeight] : CurrentStyles())
    if (IsModuleObjectVisible(kStylesType, entry.id))
      names.push_back({ByteReader(entry.name.data(), entry.name.size()).PString(), entry.id});
  return names;
}

StDialogStyleSheets::StDialogStyleSheets(int16_t dialog) : fBefore(gOfDialog) {
  // Dialogs share the table of their block of 3,000 ids: 7500 / 3000 is 2, which leads to table
  // 6000.
  const auto id = static_cast<int16_t>(dialog / kIdsOfTable * kIdsOfTable);
  const std::vector<StyleSheetEntry> entries = ReadTableOfDialogs(id);
  // A dialog without a table of its own clears the pointer, so inside another dialog it sees the
  // database's styles and not those of the outer one.
  gOfDialog = entries.empty() ? nullptr : std::make_shared<StyleSheetTable>();
  for (const StyleSheetEntry& entry : entries) gOfDialog->styles.push_back({entry});
}

StDialogStyleSheets::~StDialogStyleSheets() { gOfDialog = fBefore; }

bool FollowsStyles(bool isDialog) { return !isDialog || gOfDialog; }

OSErr SaveStyleSheetTable(int16_t id) {
  const std::vector<Style>& styles = CurrentStyles();
  ByteWriter table;
  // The same head of 4 bytes that ReadStyleSheets expects: the number of entries, then the size of
  // one, which the reader skips.
  table.U16(static_cast<uint16_t>(styles.size()));
  table.U16(sizeof(StyleSheetEntry));
  for (const Style& style : styles) table.Put(style.entry);
  // The new data is made before the old table is removed, so a lack of memory leaves the file
  // unchanged.
  OwnedHandle data(NewHandleOf(table.View().data(), table.View().size()));
  if (!data) return kMemoryFull;
  if (const Handle before = Get1Resource(kStylesType, id)) {
    RemoveResource(before);
    // RemoveResource only takes the handle out of the resource file; its memory has to be freed
    // separately.
    DisposeHandle(before);
  }
  const Handle added = data.get();
  AddResource(added, kStylesType, id, nullptr);
  // Until the resource has been added, the data still belongs to this function and is freed on
  // return.
  if (const OSErr error = ResError()) return error;
  std::ignore = data.release();  // it is the file's now
  WriteResource(added);
  if (const OSErr error = ResError()) return error;
  UpdateResFile(CurResFile());
  return ResError();
}

StyleSheetEntry GetFirstStyleSheet() {
  const Handle first = GetResource(kOldTable, kFirstStyleID);
  return first ? ByteReader(BytesOfHandle(first)).Get<StyleSheetEntry>() : StyleSheetEntry{};
}

std::vector<StyleSheetEntry> ListStyleSheetEntries() {
  const StPseudoResFile structure(StructurePseudoResFile());
  // A table of the newer type decides even when it is empty; the old table and the first style are
  // tried only when it is missing.
  if (const Handle table = GetPseudoResource(kStylesType, kTableID)) return ReadStyleSheets(table);
  std::vector<StyleSheetEntry> old = ReadStyleSheets(GetPseudoResource(kOldTable, kTableID));
  if (!old.empty()) return old;
  // What a database without styles begins with. It is stored with the first change.
  const StyleSheetEntry first = GetFirstStyleSheet();
  // A missing resource or one without the mark gives an empty list instead of a meaningless style.
  return first.mark == kStyleSheetMark ? std::vector{first} : std::vector<StyleSheetEntry>();
}

std::vector<StyleSheetEntry> ReadStyleSheets(Handle table) {
  if (!table) return {};
  const auto size = static_cast<size_t>(GetHandleSize(table));
  ByteReader bytes(*table, size);
  const int16_t count = bytes.S16();
  bytes.Skip(sizeof(be16));
  if (!bytes.Ok()) return {};
  std::vector<StyleSheetEntry> entries = ReadEntries<StyleSheetEntry>(bytes, count);
  const bool areMarked = std::ranges::all_of(
      entries, [](const StyleSheetEntry& entry) { return entry.mark == kStyleSheetMark; });
  const size_t length = size - kHeadSize;
  const bool isCurrent = length % sizeof(StyleSheetEntry) == 0,
             isOld = length % sizeof(OldStyleSheetEntry) == 0;
  // Marks on all entries settle it. all_of is also true for no entries, hence the test for
  // emptiness. Otherwise the length decides: 476 bytes behind the head are two old entries of 238.
  // A length that fits both layouts counts as old when marks are missing, and one that fits
  // neither gives no styles.
  if ((areMarked && !entries.empty()) || (isCurrent && !isOld)) return entries;
  entries.clear();
  if (!isOld) return entries;
  std::ranges::transform(ReadEntries<OldStyleSheetEntry>(bytes, count), std::back_inserter(entries),
                         Convert);
  return entries;
}

int16_t FontOfStyle(const StoredStyleFont& font) {
  ByteReader bytes(font.name.data(), font.name.size());
  // The first byte is either one of the marks or the length of the name that follows. A length
  // above 63 is cut to what the string can hold.
  switch (const uint8_t length = bytes.U8()) {
    case kSystemFontMark: return kSystemFont;
    case kApplicationFontMark: return kApplicationFont;
    case kZeroEndedName: return FindSimilarFont(PStr<63>(bytes.CString()));
    default: return FindSimilarFont(PStr<63>(bytes.Bytes(std::min<size_t>(length, 63))));
  }
}

}  // namespace zv
