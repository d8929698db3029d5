// Hierarchical lists: trees of texts that forms, dialogs and design tools show, and that methods
// make and change.
//
// Methods hold a list by its address as a number: whoever gets one from outside asks HListIsValid
// first. Rows count from 1; 0 stands for none. Texts are in the Mac set.
#pragma once

#include <bitset>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"
#include "toolbox/views/lists/icon_ref.h"

namespace zv {

class ListOwner;
class VFilteredTextEdit;
class VWindow;
struct HList;
struct HListItem;

// Draws a row in place of the list, in the current port.
struct HListRowDrawing {
  HList& list;
  HListItem& item;
  bool isSelected;
  Rect textArea;
  Point pen;  // at the start of the text, on its baseline
};
using HListDrawProcedure = void (*)(const HListRowDrawing&);

constexpr int32_t kListTextColor = -1;  // in place of an item's own

struct HListItemInfo {
  std::string_view text;
  int16_t kind = 0;
  // At the end of the row: a number, -1 a check mark, the character with the opposite code; 0 none.
  int16_t mark = 0;
  intptr_t reference = 0;  // the owner's
  HListDrawProcedure draw = nullptr;
  uint8_t style = 0;  // FontFace bits
};

// Neighbours in a row, each of which the chain has a reference to.
struct HListChain {
  HListItem* first = nullptr;
  HListItem* last = nullptr;
};

// Belongs to its list, or to its maker until it is inserted. One that was deleted while somebody
// still holds it keeps its text.
struct HListItem final : IRefCountable {
  explicit HListItem(const HListItemInfo& info);

  std::string text;  // set it with HListSetItemText
  int16_t kind, mark;
  intptr_t reference;
  HListDrawProcedure draw;
  uint8_t style;
  int32_t id = 0;  // the owner's
  IconRef icon = 0;
  bool isEditable = false;

  // Changed by the functions below.
  bool isExpanded = false, isSelected = false;
  int32_t color = kListTextColor;
  bool isTransparent = false;  // the items of its sublist show in its place
  HListItem* next = nullptr;
  HListChain items;          // below it, unless there is a sublist
  HList* sublist = nullptr;  // whose items are those below it; see HListSetSublist

 private:
  ~HListItem() override = default;
};

struct HListOptions {
  int16_t maximumTextLength = 255;  // of items
  bool ownsSublists = true;

  // Triangles at the edge and no lines; else each expander stands before its item, and dotted lines
  // join them.
  bool isMacStyle = true;
  IconRef expander =
      0;  // of a closed item; the next number is that of an open one; 0: the usual one
  int16_t minimumRowHeight = 0;
  int16_t font, size;
  int32_t textColor = 0, backgroundColor = -4;  // see ListServices
  bool isEnabled = true;
  bool centersSelection = false;  // when it is shown for the first time
  bool usesStructurePictures = false;
  bool drawsFocusRing = false;  // around the editor

  bool allowsSeveral = false;  // selected rows
  bool isEditable = false;     // items that say so themselves
  bool doubleClickExpands = true;
  bool doubleClickEdits = false;  // else a click and a pause do
  bool isFiltered = false;
  std::bitset<256> filter;  // what can be typed
};

// What the user did last. The owner clears it before it hands an event over.
struct HListChanges {
  bool byUser = false;
  bool collapsed = false, expanded = false, selection = false;
  int32_t editedRow = 0;  // whose text was changed
};

struct HListRow {
  Counted<HListItem> item;
  int32_t level;
  int32_t parent, nextSibling;  // rows
};

struct HList {
  explicit HList(int16_t maximumTextLength = 255);
  ~HList();
  HList(const HList&) = delete;
  HList& operator=(const HList&) = delete;
  static void* operator new(size_t size);  // at an address that fits a number of the language
  static void operator delete(void* list);

  HListOptions options;
  HListChanges changes;
  ListOwner* owner = nullptr;  // see HListAttachOwner
  // Before an item opens: it may add what belongs below the items there.
  std::function<void(HListItem& item)> fillBelow;

  // The rest is the lists' own.

  HListChain items;

  bool isDirty = true;  // the rows are old
  bool isNews = true;   // to the list that it stands in: its items changed
  bool isTree = false;  // some row can be expanded
  std::vector<HListRow> rows;
  int32_t selectedRow = 0;
  bool isExtending = false;  // several rows may be selected now
  const void* scrollToken = nullptr;

  // Other lists that show the items of this one, and what this one shows in its own way.
  std::vector<HList*> displays;
  struct ItemState {
    Counted<HListItem> item;
    bool isExpanded;
    int32_t color;
  };
  bool isDisplay = false;
  std::map<const HListItem*, ItemState> states;

  struct View {
    bool isPopUp = false;  // one closed line
    bool wasShown = false, isOld = false;
    WindowRef window = nullptr;
    ControlRef scrollBar = nullptr;
    Rect frame{}, clickArea{}, rowArea{};
    int32_t top = 0;  // rows scrolled away
    int32_t visibleRows = 0;
    int16_t rowHeight = 0, ascent = 0, descent = 0, leading = 0;
    int16_t expanderWidth = 0, expanderHeight = 0;
  } view;

  struct Editing {
    std::unique_ptr<VWindow> window;
    VFilteredTextEdit* editor = nullptr;  // in the window
    Counted<HListItem> item;              // whose text is typed there, whatever is selected
    std::string taken;                    // what the item has of it; at first its own text
    bool isPending = false;               // a pause after a click will start it
    uint32_t pendingSince = 0;
    std::optional<uint32_t> lastClick;  // that a second one can follow
  } editing;
};

bool HListIsValid(const void* list);
void HListClear(HList& list);
void HListCopy(HList& source, HList& destination);  // sublists become plain items
// Whether the other list shows anywhere in this one. One that contains this list must not become
// its sublist.
bool HListContains(const HList& list, const HList& other);

// --- Items ---

// The texts are cut to what the list allows.
Counted<HListItem> HListNewItem(HList& list, const HListItemInfo& info);
// At the end of those below the parent, or of the list.
HListItem* HListAppendNewItem(HList& list, const HListItemInfo& info, HListItem* parent = nullptr);
void HListInsertItemBefore(HList& list, HListItem& existing, Counted<HListItem> item);
void HListAppendItem(HList& list, Counted<HListItem> item);  // at the end
// Out of the list, with all below it.
Counted<HListItem> HListTakeItem(HList& list, HListItem& item);
void HListSetItemText(HList& list, HListItem& item, std::string_view text);
// Below the item from now on; null: none. False: the list would contain itself.
bool HListSetSublist(HList& list, HListItem& item, HList* sublist);
// With all below it. Its sublists go too when the list owns them.
void HListDeleteItem(HList& list, HListItem& item);
// Leaves all sublists alone, and keeps the selection on a row that exists.
void HListRemoveItem(HList& list, HListItem& item);
void HListRemoveSelectedItem(HList& list);
void HListSort(HList& list, bool ascending = true);

// --- Questions. The searches go down into an item before they go on to its neighbour. ---

HListItem* HListGetChildren(const HListItem& item);  // the first one below it
// Null at the top, or when the list has no such item.
HListItem* HListGetParent(const HList& list, const HListItem& item);
inline HListItem* HListGetLastItem(const HList& list) { return list.items.last; }
int32_t HListCountItems(const HList& list);
// 0 stands for the last item, unless `searchesZero`.
HListItem* HListFindItemByID(const HList& list, int32_t id, bool searchesZero = false);
constexpr int16_t kAnyItemKind = -32744;
HListItem* HListFindItemByRef(const HList& list, intptr_t reference, int16_t kind = kAnyItemKind);
HListItem* HListFindItemByKind(const HList& list, int16_t kind);

// --- Other lists that show these items, each with its own open branches and colours ---

void HListLinkDisplay(HList& source, HList& display);
void HListUnlinkDisplay(HList& display);
void HListMarkDisplaysDirty(HList& list);
// False: another owner has it.
bool HListAttachOwner(HList& list, ListOwner* owner);
void HListDetachOwner(HList& list, const ListOwner* owner);  // its window is going too

}  // namespace zv
