#pragma once

// A form as its source describes it. All texts are in the program's 8-bit encoding.

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tools/formcomp/item_kinds.h"
#include "tools/rescomp/source.h"

namespace zv {

struct FontStyle {
  int16_t font = 0, size = 13, face = 0;
  int16_t sheet = -1;  // of the database's styles, in place of font and size; -1: none
  bool operator==(const FontStyle&) const = default;
};
using FontStyles = std::map<std::string, FontStyle, std::less<>>;

struct ItemFrame {
  int left = 0, top = 0, width = 0, height = 0;

  int Right() const { return left + width; }
  int Bottom() const { return top + height; }
  bool Contains(const ItemFrame& other) const {
    return left <= other.left && top <= other.top && Right() >= other.Right() &&
           Bottom() >= other.Bottom();
  }
  bool Overlaps(const ItemFrame& other) const {
    return left < other.Right() && other.left < Right() && top < other.Bottom() &&
           other.top < Bottom();
  }
};

// What users may enter.
struct ItemEntryRules {
  bool isEnterable = true;
  std::string defaultValue, filter;
  std::optional<double> minimum, maximum;
  int16_t choiceList = 0;  // 0: none
};

enum GridLines : uint8_t { kRowLines = 1, kColumnLines = 2 };

struct ItemShortcut {
  uint8_t character = 0, keyCode = 0;
  uint16_t modifiers = 0;
};

struct FormItem {
  const ItemKind* kind = nullptr;
  SourcePlace place;
  std::string name, variable;
  std::string text;  // shown text, title or format
  ItemFrame frame;

  FontStyle font;
  int16_t alignment = 0;
  int32_t colour = -1, background = -2;  // of the look
  int16_t border = 0;
  int16_t look = 0;  // 0: that of the form
  int16_t penWidth = 1;
  uint8_t fillPattern = 0;  // 0: not filled
  std::string picture;      // data of a picture
  int16_t libraryPicture = 0;

  uint8_t valueType = 0;
  uint8_t action = 0;
  ItemShortcut shortcut;
  std::optional<std::vector<std::string>> choices;
  std::string areaSettings;  // that a plug-in keeps with its area
  std::optional<ItemEntryRules> rules;
  uint64_t events = 0x009801F0;  // a bit for each
  uint8_t focus = 0;
  uint8_t resizeFlags = 0;
  int16_t tip = 0;  // of the database; else its text:
  int16_t tipList = 0, tipItem = 0;
  int16_t methodId = 0;

  bool isHidden = false, isTransparent = false, grows = false, hasThreeStates = false;
  bool isInterprocess = false, autoDrag = false, autoDrop = false;
  bool checksSpelling = false;  // at the end of the entry
  bool verticalScrollBar = false, horizontalScrollBar = false;

  // What designers leave to users. Only the program says it.
  bool isForUsers = false;
  std::string themes;  // as stored

  // Of forms of a database.
  int16_t table = 0, field = 0;  // a subform may show table -n: the subtable in field n
  std::string listForm, detailForm;
  uint8_t printing = 0x40;  // of its records

  // Of list boxes and their columns.
  int16_t rowHeight = 17;
  bool hidesHeaders = false, selectsSeveral = false, hasMovableRows = false;
  bool keepsOrder = false;        // no click in a header sorts
  int32_t secondBackground = -2;  // of every other row; -2: the same
  uint8_t lines = kRowLines | kColumnLines;
  int32_t lineColour = -1;
  std::array<std::string, 3> rowArrays;  // styles, text colours and backgrounds of the rows
  int16_t lockedColumns = 0;
  std::string header;
  int16_t minimumWidth = -1, maximumWidth = -1;  // -1: any
  uint8_t builtInFormat = 1;                     // of dates, times and pictures
  std::string trueText, falseText;               // none: a box to tick

  std::vector<FormItem> members;  // of a group; the columns of a list box

  bool IsEnterable() const { return !rules || rules->isEnterable; }
};

struct FormMethod {
  std::string object;  // empty: of the form itself
  std::vector<std::string> lines;
  SourcePlace place;
};

struct FormSize {
  int16_t width = -20, height = -20;  // above 0: fixed; else the extent and this much more
  std::string object;                 // whose corner stands for the extent
  bool isResizable = false;
  int16_t minimumWidth = 0, maximumWidth = 32767, minimumHeight = 0, maximumHeight = 32767;
};

// Where the parts of a list end, from the top.
struct ListMarkers {
  int16_t header = 0, detail = 0, footer = 0;
  std::vector<int16_t> levels;     // heads of groups on paper
  std::vector<int16_t> breaks{0};  // what stands below the detail, or below groups on paper
};

// Of paper; none: as the printing system proposes.
struct PageSetup {
  bool isLandscape = false;
  int scale = 100;
};

constexpr uint64_t kUsualFormEvents = 0xFFFFF9C01EBD3FFF;

struct FormDescription {
  SourcePlace place;
  std::string name, title;
  int16_t id = 0;
  bool isModal = false;
  std::string reasonForOwnMeasures;  // empty: it has those of all dialogs
  bool isOfDatabase = false;
  bool isCompact = false;  // stored as old databases do
  int32_t userStamp = 0;   // see UserStampOf; only the program gives one
  int16_t look = 0;        // 0: the usual one
  FormSize size;
  std::string inheritedForm;
  int16_t inheritedTable = 0;
  uint64_t events = kUsualFormEvents;  // a bit for each that its method gets
  int32_t helpTopic = 0;               // 0: none
  ListMarkers markers;
  std::optional<PageSetup> paper;
  std::vector<std::vector<FormItem>> pages{1};  // 0: on every page
  std::vector<FormMethod> methods;
};

// Groups come before their members.
template <class Items, class Visit>
void ForEachItem(Items& items, const Visit& visit) {
  for (auto& item : items) {
    visit(item);
    ForEachItem(item.members, visit);
  }
}

using ItemList = std::vector<const FormItem*>;

// What a page shows: its own objects behind those of every page.
inline ItemList ItemsOfPage(const FormDescription& form, size_t page) {
  ItemList items;
  const auto add = [&](const FormItem& item) { items.push_back(&item); };
  ForEachItem(form.pages[0], add);
  if (page > 0) ForEachItem(form.pages[page], add);
  return items;
}

}  // namespace zv
