/*
 * Runs a TextEdit record with styles inside a scrolled view. Mouse, keys and menu commands reach
 * the Zone, which passes them to the editor; typing, pasting and clearing run through Edit, which
 * keeps the state before and adds an undo step if something changed. The record has a port only
 * while Zone::Draw or an InWindow lends it one, so other changes show at a later redraw.
 * TextChanged breaks the lines and puts the rectangles in the zone's coordinates, and must come
 * before ShowSelection, which counts on them. fAnchor is the end of the selection that stays while
 * the other moves.
 */
#include "toolbox/controls/text/styled_text_editor.h"

#include <algorithm>
#include <array>

#include "platform/base/text_memory.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_caret.h"
#include "platform/ui/ui_windows.h"
#include "resources/toolbox/system.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 3;
constexpr Rect kNowhere{0, 0, 100, 100};
constexpr char kBackspace = 8, kForwardDelete = 127;

// Of the menu under the mouse.
enum StyleCommand : int32_t {
  kFontCommand = 541,
  kSizeCommand = 542,
  kColourCommand = 544,
  kBoldCommand = 545,
  kItalicCommand = 546,
  kUnderlineCommand = 547,
  kPlainCommand = 548,
  kFirstSize = 600,  // and the size
  kLastSize = 699,
};

uint8_t FaceOf(int32_t command) {
  return command == kBoldCommand     ? kFaceBold
         : command == kItalicCommand ? kFaceItalic
                                     : kFaceUnderline;
}

std::string TextOnClipboard(OSType type) {
  const int32_t size = GetClipboardFlavorSize(type);
  if (size <= 0) return {};
  // The string is copied from the handle before it is released at the end; a flavour that is
  // missing or fails gives an empty text.
  const OwnedHandle data(NewHandle(size));
  return data && GetClipboardData(data.get(), type) >= 0 ? std::string(BytesOfHandle(data.get()))
                                                         : std::string();
}

}  // namespace

// --- The text in its window ---

class VTeTextEditor::Zone final : public VScrolledView {
 public:
  explicit Zone(VTeTextEditor& owner) : VScrolledView(&owner), fOwner(owner) {
    constexpr int32_t kTextCursor = 1;
    VFrame::SetActive(true);
    VFrame::SetCursorID(kTextCursor);
  }

  // By the first line's height, but at least 12, so that a step never comes to nothing.
  int32_t GetLineStepV() const override {
    return std::max<int32_t>(TEGetHeight(1, 1, fOwner.fRecord.get()), 12);
  }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void TakeFocus() override {
    VScrolledView::TakeFocus();
    // The record has no port here, so the change shows with the next drawing.
    TEActivate(fOwner.fRecord.get());
    Refresh(Redraw::kLater);
  }
  void LoseFocus(VFrame* next) override {
    TEDeactivate(fOwner.fRecord.get());
    Refresh(Redraw::kLater);
    VScrolledView::LoseFocus(next);
  }
  void FocusIdle() override;
  bool IsEditTarget() const override { return true; }
  int32_t GetEditState() override { return fOwner.GetEditBits(); }
  bool AcceptsScrapType(OSType type) const override { return type == "TEXT"_4; }
  VCommand* GetCommand(int32_t number) override {
    VCommand* const own = fOwner.FindCommand(number);
    return own ? own : VScrolledView::GetCommand(number);
  }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    if (!fOwner.FindCommand(message))
      return VScrolledView::HandleMessage(sender, message, parameter);
    fOwner.DoCommand(message);
    return 1;
  }

 private:
  VTeTextEditor& fOwner;
};

// The record draws in the window, as far as the text shows there.
class VTeTextEditor::InWindow {
 public:
  // Lends the record the window's port for as long as the object lives; calls that draw at once,
  // such as TEClick and TEIdle, need it.
  explicit InWindow(VTeTextEditor& editor)
      : fPort(GetWindowPort(editor.GetWindowRef())), fRecord(editor.Fields()) {
    VRegion visible;
    editor.fZone->GetVisibleRegion(visible);
    fClip.ClipTo(visible.ApplyOffset());
    const FramePlace place = editor.fZone->GetPlace();
    Rect view;
    VRect(place.originH, place.originV, place.width, place.height).ToQDRect(view);
    // Port coordinates, unlike those that TextChanged sets; they stay behind when this object
    // goes.
    fRecord.destRect = editor.PlaceText(view);
    fRecord.viewRect = view;
    GetPort(&fRecord.inPort);
  }
  ~InWindow() { fRecord.inPort = nullptr; }
  InWindow(const InWindow&) = delete;
  InWindow& operator=(const InWindow&) = delete;

 private:
  // Declared before fClip, so that the clip is taken in the window's port and given back while it
  // is still current.
  const StPort fPort;
  ClipSaver fClip;
  TERec& fRecord;
};

void VTeTextEditor::Zone::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFieldRole);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
  painter.PrepareText();
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect view;
  VRect(h, v, fWidth, fHeight).ToQDRect(view);
  const StPort port(painter.GetPort());
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  TERec& record = fOwner.Fields();
  record.destRect = fOwner.PlaceText(view);
  record.viewRect = view;
  record.inPort = painter.GetPort();
  TEUpdate(&view, fOwner.fRecord.get());
  record.inPort = nullptr;
}

bool VTeTextEditor::Zone::HandleClick(VClic& click) {
  // Asking for the focus may delete this view, so this is tested afterwards before anything of it
  // is touched.
  const FrameRef self(this);
  if (!HasFocus() && (!RequestFocus() || !self)) return true;
  // Characters typed after the click are taken back apart from those before it.
  fOwner.fSteps.EndSeries();
  EventRecord event{kMouseDown};
  click.GetEventRecord(event);
  int32_t scrolled = 0;  // while the mouse was above or below
  {
    const InWindow port(fOwner);
    const TEHandle record = fOwner.fRecord.get();
    Point place = event.where;
    GlobalToLocal(&place);
    const int32_t top = fOwner.Fields().destRect.top;
    TEAutoView(true, record);
    TEClick(place, click.HasShiftKey(), record);
    TEAutoView(false, record);
    // While it tracks the mouse, TextEdit moves destRect: from a top of 40 to 10 means 30 pixels
    // further down, which the scroller must then follow.
    scrolled = top - fOwner.Fields().destRect.top;
  }
  if (!self) return true;
  if (scrolled != 0) fOwner.ScrollBy(0, scrolled, Redraw::kLater);
  fOwner.fAnchor = fOwner.Fields().selStart;
  Refresh(Redraw::kLater);
  return true;
}

bool VTeTextEditor::Zone::HandleContextClick(VClic& click) {
  constexpr int16_t kStyledTextMenu = 541;
  const FrameRef self(this);
  if (!HasFocus() && (!RequestFocus() || !self)) return true;
  fOwner.PublishStyle();
  if (VMacResFile* file = VEngine::GetHostResFile())
    PopUpContextMenu(*file, kStyledTextMenu, click.GetX(), click.GetY());
  return true;
}

void VTeTextEditor::Zone::FocusIdle() {
  const InWindow port(fOwner);
  // Blinks the caret by drawing it, so it needs the port.
  TEIdle(fOwner.fRecord.get());
}

KeyResult VTeTextEditor::Zone::HandleKey(VKeySwitch& key) {
  const int16_t code = key.GetKey();
  // Tab, Escape and Enter are left to the surrounding frames; Return does belong to the text.
  const bool isForOthers = code == kTabKey || code == kEscapeKey || code == kEnterKey;
  if (isForOthers || key.HasCommandKey()) return kKeyNotUsed;
  if ((code >= kLeftKey && code <= kDownKey) || code == kHomeKey || code == kEndKey) {
    fOwner.MoveCaret(code, key.HasShiftKey());
    return kKeyUsed;
  }
  if (HandleScrollKey(key)) return kKeyUsed;
  const char typed = code == kReturnKey          ? '\r'
                     : code == kDeleteKey        ? kBackspace
                     : code == kForwardDeleteKey ? kForwardDelete
                                                 : key.GetCharCode();
  // Return and Backspace lie below the blank and must be named. The cast keeps Mac characters from
  // 128 on from counting as negative.
  const bool isText = code == kReturnKey || code == kDeleteKey || code == kForwardDeleteKey ||
                      static_cast<uint8_t>(typed) >= ' ';
  // Read-only text still follows the caret keys, which are handled above.
  if (!isText || fOwner.fIsReadOnly) return kKeyNotUsed;
  fOwner.TypeCharacter(typed);
  return kKeyUsed;
}

// --- Steps ---

class VTeTextEditor::Step final : public UndoStep {
 public:
  Step(VTeTextEditor& editor, State before) : fEditor(editor), fOther(std::move(before)) {}

  Outcome Exchange() override {
    // One exchange serves undo and redo alike. The present state is taken first and stored last,
    // as SetState reads fOther by reference.
    const State now = fEditor.GetState();
    fEditor.SetState(fOther);
    fOther = now;
    return kDone;
  }
  size_t GetSize() const override { return fOther.text.text.size() + sizeof *this; }
  // The state after needs no merging: Exchange takes it from the editor when the step is undone.
  bool Join(UndoStep&) override { return true; }  // it holds the text before all of them

 private:
  VTeTextEditor& fEditor;
  State fOther;
};

VTeTextEditor::VTeTextEditor(VView* parent)
    : VViewScroller(parent), fRecord(TEStyleNew(&kNowhere, &kNowhere)), fZone(new Zone(*this)) {
  Fields().inPort = nullptr;  // until it draws
  SetScrolledView(fZone);
  ShowScrollBars(true, false);
  SetText({});
  Layout(Redraw::kLater);
}

VTeTextEditor::~VTeTextEditor() { VView::MarkDestroying(); }

void VTeTextEditor::SetText(const StyledMacText& text) {
  // The history starts with the new text; SetState itself adds no step.
  fSteps.Clear();
  SetState({text, 0, 0, Fields().just});
}

StyledMacText VTeTextEditor::GetText() const {
  const TERec& fields = Fields();
  StyledMacText text{std::string(*fields.hText, static_cast<size_t>(fields.teLength)), {}};
  const TEStyleRec* runs = TEGetStyleHandle(fRecord.get());
  // Runs share styles by index; here every run gets a copy of its own. An empty text reports none.
  for (int16_t i = 0; runs && i < runs->nRuns && !text.text.empty(); ++i) {
    const TEStyleElement& style = runs->styles[static_cast<size_t>(runs->runs[size_t(i)].style)];
    StyleScrapElement element{.face = style.face, .filler = 0};
    element.start = runs->runs[size_t(i)].start;
    element.height = style.height;
    element.ascent = style.ascent;
    element.font = style.font;
    element.size = style.size;
    element.red = style.color.red;
    element.green = style.color.green;
    element.blue = style.color.blue;
    text.styles.push_back(element);
  }
  return text;
}

VTeTextEditor::State VTeTextEditor::GetState() const {
  return {GetText(), Fields().selStart, Fields().selEnd, Fields().just};
}

// The usual style is that of fields.
void VTeTextEditor::SetState(const State& state) {
  const TEHandle record = fRecord.get();
  // TextEdit limits the end to the length, so this takes the whole text.
  TESetSelect(0, INT16_MAX, record);
  TEDelete(record);
  VStr<255> font;
  TextStyle usual{.size = 12};
  bool isBold = false, isItalic = false;
  PStr<255> name;
  if (GetLookFont(kApplicationFontRole, font, usual.size, isBold, isItalic)) {
    font.ToPString(name);
    GetFNum(name, &usual.font);
  }
  // With nothing selected this sets the style of the next insertion, so it stands between deleting
  // and inserting.
  TESetStyle(kTEAll, &usual, false, record);
  const std::string styles = state.text.PackStyles();
  const OwnedHandle scrap(NewHandleOf(styles.data(), styles.size()));
  const auto length = static_cast<int32_t>(state.text.text.size());
  if (length > 0)
    TEStyleInsert(
        state.text.text.data(), length,
        state.text.styles.empty() ? nullptr : reinterpret_cast<StyleScrapHandle>(scrap.get()),
        record);
  Fields().just = state.alignment;
  TESetSelect(state.start, state.end, record);
  fAnchor = state.start;
  TextChanged();
}

void VTeTextEditor::Edit(UndoSeries series, const std::function<void()>& change) {
  State before = GetState();
  change();
  TextChanged();
  // Adds no step when nothing came of it, such as Backspace at the start. Texts are compared with
  // their styles, so a change of style alone does count.
  if (GetText() == before.text && Fields().just == before.alignment) return;
  fSteps.Add({}, std::make_unique<Step>(*this, std::move(before)), series);
}

// --- Place ---

Rect VTeTextEditor::PlaceText(Rect view) const {
  // Scrolled down by 40 in a view that begins at 0, the text begins at 3 - 40 = -37.
  const auto top = static_cast<int32_t>(view.top + kMargin - fZone->GetScrollV());
  // The right edge stays at least a pixel beside the left one: a view 4 wide gives 3 and 4, not 3
  // and 1.
  return {ClampToPort(top), static_cast<int16_t>(view.left + kMargin), INT16_MAX,
          static_cast<int16_t>(std::max(view.right - kMargin, view.left + kMargin + 1))};
}

void VTeTextEditor::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VViewScroller::SetSize(width, height, redraw);
  Layout(redraw);
  TextChanged();
}

// Lines break at the width that the text has now.
void VTeTextEditor::TextChanged() {
  Rect view;
  VRect(0, 0, fZone->GetWidth(), fZone->GetHeight()).ToQDRect(view);
  TERec& fields = Fields();
  fields.destRect = PlaceText(view);
  fields.viewRect = view;
  // Breaks the lines within destRect, which must be set before.
  TECalText(fRecord.get());
  int32_t height = TEGetHeight(fields.nLines, 1, fRecord.get());
  TextStyle style;
  int16_t lineHeight = 0, ascent = 0;
  TEGetStyle(fields.teLength, &style, &lineHeight, &ascent, fRecord.get());
  // TextEdit does not count the empty line behind a last return, but the caret may stand there:
  // "a\r" counts as one line and needs room for two.
  const bool hasOpenLine = fields.teLength == 0 || (*fields.hText)[fields.teLength - 1] == '\r';
  if (hasOpenLine) height += lineHeight;
  fZone->SetContentSize(fZone->GetWidth(), height + 2 * kMargin);
  Layout(Redraw::kLater);
}

void VTeTextEditor::ShowSelection() {
  const TERec& fields = Fields();
  // The end that moves is the one away from the anchor.
  const int16_t caret = fields.selStart == fAnchor ? fields.selEnd : fields.selStart;
  const Point place = TEGetPoint(caret, fRecord.get());  // in the zone, as TextChanged left it
  TextStyle style;
  int16_t lineHeight = 0, ascent = 0;
  TEGetStyle(caret, &style, &lineHeight, &ascent, fRecord.get());
  // TEGetPoint gives the foot of the line. In a zone 100 high, a foot at 110 scrolls down by 110 +
  // 3 - 100 = 13; a line of 16 with its foot at 5 scrolls up by 14.
  const int32_t below = place.v + kMargin - fZone->GetHeight(),
                above = place.v - lineHeight - kMargin;
  if (below > 0)
    ScrollBy(0, below, Redraw::kLater);
  else if (above < 0)
    ScrollBy(0, above, Redraw::kLater);
  Refresh(Redraw::kLater);
}

// --- The selection ---

void VTeTextEditor::GetSelection(int32_t& start, int32_t& end) const {
  start = Fields().selStart;
  end = Fields().selEnd;
}

void VTeTextEditor::SetSelection(int32_t start, int32_t end) {
  fSteps.EndSeries();
  TESetSelect(start, end, fRecord.get());
  // Read back, as TextEdit may have limited the start to the text.
  fAnchor = Fields().selStart;
  TextChanged();
  ShowSelection();
}

int32_t VTeTextEditor::Find(std::string_view text, int32_t from, bool selects) {
  const std::string_view all(*Fields().hText, static_cast<size_t>(Fields().teLength));
  if (from < 0 || from > std::ssize(all) || text.empty()) return -1;
  // Case is ignored but accents count; the table saves a conversion for every comparison. The
  // search does not go round to the start.
  std::array<uint8_t, 256> upper;
  for (size_t i = 0; i < upper.size(); ++i)
    upper[i] = UpperCharKeepDiacritics(static_cast<uint8_t>(i));
  const auto found = std::search(
      all.begin() + from, all.end(), text.begin(), text.end(), [&](char one, char other) {
        return upper[static_cast<uint8_t>(one)] == upper[static_cast<uint8_t>(other)];
      });
  if (found == all.end()) return -1;
  const auto place = static_cast<int32_t>(found - all.begin());
  if (selects) SetSelection(place, place + static_cast<int32_t>(text.size()));
  return place;
}

// With the shift key one end stays where it is.
void VTeTextEditor::MoveCaret(int16_t key, bool extends) {
  constexpr int16_t kArrows[] = {28, 29, 30, 31};  // as the platform numbers them
  const TEHandle record = fRecord.get();
  const int32_t start = Fields().selStart, end = Fields().selEnd;
  if (start == end) fAnchor = start;
  fSteps.EndSeries();
  // Idling and drawing leave the rectangles in port coordinates; ShowSelection below needs those
  // of the zone.
  TextChanged();
  if (extends) {
    // Collapses the selection to its moving end, so that the key moves this one alone: with the
    // anchor at 3 and 3 to 7 selected, Left goes from 7 to 6 and leaves 3 to 6.
    const int32_t caret = fAnchor == start ? end : start;
    TESetSelect(caret, caret, record);
  }
  if (key == kHomeKey || key == kEndKey) {
    const int32_t place = key == kHomeKey ? 0 : Fields().teLength;
    TESetSelect(place, place, record);
  } else {
    // Relies on the four arrow keys having successive codes in the order of the table.
    TEKey(kArrows[key - kLeftKey], record);
  }
  const int32_t caret = Fields().selStart;
  if (extends)
    TESetSelect(std::min(fAnchor, caret), std::max(fAnchor, caret), record);
  else
    fAnchor = caret;
  ShowSelection();
}

// --- Changes ---

bool VTeTextEditor::HasRoomFor(size_t count) const {
  const TERec& fields = Fields();
  // The selection is about to be replaced, so it does not count: of 32690 characters with 20
  // selected, 32670 stay and 30 more just fit.
  const auto kept = static_cast<size_t>(fields.teLength - (fields.selEnd - fields.selStart));
  if (kept + count <= StyledMacText::kLongest) return true;
  SysBeep(1);
  const PStr<255> remark =
      FormatIndexedString(kRoomForText, {static_cast<int32_t>(StyledMacText::kLongest)});
  UiShowRemark(VText(remark.View()).GetView());
  return false;
}

void VTeTextEditor::TypeCharacter(char character) {
  // Asked before the change, which removes the range. Typing over a range is a step of its own and
  // does not join the series.
  const bool hasRange = Fields().selStart != Fields().selEnd;
  if (character != kBackspace && character != kForwardDelete && !HasRoomFor(1)) return;
  Edit(hasRange ? kNoSeries : kTyping,
       [&] { TEKey(static_cast<uint8_t>(character), fRecord.get()); });
  if (character == ' ' || character == '\r') fSteps.EndSeries();  // taken back word by word
  fAnchor = Fields().selStart;
  ShowSelection();
}

bool VTeTextEditor::ReplaceSelection(const StyledMacText& text) {
  if (!HasRoomFor(text.text.size())) return false;
  const std::string styles = text.PackStyles();
  const OwnedHandle scrap(NewHandleOf(styles.data(), styles.size()));
  // Deleting and inserting in one Edit, so one undo takes back both. An empty text just deletes,
  // which Cut and Clear use.
  Edit(kNoSeries, [&] {
    TEDelete(fRecord.get());
    if (text.styles.empty())
      TEInsert(text.text.data(), static_cast<int32_t>(text.text.size()), fRecord.get());
    else
      TEStyleInsert(text.text.data(), static_cast<int32_t>(text.text.size()),
                    reinterpret_cast<StyleScrapHandle>(scrap.get()), fRecord.get());
  });
  fAnchor = Fields().selStart;
  ShowSelection();
  return true;
}

bool VTeTextEditor::ReplaceRange(int32_t start, int32_t length, std::string_view text) {
  // A negative start means the selection, a negative length as many characters as the text has.
  if (start < 0) return ReplaceSelection({std::string(text), {}});
  if (length < 0) length = static_cast<int32_t>(text.size());
  const int16_t before = Fields().selStart, behind = Fields().selEnd;
  TESetSelect(start, start + length, fRecord.get());
  const bool isDone = ReplaceSelection({std::string(text), {}});
  SetSelection(before, behind);
  return isDone;
}

void VTeTextEditor::SetStyle(int16_t mode, const TextStyle& style) {
  const auto change = [&] { TESetStyle(mode, &style, false, fRecord.get()); };
  // Without a range only the style of the next typed characters changes, so there is nothing to
  // undo.
  if (Fields().selStart == Fields().selEnd) return change();
  Edit(kNoSeries, change);
  ShowSelection();
}

void VTeTextEditor::SetAlignment(int16_t alignment) {
  Edit(kNoSeries, [&] { Fields().just = alignment; });
}

// --- Menus ---

// Styles come along, from other such texts too.
bool VTeTextEditor::Paste() {
  constexpr OSType kStyled = "ZvHE"_4;
  // The richer form first; plain text is tried only if it is missing or damaged.
  if (const auto styled = ReadStyledText(TextOnClipboard(kStyled)))
    return ReplaceSelection(*styled);
  const std::string text = TextOnClipboard("TEXT"_4);
  // Styles that are missing or unsound come back empty, and the text then takes the style at the
  // caret.
  return !text.empty() && ReplaceSelection({text, ReadStyles(TextOnClipboard("styl"_4))});
}

int32_t VTeTextEditor::GetEditBits() const {
  const TERec& fields = Fields();
  const bool hasRange = fields.selEnd > fields.selStart, mayChange = !fIsReadOnly;
  // Also true of an empty text, where nothing is left to select.
  const bool isWhole = fields.selEnd - fields.selStart == fields.teLength;
  const auto bit = [](EditCommand command, bool isPossible) {
    return isPossible ? int32_t{EditBit(command)} : 0;
  };
  return bit(kEditUndo, mayChange && fSteps.CanUndo()) |
         bit(kEditRedo, mayChange && fSteps.CanRedo()) | bit(kEditCut, hasRange && mayChange) |
         bit(kEditCopy, hasRange) | bit(kEditClear, hasRange && mayChange) |
         bit(kEditPaste, mayChange && MayPaste({"TEXT"_4})) | bit(kEditSelectAll, !isWhole);
}

VCommand* VTeTextEditor::FindCommand(int32_t number) {
  const bool isEdit = number >= kEditUndo && number <= kEditSelectAll;
  const bool isStyle = number >= kFontCommand && number <= kPlainCommand;
  const bool isSize = number > kFirstSize && number <= kLastSize;
  if (!isEdit && !isStyle && !isSize) return nullptr;
  // Made at the first request and kept, since the values that PublishStyle sets and
  // SetStyleByCommand reads live in it.
  std::unique_ptr<VCommand>& command = fCommands[number];
  if (!command) command = std::make_unique<VCommand>(number);
  command->SetEnabled(
      isEdit ? (GetEditBits() & EditBit(static_cast<EditCommand>(number))) != 0 : !fIsReadOnly,
      Redraw::kNone);
  return command.get();
}

void VTeTextEditor::DoCommand(int32_t command) {
  switch (command) {
    case kEditUndo: fSteps.Undo(); break;
    case kEditRedo: fSteps.Redo(); break;
    case kEditCopy:
    case kEditCut:
      TECopy(fRecord.get());
      // TECopy has to come first, as this removes the selection.
      if (command == kEditCut) ReplaceSelection({});
      break;
    case kEditPaste: Paste(); break;
    case kEditClear: ReplaceSelection({}); break;
    case kEditSelectAll: SetSelection(0, Fields().teLength); break;
    default: SetStyleByCommand(command); break;
  }
}

// The menu marks what all of the selection has.
void VTeTextEditor::PublishStyle() {
  int16_t common = kTEAll;
  TextStyle style;
  // Takes the bits out of common whose attribute differs within the selection, and the marks below
  // go by those left.
  TEContinuousStyle(&common, &style, fRecord.get());
  const auto show = [this](int32_t command, int32_t value) {
    FindCommand(command)->SetLong(nullptr, value, Redraw::kNone);
  };
  for (const int32_t command : {kBoldCommand, kItalicCommand, kUnderlineCommand})
    show(command, (common & kTEFace) && (style.face & FaceOf(command)));
  // Sizes marked at an earlier call lose their mark before the present one gets its own.
  for (const auto& [number, command] : fCommands)
    if (number > kFirstSize) command->SetLong(nullptr, 0, Redraw::kNone);
  if ((common & kTESize) && style.size > 0 && style.size < kLastSize - kFirstSize)
    show(kFirstSize + style.size, 1);
  VCommand& font = *FindCommand(kFontCommand);
  VStr<255> name;
  if (common & kTEFont) {
    PStr<255> known;
    GetFontName(style.font, known.bytes);
    name.FromPString(known);
  }
  font.SetValue(name, Redraw::kNone);
  show(kColourCommand, LongFromRGB(style.color));
  if (!(common & kTEColor)) FindCommand(kColourCommand)->SetNull(nullptr, Redraw::kNone);
}

void VTeTextEditor::SetStyleByCommand(int32_t command) {
  TextStyle style;
  if (command == kFontCommand) {
    VStr<255> name;
    PStr<255> font;
    FindCommand(command)->GetValueInto(name);
    name.ToPString(font);
    GetFNum(font, &style.font);
    SetStyle(kTEFont, style);
  } else if (command == kColourCommand) {
    style.color = RGBFromLong(FindCommand(command)->GetLong());
    SetStyle(kTEColor, style);
  } else if (command > kFirstSize) {
    // Command 612 gives size 12.
    style.size = static_cast<int16_t>(command - kFirstSize);
    SetStyle(kTESize, style);
  } else if (command == kPlainCommand) {
    // Without toggling, the face of a fresh TextStyle replaces whatever was there.
    SetStyle(kTEFace, style);
  } else {
    style.face = FaceOf(command);
    // TextEdit removes the face if the whole selection has it and adds it otherwise.
    SetStyle(kTEFace | kTEToggleFaces, style);
  }
}

}  // namespace zv
