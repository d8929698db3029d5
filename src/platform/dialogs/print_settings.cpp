// Page formats and print settings, and the forms in which they are stored.
#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "platform/base/memory.h"
#include "platform/dialogs/print_objects.h"
#include "platform/dialogs/print_output.h"

namespace zv {
namespace {

constexpr double kMargin = 18;  // on every side and on every printer, so that stored pages agree
// In points, 200 inches.
constexpr double kGreatestSide = 14400;
constexpr double kGreatestScale = 10000;
constexpr uint16_t kResolution = 72;

// The paper comes from the user's locale. Letter is 11 inches high, 279 mm, while A4 has 297.
// Where the locale can't be opened the answer is no.
bool IsLetterCountry() {
  constexpr int kLetterHeight = 279;  // mm
  const locale_t locale = newlocale(LC_PAPER_MASK, "", nullptr);
  if (!locale) return false;
  // The C library returns this item as a number in place of the pointer, so it is converted and
  // not read through.
  const auto height = reinterpret_cast<intptr_t>(nl_langinfo_l(_NL_PAPER_HEIGHT, locale));
  freelocale(locale);
  return static_cast<int>(height) == kLetterHeight;
}

bool IsPaper(double width, double height) {
  // More than both margins, 36 points, must remain, or the printable page would be empty or
  // negative. NaN fails the comparisons and is refused, too.
  const auto fits = [](double side) { return side > 2 * kMargin && side <= kGreatestSide; };
  return fits(width) && fits(height);
}

// The lower bound also keeps AdjustedPaper from dividing by zero.
bool IsScale(double percent) { return percent >= 1 && percent <= kGreatestScale; }

bool IsOrientation(int orientation) { return orientation >= 1 && orientation <= 4; }

// Each stored form has its mark as a key with the version as its value, so that a page format
// isn't taken for print settings or the other way round.
constexpr char16_t kFormatMark[] = u"ZvPageFormat", kSettingsMark[] = u"ZvPrintSettings";
constexpr int kFlatVersion = 1;

// Builds an XML property list as text, one element for each Add. Finish closes the dictionary, so
// it comes last and once.
class FlatWriter {
 public:
  explicit FlatWriter(std::u16string_view mark) { Add(mark, kFlatVersion); }

  void Add(std::u16string_view key, double value) {
    char digits[32];
    // The shortest digits that read back as the same number, with a point as the decimal sign in
    // every locale; 32 characters are enough for them.
    const auto end = std::to_chars(digits, std::end(digits), value).ptr;
    AddElement(key, "real", {digits, end});
  }
  void Add(std::u16string_view key, std::u16string_view text) {
    std::string escaped;
    for (const char c : ToUTF8(text)) {
      if (c == '&')
        escaped += "&amp;";
      else if (c == '<')
        escaped += "&lt;";
      else if (static_cast<unsigned char>(c) >= ' ')
        escaped += c;
    }
    AddElement(key, "string", escaped);
  }

  // The new handle belongs to the caller.
  OSStatus Finish(Handle* flat) {
    fText += "</dict>\n</plist>\n";
    *flat = NewHandleOf(fText.data(), fText.size());
    return *flat ? OSStatus{kPMNoError} : kMemoryFull;
  }

 private:
  void AddElement(std::u16string_view key, const std::string& kind, std::string_view value) {
    fText += "<key>" + ToUTF8(key) + "</key><" + kind + ">";
    fText += value;
    fText += "</" + kind + ">\n";
  }

  std::string fText =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n<dict>\n";
};

// Reads what FlatWriter has written. A null handle, text that is no dictionary, or one without the
// right mark leaves fValues null, so callers ask IsOurs before they get values.
class FlatReader {
 public:
  FlatReader(Handle flat, std::u16string_view mark) {
    if (!flat) return;
    CFData data;
    data.bytes.assign(*flat, static_cast<size_t>(GetHandleSize(flat)));
    fList = CFPropertyListCreateFromXMLData(&data);
    fValues = dynamic_cast<const CFDictionary*>(fList.get());
    // Only the presence of the mark counts; its version is not compared.
    if (fValues && !CFDictionaryGetValue<CFNumber>(fValues, mark)) fValues = nullptr;
  }

  bool IsOurs() const { return fValues != nullptr; }

  template <class Number>
  void Get(std::u16string_view key, Number& value) const {
    const auto* number = CFDictionaryGetValue<CFNumber>(fValues, key);
    // A missing key leaves the value as it was, which is the default in a new object.
    if (!number) return;
    // Converting a number outside the range of an integer type is undefined, so it is limited
    // first: for 16 bits, 70000 becomes 65535, -3 becomes 0, and so does NaN. Mend then raises
    // values that are too small.
    constexpr double least = 0, greatest = std::numeric_limits<Number>::max();
    value = static_cast<Number>(
        std::clamp(std::isnan(number->real) ? 0 : number->real, least, greatest));
  }
  void Get(std::u16string_view key, std::u16string& text) const {
    if (const auto* string = CFDictionaryGetValue<CFString>(fValues, key)) text = string->text;
  }

 private:
  CFOwned<CFObject> fList;
  // Points into fList, which keeps the dictionary alive.
  const CFDictionary* fValues = nullptr;
};

constexpr int16_t kClassicVersion = 1;
constexpr int16_t kClassicAllPages = 32767;
constexpr uint32_t kLayoutTag = "ZvPF"_4;

struct ClassicDevice {
  be16 device;
  be16 vRes, hRes;
  beRect page;
};
// The records are read and written as raw bytes, so padding between the fields would shift all
// that follows.
static_assert(sizeof(ClassicDevice) == 14);

// The paper, 82 to 119, is ours: older programs leave it alone.
struct ClassicPrintRecord {
  be16 version;
  ClassicDevice device;
  beRect paper;
  be16 deviceWord;
  // 1320 for a side of 792 points: 792 x 120 / 72.
  be16 paperHeight, paperWidth;  // 1/120 inch
  uint8_t port, feed;
  ClassicDevice deviceCopy;
  uint8_t bands[16];
  be16 firstPage, lastPage, copies;
  uint8_t jobLoop;  // 1: the printing system makes the copies
  uint8_t fromUser;
  be32 idle, fileName;
  be16 volume;
  uint8_t fileVersion, spare;
  // Tells whether the fields after it were filled in by PMSessionMakeOldPrintRecord; without the
  // tag they are ignored.
  beu32 layoutTag;
  be16 orientation;
  be32 scale;  // percent x 100
  be16 colorMode;
  be32 width, height;  // of the sheet, points x 100
  uint8_t unused[18];
};
static_assert(sizeof(ClassicPrintRecord) == 120 && offsetof(ClassicPrintRecord, layoutTag) == 82);

// Limits to 16 bits and cuts off the fraction towards zero, so 1403.3 becomes 1403.
int16_t ToShort(double value) { return static_cast<int16_t>(std::clamp(value, -32768.0, 32767.0)); }

Rect ToRect(const PMRect& r) {
  return {ToShort(r.top), ToShort(r.left), ToShort(r.bottom), ToShort(r.right)};
}

// Rounded, since a product just below a whole number would otherwise lose a hundredth. The
// greatest side gives 1440000, which fits easily.
int32_t ToHundredths(double value) { return static_cast<int32_t>(std::lround(value * 100)); }

// With our tag the layout comes back to the hundredth. Without it, size and orientation are worked
// out from the paper rectangle, and the scale keeps its default.
PageLayout LayoutOf(const ClassicPrintRecord& record) {
  PageLayout layout = DefaultPageLayout();
  if (record.layoutTag == kLayoutTag) {
    layout.width = record.width / 100.0;
    layout.height = record.height / 100.0;
    layout.orientation = static_cast<uint16_t>(record.orientation);
    layout.scale = record.scale / 100.0;
  } else {
    const Rect paper = record.paper;
    // An empty rectangle says nothing about the paper, so the default layout stands.
    if (EmptyRect(&paper)) return layout;
    const auto points = [](int length, int resolution) {
      // At 300 dots per inch, 2550 dots are 2550 x 72 / 300 = 612 points. A resolution of 0 or
      // less counts as 72.
      return length * 72.0 / (resolution > 0 ? resolution : 72);
    };
    layout.width = points(paper.right - paper.left, record.device.hRes);
    layout.height = points(paper.bottom - paper.top, record.device.vRes);
    // A layout holds the sheet upright and its orientation apart. A rectangle of 792 by 612 thus
    // becomes a sheet of 612 by 792 in landscape.
    if (layout.width > layout.height) {
      std::swap(layout.width, layout.height);
      layout.orientation = kPMLandscape;
    }
  }
  // Also for tagged records, whose numbers may be out of range.
  Mend(layout);
  return layout;
}

PrintChoices ChoicesOf(const ClassicPrintRecord& record) {
  PrintChoices choices;
  choices.copies = std::max<int16_t>(record.copies, 1);
  choices.firstPage = std::max<int16_t>(record.firstPage, 1);
  const int16_t last = record.lastPage;
  // The record has no other way to say "to the end": 32767, 0 and negative numbers all mean it.
  choices.lastPage = last <= 0 || last == kClassicAllPages ? kPMAllPages : last;
  if (record.layoutTag == kLayoutTag) choices.colorMode = static_cast<uint16_t>(record.colorMode);
  // Puts the pages in order: first 5 and last 3 become 5 and 5.
  Mend(choices);
  return choices;
}

// Shared by the getters of page formats: tests both pointers, then stores what `value` makes of
// the object.
template <class Object, class Value>
OSStatus Get(const Object* object, Value value, auto* out) {
  if (!object || !out) return kPMParamErr;
  *out = value(*object);
  return kPMNoError;
}

template <class Number>
OSStatus GetChoice(PMPrintSettings settings, Number PrintChoices::*member, Number* out) {
  if (!settings) return kPMParamErr;
  *out = settings->choices.*member;
  return kPMNoError;
}

// Copies and pages count from 1, so 0 is refused. A first page after the last one is accepted here
// and put right by Mend, so the two can be set in either order.
OSStatus SetChoice(PMPrintSettings settings, uint32_t PrintChoices::*member, uint32_t value) {
  if (!settings || value == 0) return kPMParamErr;
  settings->choices.*member = value;
  return kPMNoError;
}

}  // namespace

std::string ToUTF8(std::u16string_view text) {
  std::string bytes;
  TextFromUnicode(text, kTextEncodingUTF8, bytes);
  return bytes;
}

std::u16string FromUTF8(std::string_view text) {
  std::u16string characters;
  // If the conversion fails, whatever it has written so far is not used.
  return TextToUnicode(text, kTextEncodingUTF8, characters) ? characters : std::u16string();
}

PageLayout DefaultPageLayout() {
  // Found out once; a later change of the locale has no effect while the program runs.
  static const bool letter = IsLetterCountry();
  PageLayout layout;
  // Tests get the same paper in every country.
  if (letter && PrintSinkFolder().empty()) {
    layout.width = 612;
    layout.height = 792;
  }
  return layout;
}

// Replaces what can't be used and answers whether anything changed. Stored or old data passes
// through here before it becomes a layout.
bool Mend(PageLayout& layout) {
  const PageLayout before = layout;
  const PageLayout usual = DefaultPageLayout();
  // Both sides are replaced together, since one good side with a default one would make a paper
  // that nobody chose.
  if (!IsPaper(layout.width, layout.height)) {
    layout.width = usual.width;
    layout.height = usual.height;
  }
  if (!IsOrientation(layout.orientation)) layout.orientation = kPMPortrait;
  if (!IsScale(layout.scale)) layout.scale = 100;
  return layout != before;
}

// Raises copies and pages to their least values and answers whether that changed anything. It
// doesn't touch the other choices.
bool Mend(PrintChoices& choices) {
  const auto raise = [](uint32_t& value, uint32_t least) {
    const bool raises = value < least;
    if (raises) value = least;
    return raises;
  };
  bool changed = raise(choices.copies, 1);
  changed |= raise(choices.firstPage, 1);
  // After firstPage, which must have its final value by now: pages 0 to 0 become 1 to 1.
  changed |= raise(choices.lastPage, choices.firstPage);
  return changed;
}

// The paper in the units in which pages are drawn, with 0, 0 at the corner inside the margins.
// Letter upright at 100 percent gives top and left -18, bottom 774, right 594. At 50 percent a
// unit is half as large on paper, so all of them double: -36, -36, 1548, 1188.
PMRect AdjustedPaper(const PageLayout& layout) {
  const double unit = 100 / layout.scale, margin = kMargin * unit;
  // The sheet is stored upright, so its sides change places when it is read sideways.
  const bool sideways = IsSideways(layout.orientation);
  const double width = (sideways ? layout.height : layout.width) * unit;
  const double height = (sideways ? layout.width : layout.height) * unit;
  return {-margin, -margin, height - margin, width - margin};
}

PMRect AdjustedPage(const PageLayout& layout) {
  const PMRect paper = AdjustedPaper(layout);
  // Top and left are minus the margin, so adding them takes away the second margin: for Letter,
  // 774 - 18 = 756 and 594 - 18 = 576.
  return {0, 0, paper.bottom + paper.top, paper.right + paper.left};
}

// The caller owns the new object and gives it back with PMRelease.
OSStatus PMCreatePageFormat(PMPageFormat* format) {
  *format = new PMPageFormatObject;
  return kPMNoError;
}

OSStatus PMCreatePrintSettings(PMPrintSettings* settings) {
  *settings = new PMPrintSettingsObject;
  return kPMNoError;
}

OSStatus PMSessionDefaultPageFormat(PMPrintSession session, PMPageFormat format) {
  if (!session || !format) return kPMParamErr;
  format->layout = DefaultPageLayout();
  return kPMNoError;
}

OSStatus PMSessionDefaultPrintSettings(PMPrintSession session, PMPrintSettings settings) {
  if (!session || !settings) return kPMParamErr;
  // Resets everything, also the destination and the job name.
  settings->choices = {};
  return kPMNoError;
}

OSStatus PMSessionValidatePageFormat(PMPrintSession session, PMPageFormat format,
                                     Boolean* changed) {
  if (!session) return kPMParamErr;
  if (!format) return kPMInvalidPageFormatErr;
  const bool mended = Mend(format->layout);
  // Callers who only want the format mended may pass null.
  if (changed) *changed = mended;
  return kPMNoError;
}

OSStatus PMSessionValidatePrintSettings(PMPrintSession session, PMPrintSettings settings,
                                        Boolean* changed) {
  if (!session) return kPMParamErr;
  if (!settings) return kPMInvalidPrintSettingsErr;
  const bool mended = Mend(settings->choices);
  if (changed) *changed = mended;
  return kPMNoError;
}

OSStatus PMCopyPageFormat(PMPageFormat from, PMPageFormat to) {
  if (!from || !to) return kPMParamErr;
  to->layout = from->layout;
  return kPMNoError;
}

OSStatus PMCopyPrintSettings(PMPrintSettings from, PMPrintSettings to) {
  if (!from || !to) return kPMParamErr;
  // Copies the destination as well, which the flattened form leaves out.
  to->choices = from->choices;
  return kPMNoError;
}

// The keys must stay the same as in PMUnflattenPageFormat, or stored formats silently fall back to
// defaults.
OSStatus PMFlattenPageFormat(PMPageFormat format, Handle* flat) {
  if (!format) return kPMParamErr;
  FlatWriter writer(kFormatMark);
  writer.Add(u"PaperWidth", format->layout.width);
  writer.Add(u"PaperHeight", format->layout.height);
  writer.Add(u"Orientation", format->layout.orientation);
  writer.Add(u"Scale", format->layout.scale);
  return writer.Finish(flat);
}

// Without the destination: stored settings would print over an old file years later.
OSStatus PMFlattenPrintSettings(PMPrintSettings settings, Handle* flat) {
  if (!settings) return kPMParamErr;
  const PrintChoices& choices = settings->choices;
  FlatWriter writer(kSettingsMark);
  writer.Add(u"Copies", choices.copies);
  writer.Add(u"FirstPage", choices.firstPage);
  writer.Add(u"LastPage", choices.lastPage);
  writer.Add(u"LeastPage", choices.leastPage);
  writer.Add(u"GreatestPage", choices.greatestPage);
  writer.Add(u"ColorMode", choices.colorMode);
  writer.Add(u"JobName", choices.jobName);
  return writer.Finish(flat);
}

OSStatus PMUnflattenPageFormat(Handle flat, PMPageFormat* format) {
  const FlatReader reader(flat, kFormatMark);
  // Tested before anything is created, so a failure leaves the caller's pointer as it was and
  // nothing to release.
  if (!reader.IsOurs()) return kPMParamErr;
  PMCreatePageFormat(format);
  PageLayout& layout = (*format)->layout;
  reader.Get(u"PaperWidth", layout.width);
  reader.Get(u"PaperHeight", layout.height);
  reader.Get(u"Orientation", layout.orientation);
  reader.Get(u"Scale", layout.scale);
  Mend(layout);
  return kPMNoError;
}

// The destination is not in the stored form, so it keeps the default of a new object.
OSStatus PMUnflattenPrintSettings(Handle flat, PMPrintSettings* settings) {
  const FlatReader reader(flat, kSettingsMark);
  if (!reader.IsOurs()) return kPMParamErr;
  PMCreatePrintSettings(settings);
  PrintChoices& choices = (*settings)->choices;
  reader.Get(u"Copies", choices.copies);
  reader.Get(u"FirstPage", choices.firstPage);
  reader.Get(u"LastPage", choices.lastPage);
  reader.Get(u"LeastPage", choices.leastPage);
  reader.Get(u"GreatestPage", choices.greatestPage);
  reader.Get(u"ColorMode", choices.colorMode);
  reader.Get(u"JobName", choices.jobName);
  Mend(choices);
  return kPMNoError;
}

// Writes the layout twice: as rectangles for programs that know the old record, and exactly in the
// fields behind the tag, from which LayoutOf restores it. The handle belongs to the caller.
OSStatus PMSessionMakeOldPrintRecord(PMPrintSession session, PMPrintSettings settings,
                                     PMPageFormat format, Handle* record) {
  if (!session || !settings || !format) return kPMParamErr;
  *record = NewHandleClear(sizeof(ClassicPrintRecord));
  if (!*record) return kMemoryFull;

  const PageLayout& layout = format->layout;
  const PrintChoices& choices = settings->choices;
  // Larger numbers become 32767, which as a last page reads back as all pages.
  const auto page = [](uint32_t number) {
    return static_cast<int16_t>(std::min<uint32_t>(number, kClassicAllPages));
  };
  auto& r = *HPtr<ClassicPrintRecord>(*record);
  r.version = kClassicVersion;
  r.device.vRes = r.device.hRes = kResolution;
  r.device.page = ToRect(AdjustedPage(layout));
  // After the page rectangle is set, so that both copies agree.
  r.deviceCopy = r.device;
  r.paper = ToRect(AdjustedPaper(layout));
  // The height and width of the upright sheet, whatever the orientation.
  r.paperHeight = ToShort(layout.height * 120 / 72);
  r.paperWidth = ToShort(layout.width * 120 / 72);
  r.firstPage = page(choices.firstPage);
  r.lastPage = page(choices.lastPage);
  r.copies = page(choices.copies);
  r.jobLoop = 1;
  r.layoutTag = kLayoutTag;
  r.orientation = static_cast<int16_t>(layout.orientation);
  r.scale = ToHundredths(layout.scale);
  r.colorMode = static_cast<int16_t>(choices.colorMode);
  r.width = ToHundredths(layout.width);
  r.height = ToHundredths(layout.height);
  return kPMNoError;
}

OSStatus PMSessionConvertOldPrintRecord(PMPrintSession session, Handle record,
                                        PMPrintSettings* settings, PMPageFormat* format) {
  *settings = nullptr;
  *format = nullptr;
  // A shorter block would be read past its end; a longer one is accepted and its rest ignored.
  if (!session || GetHandleSize(record) < static_cast<Size>(sizeof(ClassicPrintRecord)))
    return kPMParamErr;
  const auto& r = *HPtr<ClassicPrintRecord>(record);
  PMCreatePrintSettings(settings);
  PMCreatePageFormat(format);
  (*settings)->choices = ChoicesOf(r);
  (*format)->layout = LayoutOf(r);
  return kPMNoError;
}

OSStatus PMGetAdjustedPageRect(PMPageFormat format, PMRect* page) {
  return Get(
      format, [](const auto& f) { return AdjustedPage(f.layout); }, page);
}

OSStatus PMGetAdjustedPaperRect(PMPageFormat format, PMRect* paper) {
  return Get(
      format, [](const auto& f) { return AdjustedPaper(f.layout); }, paper);
}

// The upright sheet from 0, 0, without orientation, scale or margins.
OSStatus PMGetUnadjustedPaperRect(PMPageFormat format, PMRect* paper) {
  return Get(
      format,
      [](const auto& f) {
        return PMRect{0, 0, f.layout.height, f.layout.width};
      },
      paper);
}

// Only the size of the rectangle counts, not where it lies. Sizes that IsPaper refuses leave the
// format as it was.
OSStatus PMSetUnadjustedPaperRect(PMPageFormat format, const PMRect* paper) {
  const double width = paper->right - paper->left, height = paper->bottom - paper->top;
  if (!format || !IsPaper(width, height)) return kPMParamErr;
  format->layout.width = width;
  format->layout.height = height;
  return kPMNoError;
}

OSStatus PMSetPhysicalPaperSize(PMPageFormat format, const PMRect* paper) {
  return PMSetUnadjustedPaperRect(format, paper);
}

// Always 72, whatever the printer or the scale: a smaller scale makes the rectangles larger
// instead.
OSStatus PMGetResolution(PMPageFormat format, PMResolution* resolution) {
  return Get(
      format,
      [](const auto&) {
        return PMResolution{kResolution, kResolution};
      },
      resolution);
}

OSStatus PMGetOrientation(PMPageFormat format, uint16_t* orientation) {
  return Get(
      format, [](const auto& f) { return f.layout.orientation; }, orientation);
}

OSStatus PMSetOrientation(PMPageFormat format, uint16_t orientation) {
  if (!format || !IsOrientation(orientation)) return kPMParamErr;
  format->layout.orientation = orientation;
  return kPMNoError;
}

OSStatus PMGetScale(PMPageFormat format, double* percent) {
  return Get(
      format, [](const auto& f) { return f.layout.scale; }, percent);
}

// Refuses what is out of range, where Mend would put 100 in its place.
OSStatus PMSetScale(PMPageFormat format, double percent) {
  if (!format || !IsScale(percent)) return kPMParamErr;
  format->layout.scale = percent;
  return kPMNoError;
}

OSStatus PMGetCopies(PMPrintSettings settings, uint32_t* copies) {
  return GetChoice(settings, &PrintChoices::copies, copies);
}
OSStatus PMSetCopies(PMPrintSettings settings, uint32_t copies) {
  return SetChoice(settings, &PrintChoices::copies, copies);
}
OSStatus PMGetFirstPage(PMPrintSettings settings, uint32_t* page) {
  return GetChoice(settings, &PrintChoices::firstPage, page);
}
OSStatus PMSetFirstPage(PMPrintSettings settings, uint32_t page) {
  return SetChoice(settings, &PrintChoices::firstPage, page);
}
OSStatus PMGetLastPage(PMPrintSettings settings, uint32_t* page) {
  return GetChoice(settings, &PrintChoices::lastPage, page);
}
OSStatus PMSetLastPage(PMPrintSettings settings, uint32_t page) {
  return SetChoice(settings, &PrintChoices::lastPage, page);
}

// Sets the limits, not the choice: firstPage and lastPage stay as they are, even outside the new
// range.
OSStatus PMSetPageRange(PMPrintSettings settings, uint32_t first, uint32_t last) {
  if (!settings || first == 0 || last < first) return kPMParamErr;
  settings->choices.leastPage = first;
  settings->choices.greatestPage = last;
  return kPMNoError;
}

OSStatus PMGetColorMode(PMPrintSettings settings, uint16_t* mode) {
  return GetChoice(settings, &PrintChoices::colorMode, mode);
}

// Takes any number, 0 included, so it can't use SetChoice.
OSStatus PMSetColorMode(PMPrintSettings settings, uint16_t mode) {
  if (!settings) return kPMParamErr;
  settings->choices.colorMode = mode;
  return kPMNoError;
}

OSStatus PMSetJobName(PMPrintSettings settings, ConstStr255Param name) {
  const CFOwned<CFString> string = CFStringCreateWithPascalString(name, kTextEncodingMacRoman);
  // The name is copied there, so the string made here may go at the end.
  return PMSetJobNameCFString(settings, string.get());
}

OSStatus PMSetJobNameCFString(PMPrintSettings settings, const CFString* name) {
  if (!settings || !name) return kPMParamErr;
  settings->choices.jobName = name->text;
  return kPMNoError;
}

OSStatus PMSessionSetDestination(PMPrintSession session, PMPrintSettings settings, uint16_t type,
                                 const CFString* format, const CFURL* place) {
  if (!session || !settings) return kPMParamErr;
  // Replaces the whole destination. A missing format or place becomes an empty string, and the two
  // Copy functions below answer null for it.
  settings->choices.destination = {type, format ? ToUTF8(format->text) : std::string(),
                                   place ? place->path : std::string()};
  return kPMNoError;
}

OSStatus PMSessionGetDestinationType(PMPrintSession session, PMPrintSettings settings,
                                     uint16_t* type) {
  if (!session || !settings) return kPMParamErr;
  *type = settings->choices.destination.type;
  return kPMNoError;
}

OSStatus PMSessionCopyDestinationFormat(PMPrintSession session, PMPrintSettings settings,
                                        CFOwned<CFString>* format) {
  // Emptied first, so that the caller doesn't keep an old format after an error. Null together
  // with kPMNoError means that no format is set.
  format->reset();
  if (!session || !settings) return kPMParamErr;
  const std::string& name = settings->choices.destination.format;
  if (!name.empty()) *format = CFStringCreateWithCString(name.c_str(), kTextEncodingUTF8);
  return kPMNoError;
}

// The caller gets an object of its own, so changing it leaves the settings alone.
OSStatus PMSessionCopyDestinationLocation(PMPrintSession session, PMPrintSettings settings,
                                          CFOwned<CFURL>* place) {
  place->reset();
  if (!session || !settings) return kPMParamErr;
  const std::string& path = settings->choices.destination.path;
  if (!path.empty()) {
    *place = CFOwned<CFURL>(new CFURL);
    (*place)->path = path;
  }
  return kPMNoError;
}

}  // namespace zv
