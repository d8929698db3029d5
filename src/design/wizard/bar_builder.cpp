/*
 * Turns a bar's button numbers into layout objects. The constructor makes a Part for each button,
 * gap or ornament, built from the origin, evens out the widths of a column and measures the
 * result. Place then cuts off what has no room, moves the rest to its final spot and hands it
 * over. Lengths run along the bar and depths across it; gaps and ornaments count as length 0
 * throughout. What must be stored with a button goes to the FormMaker's needs under the object's
 * key.
 */
#include "design/wizard/bar_builder.h"

#include <algorithm>
#include <string>

#include "forms/look/format_parts.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/records/standard_action.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr int kTitledHeight = 20, kNarrowestTitled = 74, kAroundTitle = 22;
constexpr int kNarrowestOfColumn = 60;
constexpr uint64_t kClicks = 16;

// Which part of the free room lies before the buttons: all of it, half of it, or none.
int32_t FreeRoomBefore(int16_t position, int32_t room) {
  // Indexed by position - 1, so position must be 1 to 12. Positions run clockwise, so the triples
  // for the bottom and left are reversed: 7, below at the right, has 2 halves and all the room
  // before it; 9, below at the left, has none.
  constexpr int32_t kHalves[] = {0, 1, 2, 0, 1, 2, 2, 1, 0, 2, 1, 0};
  return room * kHalves[position - 1] / 2;
}

}  // namespace

// Leaves fParts empty, and so IsEmpty true, for forms on paper, bars without a side and families
// that can't be loaded.
BarBuilder::BarBuilder(FormMaker& maker, const ButtonBar& bar, bool hasSeveralPages)
    : fMaker(maker), fBar(bar) {
  if (maker.Sample().IsOnPaper() || fBar.Side() == BarSide::kNone) return;
  fFamily = LoadButtonFamily(fBar.family);
  if (!fFamily) return;
  int16_t last = 0;
  for (const ButtonBar::Button& button : fBar.buttons) {
    const bool turnsPages =
        button.action == kNextPageButton || button.action == kPreviousPageButton;
    // Only kept buttons set last, so gaps around a dropped page button count as neighbours: gap,
    // next page, gap leaves one gap on a form of one page.
    const bool isSecondGap = button.action == kButtonGap && last == kButtonGap;
    if ((turnsPages && !hasSeveralPages) || isSecondGap) continue;
    last = button.action;
    Part part = MakePart(*fFamily, button);
    if (part.isGap || !part.objects.empty()) fParts.push_back(std::move(part));
  }
  // Must come before Measure, which reads the widths set here.
  if (!fBar.IsHorizontal()) MakeColumn();
  Measure();
}

// --- One button ---

BarBuilder::Part BarBuilder::MakePart(const AButtonFamily& family,
                                      const ButtonBar::Button& button) {
  Part part{.isGap = button.action == kButtonGap};
  const AButtonFamily::Entry* entry = family.Find(button.action);
  if (part.isGap && !entry) return part;
  if (entry && entry->kind == ButtonKind::kOrnament) {
    // In a row, the text may name another picture. An empty text gives 0, and then the entry's own
    // picture is used, as in columns.
    const int16_t ofRow = static_cast<int16_t>(std::atoi(std::string(entry->text.View()).c_str()));
    auto picture = fMaker.MakePicture(fBar.IsHorizontal() && ofRow ? ofRow : entry->picture);
    part.isGap = false;
    part.isOrnament = true;
    if (picture) part.objects.push_back(std::move(picture));
    part.bounds = BoundsOfObjects(part.objects);
    return part;
  }
  const AButtonAction* action = FindButtonAction(button.action);
  if (!action) return part;
  // A label that is set but empty still wins over the family's: a picture then stands without a
  // name, while a titled button falls back to the action's name.
  const PStr<63> label = button.label ? *button.label : entry ? entry->label : action->name;
  switch (entry ? entry->kind : ButtonKind::kTitled) {
    case ButtonKind::kPicture:
    case ButtonKind::kHighlightPicture: AddPicture(part, *entry, label, *action); break;
    case ButtonKind::kPictureButton:
    case ButtonKind::kBevel: AddPictured(part, *entry, label, *action); break;
    default: AddTitled(part, label.IsEmpty() ? action->name : label, *action); break;
  }
  part.bounds = BoundsOfObjects(part.objects);
  return part;
}

std::unique_ptr<VarObject> BarBuilder::NewButton(DisplayType type, const AButtonAction& action) {
  auto button = std::make_unique<VarObject>();
  button->displayType = type;
  button->valueType = kLongintField;
  button->eventMask = kClicks;
  button->script = 0;
  button->name = action.objectName;
  button->standardAction = action.standardAction;
  button->shortcut = action.shortcut;
  button->takesFocus = button->isTabStop = false;
  ButtonNeed need{.object = button->key, .method = fMaker.MethodOf(action)};
  if (!action.tip.IsEmpty()) {
    need.tipName = action.name;
    need.tip = action.tip.View();
  }
  if (!need.method.empty() || !need.tip.empty()) fMaker.Needs().push_back(std::move(need));
  return button;
}

void BarBuilder::AddTitled(Part& part, PView label, const AButtonAction& action) {
  const bool isDefault = action.standardAction == kAcceptAction;
  auto button = NewButton(isDefault ? kDefaultButtonDisplay : kButtonDisplay, action);
  button->text = fFamily->text;
  button->look = fFamily->look;
  button->lookVariant = fFamily->border;
  button->format = label;
  const StyleElement style{
      .font = fFamily->text.font, .size = fFamily->text.size, .face = fFamily->text.face};
  const TextExtent extent = MeasureText(label, &style);
  // Above 0 only for titled buttons, which is how MakeColumn tells them apart. A text 40 wide
  // gives 62 here but a button of 74; one 100 wide gives 122 for both; a single character gets a
  // button of 30.
  part.titleWidth = extent.width + kAroundTitle;
  // A sign needs no more room than it is high.
  const int width = label.size() == 1 ? kTitledHeight + kTitledHeight / 2
                                      : std::max<int>(part.titleWidth, kNarrowestTitled);
  button->bounds = {0, 0, ClampToPort(std::max<int>(kTitledHeight, extent.height + 4)),
                    ClampToPort(width)};
  part.objects.push_back(std::move(button));
}

// The picture comes into the library when the form is stored.
void BarBuilder::NeedPicture(const LayoutObject& object, const AButtonFamily::Entry& entry,
                             const AButtonAction& action, int8_t formatPart) {
  fMaker.Needs().push_back(
      {.object = object.key,
       .pictureName = std::string(fFamily->name.View()) + " " + std::string(action.name.View()),
       .picture = entry.picture,
       .formatPart = formatPart});
}

void BarBuilder::AddPicture(Part& part, const AButtonFamily::Entry& entry, PView label,
                            const AButtonAction& action) {
  auto picture = fMaker.MakePicture(entry.picture);
  if (!picture) return AddTitled(part, label.empty() ? PView(action.name) : label, action);
  picture->isTransparent = true;
  // Copied, since the picture is moved into the part before AddName needs its frame.
  const Rect frame = picture->bounds;
  NeedPicture(*picture, entry, action);
  const bool lightsUp = entry.kind == ButtonKind::kHighlightPicture;
  auto button = NewButton(lightsUp ? kHighlightButtonDisplay : kInvisibleButtonDisplay, action);
  button->bounds = frame;
  // The picture goes in first, so that the button lies over it.
  part.objects.push_back(std::move(picture));
  part.objects.push_back(std::move(button));
  AddName(part, label, frame);
}

void BarBuilder::AddPictured(Part& part, const AButtonFamily::Entry& entry, PView label,
                             const AButtonAction& action) {
  constexpr int kLargestBevel = 32, kColumns = 1, kRows = 2;
  constexpr char kUsualBevel[] = ";;;;0;1;8;;;;", kUsualPictures[] = "1;1;;0";
  const auto picture = fMaker.MakePicture(entry.picture);
  if (!picture) return AddTitled(part, label.empty() ? PView(action.name) : label, action);
  const bool isBevel = entry.kind == ButtonKind::kBevel;
  const int8_t pictureAt = isBevel ? 2 : 3;
  auto button = NewButton(isBevel ? kBevelButtonDisplay : kPictureButtonDisplay, action);
  PStr<255> format = !entry.text.IsEmpty() ? PStr<255>(entry.text)
                     : isBevel             ? PStr<255>(kUsualBevel)
                                           : PStr<255>(kUsualPictures);
  // A bevel button carries its label in part 1 of its format and so gets no name below.
  if (isBevel) format = SetFormatPart(format, label, 1, CountFormatParts(format), {});
  button->format = SetFormatPart(format, ":" + std::to_string(entry.picture), pictureAt,
                                 CountFormatParts(format), {});
  int width = picture->bounds.right, height = picture->bounds.bottom;
  if (isBevel) {
    width = height = kLargestBevel;
  } else {  // all of its states stand in one picture
    // With 1 column and 4 rows, a picture 32 wide and 128 high makes a button of 32 by 32. A count
    // below 1 is taken as 1, which avoids dividing by zero.
    width /= std::max(GetFormatPartNumber(format, kColumns), 1);
    height /= std::max(GetFormatPartNumber(format, kRows), 1);
  }
  button->bounds = {0, 0, ClampToPort(std::max(height, 1)), ClampToPort(std::max(width, 1))};
  NeedPicture(*button, entry, action, pictureAt);
  const Rect bounds = button->bounds;
  part.objects.push_back(std::move(button));
  if (!isBevel) AddName(part, label, bounds);
}

// In the middle below the button.
void BarBuilder::AddName(Part& part, PView label, const Rect& button) {
  constexpr int kBelowPicture = 2;
  if (label.empty()) return;
  const StyleElement style{.font = fFamily->text.font,
                           .size = fFamily->text.size,
                           .face = fFamily->text.face,
                           .alignment = kJustCentre,
                           .foreColour = fFamily->text.foreColour,
                           .isTransparent = true};
  auto name = fMaker.MakeText(label, &style);
  const int width = std::max<int>(name->bounds.right, button.right);
  name->bounds.right = ClampToPort(width);
  OffsetObject(*name, 0, button.bottom + kBelowPicture);
  // Runs before the name joins the part, so only the button's own objects move. A name 50 wide
  // below a button of 32 shifts them by 9; a narrower name is widened to 32 instead.
  for (const auto& object : part.objects) OffsetObject(*object, (width - button.right) / 2, 0);
  part.objects.push_back(std::move(name));
}

// --- The bar ---

// All titled buttons of a column have the same width, and the others stand in the middle.
void BarBuilder::MakeColumn() {
  int width = kNarrowestOfColumn;
  for (const Part& part : fParts)
    if (!part.isOrnament) width = std::max<int>({width, part.titleWidth, part.bounds.right});
  for (Part& part : fParts) {
    if (part.isOrnament || part.isGap) continue;
    if (part.titleWidth) {
      part.objects.front()->bounds.right = ClampToPort(width);
    } else {
      // In a column 74 wide, a part 32 wide moves right by 21.
      OffsetObjects(part.objects, (width - part.bounds.right) / 2, 0);
    }
    part.bounds.left = 0;
    part.bounds.right = ClampToPort(width);
  }
}

int32_t BarBuilder::Length(const Part& part) const {
  if (part.isGap || part.isOrnament) return 0;
  return fBar.IsHorizontal() ? part.bounds.right - part.bounds.left
                             : part.bounds.bottom - part.bounds.top;
}

void BarBuilder::Measure() {
  int32_t length = 0, depth = 0, buttonDepth = 0;
  for (const Part& part : fParts) {
    if (part.isGap || part.isOrnament) continue;
    const bool isRow = fBar.IsHorizontal();
    // Spacing goes only between buttons: three of 74 with a spacing of 12 make 246.
    length += (length ? fFamily->spacing : 0) + Length(part);
    depth = std::max<int32_t>(depth, isRow ? part.bounds.bottom : part.bounds.right);
    // The first object is the button or its picture, without the name below, so buttonDepth can be
    // less than depth.
    const Rect& button = part.objects.front()->bounds;
    buttonDepth = std::max<int32_t>(buttonDepth, isRow ? button.bottom : button.right);
  }
  // Gaps and ornaments alone make no bar; clearing them makes IsEmpty true.
  if (length == 0) {
    fParts.clear();
    return;
  }
  const auto size = [this](int32_t along, int32_t across) {
    return fBar.IsHorizontal() ? Rect{0, 0, ClampToPort(across), ClampToPort(along)}
                               : Rect{0, 0, ClampToPort(along), ClampToPort(across)};
  };
  fExtent = {fBar.Side(), size(length, depth), size(length, buttonDepth)};
}

uint8_t BarBuilder::ResizeFlags(bool isBehindGap, bool hasGap) const {
  const int16_t position = fBar.position;
  const bool isRow = fBar.IsHorizontal();
  // Positions 3 to 7 touch the right edge and 6 to 10 the bottom, so 7, in the corner, follows
  // both.
  bool followsRight = position >= 3 && position <= 7,
       followsBottom = position >= 6 && position <= 10;
  // A gap overrides this along the bar only. In a row, buttons before it stay at the left and
  // those behind it follow the right edge, while the vertical flag still depends on the position.
  if (hasGap) (isRow ? followsRight : followsBottom) = isBehindGap;
  // The foot of a list follows its rows by itself.
  if (fMaker.Sample().IsList()) followsBottom = false;
  return static_cast<uint8_t>((followsRight ? kMovesHorizontally : 0) |
                              (followsBottom ? kMovesVertically : 0));
}

// Moves the objects out of fParts, so a second call would place none.
NewObjects BarBuilder::Place(const Rect& area, const Rect& band, int16_t& missing) {
  const bool isRow = fBar.IsHorizontal();
  const int32_t length = isRow ? area.right - area.left : area.bottom - area.top;
  // Without parts, fFamily may hold nothing and must not be read.
  const int32_t spacing = fParts.empty() ? 0 : fFamily->spacing;
  int32_t used = 0;
  size_t count = 0;
  bool hasGap = false;
  for (; count < fParts.size(); ++count) {
    const Part& part = fParts[count];
    const int32_t own = Length(part);
    if (own == 0) {
      hasGap |= part.isGap;
      continue;
    }
    const int32_t next = used + (used ? spacing : 0) + own;
    // The first button without room ends the bar, even if a shorter one follows. In a length of
    // 200, two buttons of 74 with a spacing of 12 take 160; a third would need 246 and counts as
    // missing.
    if (next > length) break;
    used = next;
  }
  missing = static_cast<int16_t>(
      std::ranges::count_if(fParts.begin() + static_cast<ptrdiff_t>(count), fParts.end(),
                            [this](const Part& part) { return Length(part) > 0; }));

  const int32_t room = length - used;
  // In that example 40 are left. At position 7 they lie before the first button, so the two stand
  // at 40 and 126. With a gap between the buttons they stand at 0 and 126.
  int32_t at = hasGap ? 0 : FreeRoomBefore(fBar.position, room);
  bool isFirst = true, isBehindGap = false;
  NewObjects placed;
  for (size_t i = 0; i < count; ++i) {
    Part& part = fParts[i];
    if (part.isGap) {
      // The first gap takes all the free room; later ones add nothing.
      if (!isBehindGap) at += room;
      isBehindGap = true;
      continue;
    }
    if (part.isOrnament) {
      for (const auto& object : part.objects) {
        if (band.right > band.left) object->bounds = band;
        object->resizeFlags = isRow ? kGrowsHorizontally : kGrowsVertically;
      }
      NewObjects behind = std::move(part.objects);
      // An ornament goes before all that is placed so far, so that buttons lie over it even if
      // they precede it in the bar.
      AppendObjects(behind, std::move(placed));
      placed = std::move(behind);
      continue;
    }
    if (!isFirst) at += spacing;
    isFirst = false;
    const uint8_t flags = ResizeFlags(isBehindGap, hasGap);
    for (const auto& object : part.objects) object->resizeFlags = flags;
    isRow ? OffsetObjects(part.objects, area.left + at, area.top)
          : OffsetObjects(part.objects, area.left, area.top + at);
    at += Length(part);
    AppendObjects(placed, std::move(part.objects));
  }
  return placed;
}

}  // namespace zv
