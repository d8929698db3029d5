/*
 * Lists the text styles and lets the font, size and faces of each be set, in one column per
 * platform. ShowDetails reads the selected style into fShown and fills the fields; TakeDetail lays
 * the fields over a copy of fShown and stores the columns that differ. The names of the dialog's
 * objects are put together from the ending of their column, so the same loops serve all columns. A
 * stored style is the plain bytes of a StyleSheetEntry, on which the copying and comparing of
 * memory here relies.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <string>

#include "data/assets/style_sheets.h"
#include "design/common/font_names.h"
#include "design/common/stored_layouts.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_changes.h"
#include "design/toolkit/toolkit_pages.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr char kSample[] = "bat_styles_sample";

// A column of the page.
struct Column {
  // Also the index of the column's font in StyleSheetEntry::fonts.
  StylePlatform platform;
  std::string_view end;  // of the names of its objects
  TextList names;
};
constexpr Column kColumns[] = {{kHere, "Mac", kFontOfSystemTexts},
                               {kWindows, "W2K", kFontOfWindowsTexts},
                               {kWindowsXP, "WXP", kFontOfWindowsTexts}};
constexpr struct {
  std::string_view end;
  uint8_t face;
} kFaces[] = {{"Bold", kFaceBold}, {"Italic", kFaceItalic}, {"Underline", kFaceUnderline}};

// The column "Mac" with the face "Bold" gives "bat_styles_cbMacBold". The whole has to fit 31
// characters; the longest, with "Underline", has 25.
PStr<31> NameOf(std::string_view beginning, std::string_view end, std::string_view face = {}) {
  return std::string(beginning) + std::string(end) + std::string(face);
}
PStr<31> FontList(const Column& column) { return NameOf("_bat_styles_font_", column.end); }
PStr<31> SizeList(const Column& column) { return NameOf("_bat_styles_size_", column.end); }
PStr<31> FaceBox(const Column& column, std::string_view face) {
  return NameOf("bat_styles_cb", column.end, face);
}

StyleSheetEntry ReadStyle(const std::string& bytes) {
  StyleSheetEntry style{};
  // An entry shorter than the structure leaves the rest zero, and of a longer one the surplus is
  // ignored.
  std::memcpy(&style, bytes.data(), std::min(bytes.size(), sizeof style));
  return style;
}

// The two first names of the column stand for fonts that each desktop has.
std::string NameOfFont(const StoredStyleFont& font, TextList names) {
  constexpr size_t kLongest = 63;
  const auto* characters = reinterpret_cast<const char*>(font.name.data()) + 1;
  // The first byte is either a mark or the length of the name that follows it. Both ways of
  // reading a name stop at 63 characters.
  switch (font.name[0]) {
    case kSystemFontMark: return TextOf(names[1]);
    case kApplicationFontMark: return TextOf(names[2]);
    case kZeroEndedName: return {characters, strnlen(characters, kLongest)};
    default: return {characters, std::min<size_t>(font.name[0], kLongest)};
  }
}

void SetFont(StoredStyleFont& font, std::string_view name, TextList names) {
  // The old name is cleared completely, so that no rest of a longer one remains behind the new and
  // makes equal fonts differ when their bytes are compared.
  font.name = {};
  font.number = 0;
  const auto isNamed = [&](int16_t item) {
    return AreTextsEqual(name, GetIndexedString(names[item]).View());
  };
  if (isNamed(1) || isNamed(2)) {
    font.name[0] = isNamed(1) ? kSystemFontMark : kApplicationFontMark;
    return;
  }
  // Cut so that the name and the length byte before it fit the array.
  name = name.substr(0, font.name.size() - 1);
  font.name[0] = static_cast<uint8_t>(name.size());
  std::ranges::copy(name, font.name.begin() + 1);
}

class StylesPage final : public NamedObjectsPage {
 public:
  StylesPage()
      : NamedObjectsPage({.page = kStylesPage,
                          .form = "BAT_Dialog_7",
                          .list = "bat_lh_styles",
                          .name = "bat_styles_name",
                          .longestName = 31,
                          .nameOfNew = kNewStyleNameText}) {}

 private:
  // One always stays. Old databases can have one with the number 0, which would be none here.
  std::vector<PageObject> ListObjects() override {
    constexpr int32_t kShownForZero = 0x10000;  // whose lower half it is
    std::vector<PageObject> styles = ListTableObjects(kStyleTable);
    for (PageObject& style : styles) {
      if (style.id == 0) style.id = kShownForZero;
      style.isLasting = styles.size() == 1;
    }
    return styles;
  }

  // Reads the table again at each call, so it gives the style as it is stored now; one that has
  // gone gives zeros.
  static StyleSheetEntry StyleOf(const PageObject& object) {
    for (const NamedEntry& entry : ListNamedEntries(kStyleTable))
      if (entry.id == EntryOf(object).id) return ReadStyle(entry.bytes);
    return {};
  }

  bool MakeObject(PView name, const PageObject* like, int32_t& id) override {
    // A new style starts as a copy of the given one or, without one, of the first style sheet; the
    // mark and the name are then written over the copy.
    StyleSheetEntry style = like ? StyleOf(*like) : GetFirstStyleSheet();
    style.mark = kStyleSheetMark;
    std::string entry(reinterpret_cast<const char*>(&style), sizeof style);
    SetNameOfEntry(kStyleTable, entry, name);
    DesignChange change(kNewStyleStepText);
    int16_t number = 0;
    const bool isMade = change.Finish(AddNumberedEntry(change, kStyleTable, entry, number));
    id = number;
    return isMade;
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return RenameTableObject(kStyleTable, kRenameStyleStepText, object, name);
  }
  bool DeleteObject(const PageObject& object) override {
    // The forms that use the style are counted before any step is begun, and the count goes into
    // the decision.
    if (!MayDelete(object, CountFormsWith(kStyleTable.type, EntryOf(object).id))) return false;
    DesignChange change(kDeleteStyleStepText);
    return change.Finish(RemoveNamedEntry(change, kStyleTable, EntryOf(object)));
  }

  // --- Details ---

  std::vector<std::string> FontsOf(const Column& column) const {
    std::vector<std::string> names;
    // The text list has no count, so it is read from item 1 until the first empty text.
    for (int16_t item = 1; !GetIndexedString(column.names[item]).IsEmpty(); ++item)
      names.emplace_back(GetIndexedString(column.names[item]).View());
    // Only the fonts of this machine are known, so the columns of other platforms offer just the
    // names in their text list.
    if (column.platform == kHere) std::ranges::copy(fInstalled, std::back_inserter(names));
    return names;
  }

  void ShowDetails(const PageObject* object) override {
    fShown = object ? StyleOf(*object) : StyleSheetEntry{};
    for (const Column& column : kColumns) {
      const StoredStyleFont& font = fShown.fonts[column.platform];
      ShowChoice(FontList(column), NameOfFont(font, column.names), FontsOf(column));
      ShowChoice(SizeList(column), object ? std::to_string(font.size) : std::string(),
                 FontSizeNames());
      EnableObject(FontList(column), object != nullptr);
      EnableObject(SizeList(column), object != nullptr);
      for (const auto& [end, face] : kFaces) {
        SetDialogNumVariable(Context(), FaceBox(column, end), (font.face & face) != 0);
        EnableObject(FaceBox(column, end), object != nullptr);
      }
    }
    ShowSample(object ? &fShown.fonts[kHere] : nullptr);
  }

  void ShowSample(const StoredStyleFont* font) {
    constexpr int16_t kMargin = 8;
    Rect frame;
    OwnedHandle picture;
    if (font && FindDialogObjectByVariable(Context(), kSample, frame)) {
      OffsetRect(&frame, static_cast<int16_t>(-frame.left), static_cast<int16_t>(-frame.top));
      // The text is recorded into a picture and not drawn into this world, which is there only to
      // give a port; one dot is enough.
      const OwnedWorld world = MakeWorld({0, 0, 1, 1});
      if (!world) return;
      const StPort inWorld(world.get());
      const PicHandle drawn = OpenPicture(&frame);
      // Set while the picture is open, so that the clipping is recorded with it.
      ClipRect(&frame);
      TextFont(FontOfStyle(*font));
      TextSize(font->size);
      TextFace(font->face);
      FontInfo info;
      GetFontInfo(&info);
      // The pen stands on the base line: with an ascent of 12 it is at 20, which puts the top of
      // the text at the margin of 8.
      MoveTo(kMargin, static_cast<int16_t>(kMargin + info.ascent));
      DrawString(GetIndexedString(kSampleOfStyleText));
      ClosePicture();
      picture.reset(reinterpret_cast<Handle>(drawn));
    }
    // Without a font or without a place for the sample, the handle is still null here.
    SetDialogPictureVariable(Context(), kSample, std::move(picture));
  }

  // What the user has set; all else stays.
  bool ReadColumn(const Column& column, StoredStyleFont& font) {
    constexpr int kLargest = 255;
    const PStr<31> fontList = FontList(column), sizeList = SizeList(column);
    // A size that the user hasn't typed isn't read, so the stored one stays.
    if (IsTyped(sizeList)) {
      const std::string size = TextOfCombo(Context(), sizeList);
      int number = 0;
      const auto read = std::from_chars(size.data(), size.data() + size.size(), number);
      // The whole text has to be a number: "12pt" fails because reading ends before the end, and
      // 256 because the size is stored in one byte.
      const bool isSize = read.ec == std::errc() && read.ptr == size.data() + size.size() &&
                          number >= 0 && number <= kLargest;
      if (!isSize) return false;
      font.size = static_cast<uint8_t>(number);
    }
    const std::string name = TextOfCombo(Context(), fontList);
    if (IsTyped(fontList) && !name.empty()) SetFont(font, name, column.names);
    for (const auto& [end, face] : kFaces) {
      const bool isOn = GetDialogNumVariable(Context(), FaceBox(column, end)) != 0;
      // Only the bit of this box is changed, so bits of the face that have no box here are kept.
      font.face = static_cast<uint8_t>(isOn ? font.face | face : font.face & ~face);
    }
    return true;
  }

  bool TakeDetail(const PageObject& object, PView variable) override {
    StyleSheetEntry after = fShown;
    for (const Column& column : kColumns) {
      if (ReadColumn(column, after.fonts[column.platform])) continue;
      return Refuse(SizeList(column), TextOf(kSizeIsNoNumberText));
    }
    ShowReason({});
    // Leaving a field without a change makes no step.
    if (std::memcmp(&fShown, &after, sizeof after) == 0) return true;
    DesignChange change(kChangeStyleStepText);
    const auto set = [&](std::string& entry) {
      // The change is laid over the entry as it is stored now and not over fShown, and a column is
      // written only if this user changed it. If the Windows font was set elsewhere while the Mac
      // size is changed here, both stay.
      StyleSheetEntry stored = ReadStyle(entry);
      for (const Column& column : kColumns) {  // others may have changed the other ones
        const StoredStyleFont& font = after.fonts[column.platform];
        if (std::memcmp(&fShown.fonts[column.platform], &font, sizeof font) != 0)
          stored.fonts[column.platform] = font;
      }
      entry.assign(reinterpret_cast<const char*>(&stored), sizeof stored);
    };
    if (!change.Finish(ChangeNamedEntry(change, kStyleTable, EntryOf(object), set)))
      return Refuse(variable, {});
    // Taken over only after the change was stored; after a refusal the next attempt still compares
    // with the old style.
    fShown = after;
    ShowSample(&after.fonts[kHere]);
    return true;
  }

  // Read once when the page is made, so fonts installed later show only in a new page.
  const std::vector<std::string> fInstalled = InstalledFontNames();
  StyleSheetEntry fShown{};
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeStylesPage() { return std::make_unique<StylesPage>(); }

}  // namespace zv
