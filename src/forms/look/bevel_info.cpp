/*
 * Reads the ";"-separated title of a bevel button into fields, tells which part of the button a
 * point hits, and lays out picture and title inside `content`. The constructor fills the fields;
 * Place then derives the rectangles of the picture and the title from them and, for the frameless
 * kind with a menu, moves the arrow. `content` and `arrow` have to be set before Place runs, and
 * `bounds` and `arrow` before HitPart, since neither works them out from the object.
 * ParamStringMerger handles the same kind of string, but part by part and without building a
 * block.
 */
#include "forms/look/bevel_info.h"

#include <algorithm>

#include "forms/look/format_parts.h"
#include "forms/look/look_context.h"
#include "lang/interp/values/string_list_reference.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int32_t kFrames = 4;  // of the picture, one below the other

enum TitlePlace : int16_t {
  kBeforePicture = 1,
  kAbovePicture = 2,
  kBehindPicture = 3,
  kOnPicture = 5
};

struct Extent {
  int32_t width = 0, height = 0;
};

Rect RectAt(int32_t left, int32_t top, const Extent& size) {
  return {static_cast<int16_t>(top), static_cast<int16_t>(left),
          static_cast<int16_t>(top + size.height), static_cast<int16_t>(left + size.width)};
}

// Two backslashes are one; a single one ends the line.
std::string LinesOf(PView title, bool& hasSeveral) {
  std::string lines;
  for (size_t i = 0; i < title.size(); ++i) {
    // A backslash byte counts only where IsSingleByteAt accepts it, so a two-byte character that
    // contains one stays whole. `A\\B\C` becomes `A\B`, a carriage return and `C`.
    const bool isMark = title[i] == '\\' && IsSingleByteAt(title, i);
    const bool isDouble = isMark && i + 1 < title.size() && title[i + 1] == '\\';
    lines += isMark && !isDouble ? '\r' : title[i];
    hasSeveral |= isMark && !isDouble;
    i += isDouble;
  }
  return lines;
}

}  // namespace

VI_BevelInfoBlock::VI_BevelInfoBlock(PView format)
    : title(GetFormatPart(format, 1)),
      picture(GetFormatPart(format, 2)),
      background(GetFormatPart(format, 3)) {
  constexpr int32_t kPartsOfAll = 11;
  const int32_t count = CountFormatParts(format);
  const auto read = [&](int32_t part, auto& value) {
    // A part past the end of the string leaves its field at the default, so a short title keeps
    // margins of 10 and kPlainBevel.
    if (part <= count)
      value =
          static_cast<std::remove_reference_t<decltype(value)>>(GetFormatPartNumber(format, part));
  };
  read(4, titlePosition);
  read(5, showsTitle);
  read(6, showsPicture);
  read(7, kind);
  read(8, marginH);
  read(9, marginV);
  read(10, pressOffset);
  read(11, menu);
  read(12, underlinesPressed);
  isComplete = count >= kPartsOfAll;
}

bool VI_BevelInfoBlock::IsUsable() const {
  constexpr int16_t kShownOnly[] = {
      kStretchedBackground, kTiledBackground, kGroupBevel, 2000, 2002, 2011};
  return std::ranges::find(kShownOnly, kind) == std::end(kShownOnly);
}

int16_t VI_BevelInfoBlock::HitPart(Point where) const {
  if (menu == kNoBevelMenu) return PtInRect(where, &bounds) ? 1 : 0;
  if (menu != kMenuOnArrow) return 2;
  constexpr int kNarrow = 10, kGrip = 2;
  Rect area = arrow;
  // A narrow arrow is hard to hit, so one up to 10 wide gets 2 more on each side: 8 becomes 12.
  // The copy grows, not `arrow` itself.
  if (area.right - area.left <= kNarrow) InsetRect(&area, -kGrip, -kGrip);
  return PtInRect(where, &area) ? 2 : 0;
}

void VI_BevelInfoBlock::Place(const VIObj& object, const NamedPicture& shown) {
  constexpr int32_t kGap = 2, kRoom = 32767;
  Extent image, words;
  if (shown) image = {shown.width, shown.height / kFrames};
  // LinesOf sets the flag but doesn't clear it, so without this a second call would keep the
  // answer for the previous title.
  hasSeveralLines = false;
  text = LinesOf(title.View().starts_with(':') ? ResolveStringListReference(title) : title,
                 hasSeveralLines);
  const bool hasTitle = showsTitle && !text.empty();
  if (hasTitle) {
    VText styled;
    styled.SetChars(text, kMacCharSet, object.IntlMgr());
    MeasureStyledTextInRect(nullptr, styled, VRect(0, 0, kRoom, kRoom),
                            {.singleLine = !hasSeveralLines}, words.width, words.height);
    words.width += kGap;
  }

  const auto middle = [](int16_t from, int16_t to, int32_t size) { return (from + to - size) / 2; };
  const int32_t middleH = middle(content.left, content.right, image.width);
  const int32_t middleV = middle(content.top, content.bottom, image.height);
  const int32_t titleH = middle(content.left, content.right, words.width);
  const int32_t titleV = middle(content.top, content.bottom, words.height);
  const int32_t stacked = middle(content.top, content.bottom, image.height + kGap + words.height);
  const bool standsAlone = !shown && kind != kListHeaderBevel;
  pictureRect = RectAt(middleH, middleV, image);
  titleRect = {};
  if (hasTitle) {
    // The sign of titlePosition plays no part. Without a picture the title is centred, except in
    // list headers, which keep the place they name.
    switch (standsAlone ? int16_t{kOnPicture} : std::abs(titlePosition)) {
      case kBeforePicture: {
        const int32_t left = content.right - image.width;
        const int32_t start = left - kGap - words.width;
        pictureRect = RectAt(left, middleV, image);
        titleRect = RectAt(start < 0 ? content.left : start, titleV, words);
        break;
      }
      case kAbovePicture:
        titleRect = RectAt(titleH, stacked, words);
        pictureRect = RectAt(middleH, stacked + words.height + kGap, image);
        break;
      case kBehindPicture:
        pictureRect = RectAt(content.left, middleV, image);
        titleRect = RectAt(content.left + image.width + kGap, titleV, words);
        break;
      case kOnPicture: titleRect = RectAt(titleH, titleV, words); break;
      // 0 and other unlisted numbers put the title below the picture, both centred as one stack.
      // With content from 0 to 60, a frame 16 high and a title 12 high, the picture starts at (60
      // - 30) / 2 = 15 and the title at 33.
      default:
        pictureRect = RectAt(middleH, stacked, image);
        titleRect = RectAt(titleH, stacked + image.height + kGap, words);
    }
    // The words were measured in almost unlimited room, so their rectangle can be larger than the
    // content and is cut to it here.
    SectRect(&titleRect, &content, &titleRect);
  }
  if (kind != kFramelessBevel || menu == kNoBevelMenu) return;
  constexpr int16_t kAside = 4;
  OffsetRect(&pictureRect, -kAside, 0);
  // This needs the picture's shifted place: the arrow's left edge meets the picture's right edge,
  // and their bottoms agree. The offset starts from where the arrow is now, so repeating Place
  // with the same content doesn't make it wander.
  OffsetRect(&arrow, pictureRect.right - arrow.left, pictureRect.bottom - arrow.bottom);
}

PStr<255> ParamStringMerger(PView stored, PView changes) {
  if (changes.empty()) return {};
  std::string merged;
  // The larger count keeps the tail of the longer string. Stored `A;B;C` with changes `;X` gives
  // `A;X;C`; an empty part can't clear a stored one.
  const int32_t count = std::max(CountFormatParts(stored), CountFormatParts(changes));
  for (int32_t part = 1; part <= count; ++part) {
    const PStr<255> changed = GetFormatPart(changes, part);
    if (part > 1) merged += ';';
    merged += (changed.IsEmpty() ? GetFormatPart(stored, part) : changed).View();
  }
  return merged;
}

}  // namespace zv
