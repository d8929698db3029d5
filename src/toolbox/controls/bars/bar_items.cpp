/*
 * Builds the controls of a bar from resources. AddBarItems reads pairs of kind and id, offers each
 * to the caller first and then looks the kind up in kKinds, which names the type of the record and
 * the function that makes the control. These functions read the record by fixed offsets through
 * ControlRecord, where missing bytes count as zeros, and give the control to the bar as its
 * parent. A short or absent record therefore still yields a control, with defaults.
 */
#include "toolbox/controls/bars/bar_items.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "platform/base/text_memory.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/basic/check_box.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/basic/drop_down.h"
#include "toolbox/controls/basic/menu_button.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/basic/small_controls.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/system/files/resource_file.h"
#include "toolbox/system/host/fonts.h"
#include "toolbox/views/frames/command.h"

namespace zv {
namespace {

// Each begins with its command, place and size. Beyond its end there are zeros.
class ControlRecord {
 public:
  ControlRecord(VResourceFile& from, ResType type, int16_t id)
      : file(from), fBytes(ReadBarResource(from, type, id)) {}

  VResourceFile& file;

  // A new reader for each call, so fields can be read in any order without disturbing one another.
  ByteReader At(size_t offset) const {
    ByteReader reader(fBytes);
    reader.Skip(offset);
    return reader;
  }
  int32_t Command() const { return At(0).S32(); }
  VRect Bounds() const {
    constexpr int32_t kWidthOfMissing = 60, kHeightOfMissing = 20, kLargest = 4000;
    // Width and height follow the command of 4 bytes and the place of 8. The place isn't used; the
    // bounds begin at 0, 0.
    ByteReader size = At(12);
    const int32_t width = std::clamp(size.S32(), 0, kLargest),
                  height = std::clamp(size.S32(), 0, kLargest);
    // Only an absent record gets the substitute size. One that is there with a width of 0 keeps
    // it, which MakeChooser relies on.
    return fBytes.empty() ? VRect(0, 0, kWidthOfMissing, kHeightOfMissing)
                          : VRect(0, 0, width, height);
  }
  VStr<63> Text(size_t offset) const { return ReadBarText(file, At(offset).PString()); }
  std::shared_ptr<const VIcon> Icon(int16_t id) const {
    return id == 0 ? nullptr : std::make_shared<VIcon>(&file, id);
  }
  bool HasFlag(size_t offset, uint8_t flag) const { return At(offset).U8() & flag; }

 private:
  const std::string fBytes;
};

// What the record says of the size is the least.
void Widen(VFrame& control, const VRect& least) {
  control.SetSize(std::max(control.GetWidth(), least.GetWidth()),
                  std::max(control.GetHeight(), least.GetHeight()), Redraw::kLater);
}

VFrame* MakeButton(VView& bar, const ControlRecord& record) {
  constexpr size_t kTitle = 20, kIcon = 52, kFlags = 56;
  enum Flag : uint8_t { kRepeats = 0x80, kToggles = 0x40, kSmall = 0x20, kPlain = 0x10, kSet = 8 };
  const int16_t icon = record.At(kIcon).S16();
  ButtonIcons icons{.normal = nullptr};
  // With this flag the id names a list of four icons, for normal, on, mixed and disabled in this
  // order; without it, the one normal icon. An id of 0 leaves its icon null.
  if (record.HasFlag(kFlags, kSet)) {
    const std::string set = ReadBarResource(record.file, "XIC#"_4, icon);
    ByteReader ids(set);
    for (auto* each : {&icons.normal, &icons.on, &icons.mixed, &icons.disabled})
      *each = record.Icon(ids.S16());
  } else {
    icons.normal = record.Icon(icon);
  }
  auto* button = new VPushButton(&bar, record.Command(), record.Text(kTitle), std::move(icons));
  if (record.HasFlag(kFlags, kRepeats)) button->SetKind(VPushButton::Kind::kRepeats);
  // Comes second, so a button with both flags is set to toggle.
  if (record.HasFlag(kFlags, kToggles)) button->SetKind(VPushButton::Kind::kToggles);
  button->SetSmallTitle(record.HasFlag(kFlags, kSmall));
  button->SetIconOnly(record.HasFlag(kFlags, kPlain));
  button->SetRollover(true);
  Widen(*button, record.Bounds());
  return button;
}

VFrame* MakeMenuButton(VView& bar, const ControlRecord& record) {
  const int32_t command = record.Command();
  ByteReader menu = record.At(56);
  const ResType kind = menu.U32();
  const int16_t id = menu.S16();
  // Runs later than this function, when the record no longer exists. So it holds copies of the
  // numbers and a reference to the file itself, not to the record; bar and file must live as long
  // as the menu can be filled.
  const auto fill = [&bar, &file = record.file, command, kind, id](VTextMenu& items) {
    // Sent before any item is added, so that whoever handles it can still act on what the menu is
    // going to show.
    bar.HandleMessage(&bar, kBarMenuOpens, 0);
    const VTextMenu::Item item{.command = command};
    if (kind == "TEXT"_4) items.Load(file, id);
    if (kind == "HCOL"_4) items.AddValues(VTextMenu::Values::kColours, item);
    if (kind == "HPAT"_4) items.AddValues(VTextMenu::Values::kPatterns, item);
    if (kind == "FONT"_4 || kind == "FNTT"_4) items.AddValues(VTextMenu::Values::kFonts, item);
  };
  auto* button = new VMenuButton(&bar, command, record.Text(20), fill);
  button->SetRollover(true);
  return button;
}

VFrame* MakeCheckBox(VView& bar, const ControlRecord& record) {
  constexpr uint8_t kThreeStates = 0x80;
  auto* box = new VCheckBox(&bar, record.Command(), record.Text(20));
  box->SetThreeStates(record.HasFlag(54, kThreeStates));
  Widen(*box, record.Bounds());
  return box;
}

NumberKind NumbersOf(int16_t code) {
  // Known codes are negative and reach down to kPositiveReal. Zero, positive and lower ones give
  // kNone, which keeps the cast within the enumeration.
  const bool isKnown = code < 0 && code >= static_cast<int16_t>(NumberKind::kPositiveReal);
  return isKnown ? static_cast<NumberKind>(code) : NumberKind::kNone;
}

VFrame* MakeEditBox(VView& bar, const ControlRecord& record) {
  const VRect bounds = record.Bounds();
  auto* box = new VEditBox(&bar, record.Command(), &bounds);
  box->SetNumberKind(NumbersOf(record.At(54).S16()));
  return box;
}

VFrame* MakeTextBox(VView& bar, const ControlRecord& record) {
  const VRect bounds = record.Bounds();
  return new VTextBox(&bar, record.Command(), record.At(22).S16(), &bounds);
}

std::shared_ptr<VArrayString> ReadChoices(const ControlRecord& record, ResType kind) {
  constexpr size_t kCount = 64, kFirst = 68, kSlot = 66;
  if (kind == "FONT"_4 || kind == "FNTT"_4)
    return std::make_shared<VArrayString>(VSystem::GetFontDisplayNames());
  auto choices = std::make_shared<VArrayString>();
  VResourceFile& file = record.file;
  ByteReader entries = record.At(kFirst);
  // Read with a reader of its own, so entries still stands before the first slot when the last
  // branch needs it.
  const PView first = record.At(kFirst).PStringSlot(kSlot);
  if (kind == "STR#"_4) {
    const VStr<63> name(first);
    // The first entry holds either a number or a name: "128" means the list with that id, while a
    // text that gives 0 is looked up by name.
    const auto number = static_cast<int16_t>(name.GetLong());
    file.AppendStringList(number != 0 ? number : file.GetIDByName(kind, name), *choices);
  } else if (kind == "RES#"_4) {
    ByteReader type(first);
    // Here the first entry begins with a resource type, and the names of its resources are the
    // choices. Without them the list stays empty.
    if (auto names = file.GetNames(type.U32())) return names;
  } else {
    for (int count = record.At(kCount).S16(); count > 0 && entries.Ok(); --count) {
      const PView entry = entries.PStringSlot(kSlot);
      // Asked again after the slot was read, so one that is cut off adds no choice even if the
      // count promised it.
      if (entries.Ok()) choices->AppendString(ReadBarText(file, entry));
    }
  }
  return choices;
}

// 9 before 10.
std::shared_ptr<VArrayString> SortedAsNumbers(const VArrayString& choices) {
  std::vector<int32_t> order(static_cast<size_t>(choices.GetCount()));
  // Rows count from 1, as GetReal and GetAt expect them. For the choices 10 and 9 the order
  // becomes 2, 1. The sort is stable, so equal numbers stay as they were stored.
  std::iota(order.begin(), order.end(), 1);
  std::ranges::stable_sort(order, {}, [&](int32_t row) { return choices.GetReal(row); });
  auto sorted = std::make_shared<VArrayString>();
  for (const int32_t row : order) sorted->AppendString(*choices.GetAt(row));
  return sorted;
}

VFrame* MakeDropDown(VView& bar, const ControlRecord& record) {
  enum Flag : uint8_t { kTyped = 0x80, kSorted = 0x10 };
  constexpr size_t kNumbers = 56, kKind = 58, kRows = 62, kFlags = 63;
  const VRect bounds = record.Bounds();
  const ResType kind = record.At(kKind).U32();
  auto* list = new VTextDropDown(&bar, record.Command(), record.HasFlag(kFlags, kTyped), &bounds);
  list->SetNumberKind(NumbersOf(record.At(kNumbers).S16()));
  // 0 leaves the list its own number of rows.
  if (const uint8_t rows = record.At(kRows).U8()) list->SetVisibleRows(rows);
  list->SetShowsFonts(kind == "FONT"_4 || kind == "FNTT"_4);
  VCommand* const command = list->GetCommand();
  // The choices belong to the command, so a second list neither reads them again nor sorts or
  // replaces those that the first one set.
  if (!command || command->GetChoices()) return list;  // two lists of one command offer the same
  std::shared_ptr<VArrayString> choices = ReadChoices(record, kind);
  if (record.HasFlag(kFlags, kSorted)) {
    if (kind == "LONG"_4 || kind == "REAL"_4)
      choices = SortedAsNumbers(*choices);
    else
      choices->Sort();
  }
  command->SetChoices(choices);
  VText first;
  if (command->GetValue()) command->GetValueInto(first);
  // A value that the command already has stays. Otherwise the first choice, after sorting, becomes
  // its value, so the list doesn't begin blank.
  if (!first.IsEmpty() || choices->GetCount() == 0) return list;
  choices->CopyTo(first, 1);
  command->CopyValueFrom(nullptr, first, Redraw::kLater);
  return list;
}

VFrame* MakeIconControl(VView& bar, const ControlRecord& record) {
  std::vector<VIconControl::ValueIcon> icons;
  ByteReader pairs = record.At(54);
  for (int count = pairs.S16(); count > 0 && pairs.Ok(); --count) {
    const int16_t value = pairs.S16(), icon = pairs.S16();
    // A pair that is cut off is dropped, and so is one without an icon. Each other value gets the
    // icon stored behind it.
    if (pairs.Ok() && icon != 0) icons.push_back({value, record.Icon(icon)});
  }
  auto* control = new VIconControl(&bar, record.Command(), std::move(icons), record.Text(22));
  Widen(*control, record.Bounds());
  return control;
}

VFrame* MakeKeyListener(VView& bar, const ControlRecord& record) {
  constexpr int32_t kCapsLock = -900, kClear = -899;
  const int32_t watched = record.Command();
  // The first field of the record is compared with two special numbers to find the key; here it
  // isn't passed on as a command.
  const auto key = watched == kCapsLock ? VKeyListener::Key::kCapsLock
                   : watched == kClear  ? VKeyListener::Key::kClear
                                        : VKeyListener::Key::kNone;
  auto* listener = new VKeyListener(&bar, key, record.Text(22));
  Widen(*listener, record.Bounds());
  return listener;
}

// Without a width there is as much room for the value as for the icon.
template <class Chooser>
VFrame* MakeChooser(VView& bar, const ControlRecord& record) {
  constexpr int32_t kMargins = 12;
  VRect bounds = record.Bounds();
  const std::shared_ptr<const VIcon> icon = record.Icon(record.At(22).S16());
  // An icon 16 wide gives 2 * 16 + 12 = 44. Without an icon there is nothing to measure, and the
  // width stays 0.
  if (icon && bounds.GetWidth() == 0)
    bounds = VRect(0, 0, 2 * icon->GetWidth() + kMargins, bounds.GetHeight());
  auto* chooser = new Chooser(&bar, record.Command(), &bounds);
  if (icon) chooser->SetIcon(icon);
  return chooser;
}

VFrame* MakeLineChooser(VView& bar, const ControlRecord& record) {
  auto* chooser = static_cast<VControl*>(MakeChooser<VLineWidthChooser>(bar, record));
  VCommand* const command = chooser->GetCommand();
  // Gives a command without a value a line width of 1; one that has been set already is kept.
  if (command && !command->GetValue()) command->SetLong(nullptr, 1, Redraw::kLater);
  return chooser;
}

// Kind and type of record differ for the pattern and line choosers, which share the form of the
// colour chooser. A new kind of control needs a line here and a function that reads its record.
constexpr struct {
  ResType kind, record;
  VFrame* (*make)(VView& bar, const ControlRecord& record);
} kKinds[] = {
    {"XBUT"_4, "XBUT"_4, MakeButton},
    {"XMBU"_4, "XMBU"_4, MakeMenuButton},
    {"XCHK"_4, "XCHK"_4, MakeCheckBox},
    {"XEDT"_4, "XEDT"_4, MakeEditBox},
    {"XTXT"_4, "XTXT"_4, MakeTextBox},
    {"XDRP"_4, "XDRP"_4, MakeDropDown},
    {"XICO"_4, "XICO"_4, MakeIconControl},
    {"XKLI"_4, "XKLI"_4, MakeKeyListener},
    {"XCCH"_4, "XCCH"_4, MakeChooser<VColorChooser>},
    {"XPCH"_4, "XCCH"_4, MakeChooser<VPatternChooser>},
    {"XLCH"_4, "XCCH"_4, MakeLineChooser},
};

}  // namespace

std::string ReadBarResource(VResourceFile& file, ResType type, int16_t id) {
  const Handle stored = file.GetResource(type, id);
  if (!stored) return {};
  // Copied before the resource is released, so the caller's bytes don't depend on the handle. An
  // absent resource gives an empty string, by which ControlRecord knows it.
  std::string bytes(BytesOfHandle(stored));
  file.ReleaseResource(stored);
  return bytes;
}

VStr<63> ReadBarText(VResourceFile& file, PView reference) {
  VStr<63> text;
  file.GetStringByRef(text, reference);
  return text;
}

void AddBarItems(VView& bar, VResourceFile& file, ByteReader& items, const TakesBarItem& takes) {
  int16_t group = 0;
  for (int count = items.S16(); count > 0; --count) {
    const ResType kind = items.U32();
    const int16_t id = items.S16();
    if (!items.Ok()) break;
    // A group covers the buttons that follow it directly. After XGRP 500, XBUT, XBUT, XSPC, XBUT
    // the first two buttons get 500 and the last one none.
    if (kind != "XBUT"_4) group = 0;
    // Asked before the built-in kinds, so the caller can replace one of them. The group has
    // already been ended above, even by an item that the caller takes.
    if (takes(kind, id)) continue;
    if (kind == "XGRP"_4) group = id;
    if (kind == "XSPC"_4 || kind == "XTSP"_4) new VSpace(&bar, kind == "XSPC"_4);
    const auto* made = std::ranges::find(kKinds, kind, [](const auto& each) { return each.kind; });
    // Groups and spaces end here too, as they have no line in the table; so does a kind that
    // nobody knows, without stopping the items behind it.
    if (made == std::end(kKinds)) continue;
    // The record lives only for this call, so a control must copy whatever it needs from it later.
    VFrame* const control = made->make(bar, ControlRecord(file, made->record, id));
    // The cast holds because the group is 0 for every kind but XBUT, and MakeButton creates a
    // VPushButton.
    if (group != 0) static_cast<VPushButton*>(control)->SetGroupCommand(group);
  }
}

}  // namespace zv
