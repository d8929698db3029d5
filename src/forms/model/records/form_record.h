// The objects of a form as it is shown, printed or run. Whoever loads a form makes them; the
// objects that draw and react are made for them later and read their settings here.
//
// Rectangles are in form coordinates: pixels from the top left corner of the form.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/assets/form_object_kind.h"
#include "data/assets/picture_cache.h"
#include "forms/look/look_context.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/display_attributes.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VI_Handler;
struct HList;
struct ListBoxSettings;

// What an active object is. LookKind has those that a look draws, with the same numbers.
enum DisplayType : uint8_t {
  kEntryDisplay = 0,
  kShownTextDisplay = 1,
  kButtonDisplay = 2,
  kRadioButtonDisplay = 3,
  kCheckBoxDisplay = 4,
  kPopupDisplay5 = 5,
  kArrayDisplay = 6,
  kInvisibleButtonDisplay = 7,
  kHighlightButtonDisplay = 8,
  kRadioPictureDisplay = 9,
  kPluginAreaDisplay = 10,
  kAreaDisplay = 11,
  kThermometerDisplay = 12,
  kRulerDisplay = 13,
  kDialDisplay = 14,
  kTabControlDisplay = 16,
  kPictureMenuDisplay = 17,
  kBevelButtonDisplay = 18,
  kBevelCheckBoxDisplay = 19,
  kBevelRadioButtonDisplay = 20,
  kPopupListDisplay = 21,
  kButtonGridDisplay = 22,
  kHierarchicalListDisplay = 23,
  kHierarchicalPopupDisplay = 24,
  kComboBoxDisplay = 25,
  kDropDownListDisplay = 26,
  kPictureButtonDisplay = 27,
  kDefaultButtonDisplay = 28,
  kSplitterDisplay = 29,
};

// How an object follows a window that changes its size.
enum ResizeFlag : uint8_t {
  kMovesHorizontally = 0x01,
  kGrowsHorizontally = 0x02,
  kMovesVertically = 0x04,
  kGrowsVertically = 0x08,
};

enum class RowCondition : uint8_t {  // in the rows of a list
  kAlways = 0,
  kHighlightedRows = 1,
  kOtherRows = 2,
};

struct TextLook {
  int16_t font = 0, size = 0;
  uint8_t face = 0;
  int16_t justification = kJustOfSystem;   // LookJustification
  int32_t foreColour = 0, backColour = 0;  // see VI_Handler::GetColour
};
constexpr int32_t kTransparentColour = -2;

struct HelpTipRef {
  int16_t tip = 0;                         // 0: none
  int16_t stringList = 0, stringItem = 0;  // the text itself; 0: the tip has it
};

struct DragOptions {
  bool draggable = false, droppable = false;  // for methods
  bool autoDrag = false, autoDrop = false;    // values, without a method
  uint8_t option527 = 0;
};

// Settings stand apart from the records where the objects of the form editor have them too.

struct FormObjectHead {
  PStr<31> name;
  Rect bounds{};
  bool isHidden = false;
  uint8_t resizeFlags = 0;  // ResizeFlag
  RowCondition rowCondition = RowCondition::kAlways;
};

struct FormObjectRecord : FormObjectHead {
  virtual ~FormObjectRecord();
  FormObjectRecord(const FormObjectRecord&) = delete;
  FormObjectRecord& operator=(const FormObjectRecord&) = delete;

  const FormObjectKind kind;
  int16_t inheritedTable = 0, inheritedForm = 0;  // of the form that the object was inherited from

  VI_Handler* look = nullptr;  // null: the current one
  int32_t lookVariant = 0;     // of the frame that the look draws; 0: none

  // The running object, which serves this record only; see ObjectOf in form_object.h.
  std::unique_ptr<VObject> running;

 protected:
  explicit FormObjectRecord(FormObjectKind objectKind) : kind(objectKind) {}
};

struct ShapeSettings {
  int16_t penWidth = 0, penHeight = 0;  // below 0: one of the 3D frames
  bool isFilled = false;
  bool hasFrame = true;
  bool isHairline = false;  // on paper the thinnest line
  Pattern fillPattern{}, penPattern{};
  int32_t foreColour = 0, backColour = 0;
};

struct ShapeRecord : FormObjectRecord, ShapeSettings {
  explicit ShapeRecord(FormObjectKind shape) : FormObjectRecord(shape) {}

  // A line has ends: it may run from the right to the left, and from the bottom to the top.
  bool runsLeft = false, runsUp = false;
  bool IsRising() const { return runsLeft != runsUp; }  // from the bottom left to the top right
};

struct MatrixRecord final : ShapeRecord {
  MatrixRecord() : ShapeRecord(kMatrixObject) {}

  int16_t rows = 1, columns = 1;  // at least 1
};

struct TextRecord final : FormObjectRecord {  // kTextObject, kGroupBoxObject
  explicit TextRecord(FormObjectKind textKind) : FormObjectRecord(textKind) {}

  TextLook text;
  std::string characters;  // of the program's 8-bit script
  bool isPainted = true;   // the pattern behind the text
  bool hasLookBackground = false;
  Pattern backPattern{};
};

struct PictureSettings {
  int16_t libraryId = 0;
  PStr<31> libraryName;
  bool isTransparent = false;
  enum Placement : uint8_t { kScaled = 0, kCentred = 1, kTiled = 2 } placement = kScaled;
  uint8_t option = 0;
};

struct PictureRecord final : FormObjectRecord, PictureSettings {
  explicit PictureRecord(FormObjectKind pictureKind) : FormObjectRecord(pictureKind) {}

  OwnedHandle picture;                          // of the form alone
  Counted<const CachedPicture> libraryPicture;  // or that of the library
  Handle GetPicture() const {                   // null: it is missing
    return libraryPicture ? libraryPicture->GetHandle() : picture.get();
  }
};

// Its members stand behind it in the same page.
struct GroupRecord final : FormObjectRecord {
  GroupRecord() : FormObjectRecord(kGroupObject) {}
};

struct SubformSettings {
  enum Option : uint8_t {
    kMayDelete = 0x01,
    kVerticalScrollBar = 0x02,
    kHorizontalScrollBar = 0x04,
    kTakesFocus = 0x08,
    kEnterable = 0x10,
  };
  uint8_t options = 0, furtherOptions = 0;
  int16_t source = 0;  // -n: table n; n: the subtable in field n of the form's table; 0: none
  // Standard actions of double clicks on a row, and below the last one.
  uint8_t rowAction = 0, emptyAreaAction = 0;
  enum Selection : int32_t { kNone = 0, kOneRow = 1, kSeveralRows = 2 } selection = kNone;
  PStr<31> listForm, detailForm;
};

struct SubformRecord final : FormObjectRecord, SubformSettings {
  SubformRecord() : FormObjectRecord(kSubformObject) {}
};

// What fields and active objects have in common.
struct ControlSettings {
  TextLook text;
  int32_t script = -2;
  PStr<255> format;                        // or the title
  std::optional<DisplayAttributes> entry;  // none: all as usual
  int16_t objectMethod = 0;                // id of its code; 0: none
  uint64_t eventMask = 0;                  // bit n: the method gets event n
  HelpTipRef helpTip;
  DragOptions drag;
  bool checksSpelling = false;  // at the end of the entry
  bool multiLine = true;
  bool takesFocus = true;  // on a click, and shows its ring
  bool isTabStop = true;
};

struct ControlRecord : FormObjectRecord, ControlSettings {
  using FormObjectRecord::FormObjectRecord;

  bool wrapsOnBackground = false;  // transparent and without scroll bars: nothing is erased

  bool isModified = false;  // by the user, while it runs
};

struct FieldObjectRecord final : ControlRecord {
  FieldObjectRecord() : ControlRecord(kFieldObject) {}

  int16_t table = 0;  // 0: that of the form
  int16_t field = 0;
};

// The settings of an active object without its place. Previews and pop-ups are drawn from it alone.
struct ActiveObjectBody {
  PStr<31> variable;
  bool isInterprocess = false;
  DisplayType displayType = kEntryDisplay;
  uint8_t standardAction = 0;
  // Which keys press it; no character: none.
  struct Shortcut {
    uint8_t character = 0, keyCode = 0;
    uint16_t modifiers = 0;
  } shortcut;
  uint8_t splitterOption = 0;  // not 0: it pushes the objects behind it
  bool hasThreeStates = false;
  bool showsScrollBar = false;
  std::optional<std::vector<PStr<255>>> choices;  // that its array begins with; none: no such list
};

struct ActiveObjectRecord final : ControlRecord, ActiveObjectBody {
  ActiveObjectRecord();
  ~ActiveObjectRecord() override;

  // The scrollable areas of a group scroll together: the next one, to the left. Null: the last.
  ActiveObjectRecord* nextArea = nullptr;
  int16_t rowHeight = 0;   // 0: of the font
  int32_t radioGroup = 0;  // 0: none

  // While it runs.
  int32_t firstShown = 0;              // rows scrolled past; of tabs the first visible one
  bool isMarked = false;               // a shown text, by a method: its area is highlighted
  std::optional<bool> hasPlainGround;  // of what lights up; known from the first time on
  std::unique_ptr<HList> choiceTree;   // of a choice list; its variable refers to it
};

struct ListBoxRecord final : FormObjectRecord {
  ListBoxRecord();
  ~ListBoxRecord() override;

  PStr<31> variable;  // its selection
  uint8_t scope = 0;  // VariableScope
  int16_t objectMethod = 0;
  uint64_t eventMask = 0;
  int32_t script = 0;
  DragOptions drag;
  HelpTipRef helpTip;
  std::unique_ptr<ListBoxSettings> settings;  // columns and looks; never null
};

// --- The form ---

using FormPart = std::vector<std::unique_ptr<FormObjectRecord>>;

// How the window gets its size.
struct FormSizeRule {
  bool isResizable = false;
  // Above 0: the size; else the extent of the objects and this much more.
  int16_t horizontal = -1, vertical = -1;
  PStr<31> sizeObject;  // whose bottom right corner stands for the extent; empty: none
  bool hasFixedWidth = false, hasFixedHeight = false;
  int16_t minimumWidth = 0, minimumHeight = 0, maximumWidth = 32767, maximumHeight = 32767;
};

struct FormPageTable {
  FormPageTable() : parts(1) {}

  PStr<31> name;
  PStr<31> windowTitle;
  uint64_t eventMask = 0x1EBD3FFF;  // of the form's method
  FormSizeRule size;
  VI_Handler* look = nullptr;
  int16_t inheritedTable = 0;
  PStr<31> inheritedForm;
  bool keepsDirection = false;  // whatever the direction of the program's texts

  // Part 0 is on every page, part n is page n.
  std::vector<FormPart> parts;
  int32_t PageCount() const { return static_cast<int32_t>(parts.size()) - 1; }
};

// What one page shows: part 0, then the page. The order is that of drawing and of entry. A walk
// survives that objects come and go: it only counts.
class FormChain {
 public:
  FormChain() = default;
  FormChain(FormPageTable* form, int32_t page) : fForm(form), fPage(page) {}

  int32_t Count() const;
  FormObjectRecord* At(int32_t index) const;              // from 0; null: outside
  int32_t IndexOf(const FormObjectRecord* record) const;  // -1: not here
  bool IsEmpty() const { return Count() == 0; }

  class Iterator;
  Iterator begin() const;
  Iterator end() const;

 private:
  const FormPart* Part(int32_t part) const;  // null: there is none

  FormPageTable* fForm = nullptr;
  int32_t fPage = 0;
};

class FormChain::Iterator {
 public:
  Iterator(const FormChain& chain, int32_t index) : fChain(chain), fIndex(index) {}
  FormObjectRecord& operator*() const { return *fChain.At(fIndex); }
  Iterator& operator++() {
    ++fIndex;
    return *this;
  }
  // Ends also when the chain became shorter meanwhile.
  bool operator!=(const Iterator&) const { return fIndex < fChain.Count(); }

 private:
  FormChain fChain;
  int32_t fIndex;
};
inline FormChain::Iterator FormChain::begin() const { return {*this, 0}; }
inline FormChain::Iterator FormChain::end() const { return {*this, Count()}; }

// Page 0: only what is on every page. Outside the pages: empty.
inline FormChain FormRootGetPart(FormPageTable* form, int32_t page) { return {form, page}; }

// Casts that answer null for other kinds, and for no record.
ControlRecord* AsControlRecord(FormObjectRecord* record);  // fields and active objects
FieldObjectRecord* AsFieldRecord(FormObjectRecord* record);
ActiveObjectRecord* AsActiveRecord(FormObjectRecord* record);
ShapeRecord* AsShapeRecord(FormObjectRecord* record);
TextRecord* AsTextRecord(FormObjectRecord* record);
SubformRecord* AsSubformRecord(FormObjectRecord* record);
ListBoxRecord* AsListBoxRecord(FormObjectRecord* record);

}  // namespace zv
