/*
 * Turns a label into an IFF form and back. Writing goes from the head through sheet and print
 * settings to the elements, each with its picture, fields and text ahead of its own record.
 * Reading takes the same chunks in a LabelReader, which fills a label of its own and hands it over
 * in Take once parsing has ended well, so a failure leaves the caller's label alone. The Transfer
 * templates serve both ways: the order of their calls is the layout of the records, and a writer
 * or a reader passed to them decides the direction.
 */
#include "labels/label_document.h"

#include <algorithm>
#include <utility>

#include "iff/iff_chunks.h"
#include "labels/legacy_label.h"
#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

constexpr int32_t kLabelForm = "ETIZ"_4;
constexpr int32_t kHeadChunk = "Desc"_4, kSheetChunk = "Bloc"_4, kElementChunk = "Elem"_4,
                  kPictureChunk = "PICT"_4, kFieldsChunk = "FFTS"_4, kTextChunk = "TEXT"_4,
                  kSettingsChunk = "PRPS"_4, kFormatChunk = "PRPF"_4, kClassicChunk = "PRNT"_4;
constexpr size_t kSheetSize = 490, kElementSize = 151;

// The version decides how a document is read. The first one has text and fields inside the element
// record; the other two have them in chunks of their own. All three differ in what Take adds to
// the places of elements. Writing uses kLabelVersion only.
enum LabelVersion : int16_t { kFirstVersion = 6, kUnshiftedVersion = 65, kLabelVersion = 67 };

// Others keep the places of elements in the coordinates of the window in which they edit labels.
// There the label has its corner here, and documents count from there.
constexpr Point kCornerInWindow{18, 70};
// A Point has v before h, so this moves elements 45 sideways and not at all downwards.
constexpr Point kFirstVersionShift{0, 45};

// --- Fields, the same ones for both ways ---

class RecordWriter {
 public:
  // The type of the argument picks the overload and so the width in the record. Giving a member of
  // a label or an element another type therefore changes the format, without any error from the
  // compiler.
  void operator()(int16_t number) { fBytes.U16(static_cast<uint16_t>(number)); }
  void operator()(int32_t number) { fBytes.U32(static_cast<uint32_t>(number)); }
  void operator()(uint8_t byte) { fBytes.U8(byte); }
  void operator()(bool flag) { fBytes.U8(flag); }
  void operator()(const Pattern& pattern) { fBytes.Bytes(pattern.pat, sizeof pattern.pat); }
  template <int N>
  void operator()(const PStr<N>& text) {
    // A text takes its full slot whatever its length: one byte for the length and N for
    // characters, so 42 bytes for a PStr<41>.
    fBytes.PStringSlot(text.View(), N + 1);
  }

  std::string_view View() const { return fBytes.View(); }

 private:
  ByteWriter fBytes;
};

// The counterpart of RecordWriter, with the same set of types but taking references. Callers run
// through a whole record first and ask Ok once at the end, so what was read counts for nothing
// until then.
class RecordReader {
 public:
  RecordReader(std::string_view bytes, std::endian order) : fBytes(bytes, order) {}

  void operator()(int16_t& number) { number = fBytes.S16(); }
  void operator()(int32_t& number) { number = fBytes.S32(); }
  void operator()(uint8_t& byte) { byte = fBytes.U8(); }
  // Any byte other than 0 counts as true.
  void operator()(bool& flag) { flag = fBytes.U8() != 0; }
  void operator()(Pattern& pattern) {
    const std::string_view bytes = fBytes.Bytes(sizeof pattern.pat);
    // Copies by the length of what was read and not by the size of the pattern, so data that ends
    // early isn't read past.
    std::copy(bytes.begin(), bytes.end(), pattern.pat);
  }
  template <int N>
  void operator()(PStr<N>& text) {
    text = fBytes.PStringSlot(N + 1);
  }

  bool Ok() const { return fBytes.Ok(); }

 private:
  ByteReader fBytes;
};

template <class Record>
void Transfer(Record& record, Rect& rect) {
  for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right}) record(*side);
}

// What editors of labels have noted for themselves.
struct EditorState {
  // Of all this, reading uses only the corner of label, which Take subtracts. Writing fills paper,
  // page, label and isLandscape and leaves the others at these initial values; they still have to
  // be transferred, since they take up room in the record.
  Rect areas[2]{}, paper{}, page{}, pageShown{}, label{}, area{};
  int16_t tool = 1, dropTarget = 0, lastClick = 0;
  bool isLandscape = false;
};

// New members can't be put in between: each value is found only by the sizes of those ahead of it.
template <class Record>
void TransferSheet(Record& record, Label& label, EditorState& state) {
  constexpr int32_t kUnitsFrom = 3;
  for (Rect* rect : {&state.areas[0], &state.areas[1], &state.paper, &state.page, &state.pageShown,
                     &state.label, &state.area})
    Transfer(record, *rect);
  for (bool* flag :
       {&label.sizesByMargins, &state.isLandscape, &label.fillsDown, &label.runsPerLabel})
    record(*flag);
  LabelMargins& margins = label.margins;
  for (int16_t* number :
       {&state.tool, &state.dropTarget, &state.lastClick, &label.width, &label.height,
        &label.firstLabel, &label.down, &label.across, &margins.top, &margins.bottom, &margins.left,
        &margins.right, &label.horizontalGap, &label.verticalGap, &label.labelsPerRecord,
        &label.layoutForm})
    record(*number);
  for (PStr<41>* text : {&label.layoutFormName, &label.spareText, &label.methodName}) record(*text);
  for (int32_t& value : label.spareValues) record(value);
  // Units are stored 3 higher than in LabelUnit, so the unit with the value 0 is stored as 3. When
  // writing, the subtraction below gives back the unit that was there. When reading, it is done in
  // 64 bits because the stored number may be anything: INT32_MIN less 3 doesn't fit into 32 bits.
  // ReadSheet checks the range afterwards.
  int32_t unit = static_cast<int32_t>(label.unit) + kUnitsFrom;
  record(unit);
  label.unit = static_cast<LabelUnit>(static_cast<int32_t>(int64_t{unit} - kUnitsFrom));
  record(label.documentName);
}

// Kept apart from TransferLook because different things lie between the two: the text itself in
// the first version, only its length in later ones.
template <class Record>
void TransferShape(Record& record, LabelElement& element) {
  Transfer(record, element.bounds);
  record(element.framePattern);
  record(element.fillPattern);
  record(element.textStyle);
}

template <class Record>
void TransferLook(Record& record, LabelElement& element, int16_t& font) {
  record(element.format);
  record(element.fontName);
  // The kind passes through a number of 16 bits, the width it has in the record, and is set again
  // afterwards. When writing, that changes nothing.
  auto kind = static_cast<int16_t>(element.kind);
  for (int16_t* number :
       {&font, &element.lineThickness, &element.frameForeColor, &element.frameBackColor,
        &element.reserved, &element.fontSize, &element.justification, &kind, &element.fillForeColor,
        &element.fillBackColor, &element.lastFieldType})
    record(*number);
  element.kind = static_cast<LabelKind>(kind);
}

template <class Record>
void TransferElement(Record& record, LabelElement& element, int16_t& textLength, int16_t& font,
                     int16_t& fieldCount) {
  TransferShape(record, element);
  // The length of the text and the count of fields are in the record although both have chunks of
  // their own. ReadElement reads them only to stay in step and goes by the sizes of the chunks.
  record(textLength);
  TransferLook(record, element, font);
  record(fieldCount);
  for (int32_t& value : element.spareValues) record(value);
}

// --- Writing ---

int32_t WriteChunk(IFFContext& form, int32_t id, std::string_view data) {
  return IFFWriteChunk(form, id, static_cast<int32_t>(data.size()), data.data());
}

// An empty handle counts as an error, so that the whole document fails instead of lacking a chunk
// unnoticed.
int32_t WriteHandle(IFFContext& form, int32_t id, const OwnedHandle& data) {
  return data
             ? IFFWriteChunk(form, id, static_cast<int32_t>(GetHandleSize(data.get())), *data.get())
             : kIFFIOError;
}

// The status of the call isn't looked at. If it leaves flat at null, WriteHandle turns the empty
// handle into kIFFIOError.
template <class Object>
OwnedHandle Flatten(OSStatus (*flatten)(Object, Handle*), Object object) {
  Handle flat = nullptr;
  flatten(object, &flat);
  return OwnedHandle(flat);
}

// Printing is stored three times over: settings, page format and the classic record.
// UsePrintSettings turns to the classic one only if neither of the others can be used.
int32_t WritePrintRecord(IFFContext& form, const PrintRecord& record) {
  int32_t status =
      WriteHandle(form, kSettingsChunk, Flatten(PMFlattenPrintSettings, record.Settings()));
  if (status == 0)
    status = WriteHandle(form, kFormatChunk, Flatten(PMFlattenPageFormat, record.Format()));
  return status == 0 ? WriteHandle(form, kClassicChunk, GetOldPrintRecord(record)) : status;
}

// Takes a copy of the label because TransferSheet wants one it can change, even when it only
// writes.
int32_t WriteSheet(IFFContext& form, Label label) {
  EditorState state{.isLandscape = label.IsLandscape()};
  GetPaperRect(*label.printRecord, state.paper);
  GetPageRect(*label.printRecord, state.page);
  const Point corner = kCornerInWindow;
  // The label lies at the corner it has in the window: one 100 high and 200 wide gets top 18, left
  // 70, bottom 118 and right 270.
  state.label = {corner.v, corner.h, ClampToPort(corner.v + label.height),
                 ClampToPort(corner.h + label.width)};
  RecordWriter record;
  TransferSheet(record, label, state);
  return WriteChunk(form, kSheetChunk, record.View());
}

// Picture, fields and text have to come ahead of the element record. The reader collects them and
// gives them to the element that follows, so written after it they would go to the next one.
int32_t WriteElement(IFFContext& form, LabelElement element) {
  constexpr size_t kLongestText = INT16_MAX;
  int32_t status = 0;
  if (element.kind == LabelKind::kPicture && element.picture)
    status =
        IFFWriteChunk(form, kPictureChunk,
                      static_cast<int32_t>(GetHandleSize(element.picture.get())), *element.picture);
  if (status == 0 && !element.fields.empty()) {
    ByteWriter fields;
    for (const LabelFieldRef& field : element.fields) {
      fields.U16(static_cast<uint16_t>(field.table));
      // A field that starts a line is marked by its sign: field 3 is stored as -3. That works only
      // for numbers other than 0.
      fields.U16(static_cast<uint16_t>(field.startsLine ? -field.field : field.field));
    }
    status = WriteChunk(form, kFieldsChunk, fields.View());
  }
  if (status == 0 && element.HasText()) status = WriteChunk(form, kTextChunk, element.text);
  if (status != 0) return status;

  // The length in the record stops at 32767, the most that its 16 bits hold; the text chunk has
  // the whole text.
  auto textLength = static_cast<int16_t>(std::min(element.text.size(), kLongestText));
  auto fieldCount = static_cast<int16_t>(element.fields.size());
  int16_t font = 0;
  // The number of the font goes along with its name, so that a reader that doesn't know the name
  // can try the number.
  GetFNum(element.fontName, &font);
  RecordWriter record;
  TransferElement(record, element, textLength, font, fieldCount);
  return WriteChunk(form, kElementChunk, record.View());
}

// The sizes aren't known when the groups are begun, so the form has to be ended after its last
// chunk. After an error it stays open, and WriteLabelDocument drops the bytes.
int32_t WriteLabel(IFFStream& stream, const Label& label) {
  IFFContext document, form;
  int32_t status = IFFOpenWriteContext(stream, document, kIFFSizeUnknown);
  if (status == 0) status = IFFBeginGroup(document, "FORM"_4, kIFFSizeUnknown, kLabelForm, form);
  if (status != 0) return status;
  ByteWriter head;
  // The head must be the first chunk. Until it is read the count is 0, and Add would drop each
  // element that came earlier.
  head.U16(kLabelVersion);
  head.U16(static_cast<uint16_t>(label.elements.size()));
  status = WriteChunk(form, kHeadChunk, head.View());
  if (status == 0) status = WriteSheet(form, label);
  if (status == 0) status = WritePrintRecord(form, *label.printRecord);
  for (const LabelElement& element : label.elements)
    if (status == 0) status = WriteElement(form, element);
  return status == 0 ? IFFEndGroup(form) : status;
}

// --- Reading ---

class LabelReader final : public IFFClientFrame {
 public:
  // Starts with the print record of the label that is to be replaced; it stays if the document has
  // none that can be used.
  explicit LabelReader(const Label& before) { fLabel.printRecord = before.printRecord; }

  int32_t List(IFFContext& list) override { return IFFParseGroup(list, *this); }
  int32_t Form(IFFContext& form) override;

  // False: the document has no label.
  bool Take(Label& label);

 private:
  int32_t ReadChunk(IFFContext& form, int32_t id);
  int32_t ReadHead(std::string_view data, std::endian order);
  int32_t ReadSheet(std::string_view data, std::endian order);
  int32_t ReadFields(std::string_view data, std::endian order);
  int32_t ReadFirstElement(std::string_view data, std::endian order);
  int32_t ReadElement(std::string_view data, std::endian order);
  void Add(LabelElement& element, int16_t font);
  void UsePrintSettings();

  Label fLabel;
  EditorState fState;
  int16_t fVersion = 0, fCount = 0;
  std::string fSettings, fFormat, fClassic;  // of printing

  // What came ahead of its element.
  std::string fText;
  std::vector<LabelFieldRef> fFields;
  LabelPicture fPicture;
};

// Forms of other types are passed over and the parser goes on. Within the right one, a positive id
// is a chunk to read, 0 a nested group and a negative one the end or an error. The end of the
// group is the usual way out and is returned as kIFFContinue.
int32_t LabelReader::Form(IFFContext& form) {
  if (form.groupType != kLabelForm) return kIFFContinue;
  IFFContext inside;
  int32_t status = IFFEnterGroup(form, inside);
  while (status == 0) {
    const int32_t id = IFFParseNestedGroup(inside);
    status = id > 0 ? ReadChunk(inside, id) : id;
    if (id == 0) status = kIFFContinue;  // a group that means nothing here
  }
  IFFLeaveGroup(inside);
  return status == kIFFEndOfGroup ? kIFFContinue : status;
}

int32_t LabelReader::ReadChunk(IFFContext& form, int32_t id) {
  const std::endian order = form.isSwapped ? std::endian::little : std::endian::big;
  constexpr int32_t kKnown[] = {kHeadChunk,     kSheetChunk,  kElementChunk,
                                kPictureChunk,  kFieldsChunk, kTextChunk,
                                kSettingsChunk, kFormatChunk, kClassicChunk};
  // Chunks of other kinds are skipped before memory is taken for them.
  if (std::ranges::find(kKnown, id) == std::end(kKnown)) return kIFFContinue;
  std::string data(static_cast<size_t>(form.BytesLeft()), '\0');
  if (const int32_t status = IFFReadBytes(form, data.data(), static_cast<int32_t>(data.size())))
    return status;
  switch (id) {
    case kHeadChunk: return ReadHead(data, order);
    case kSheetChunk: return ReadSheet(data, order);
    case kSettingsChunk: fSettings = std::move(data); break;
    case kFormatChunk: fFormat = std::move(data); break;
    case kClassicChunk: fClassic = std::move(data); break;
    case kTextChunk: fText = std::move(data); break;
    // In the first version the fields are part of the element record, so such a chunk is left
    // aside.
    case kFieldsChunk: return fVersion == kFirstVersion ? kIFFContinue : ReadFields(data, order);
    case kPictureChunk: {
      constexpr size_t kFrame = 5;  // numbers: the size and the rectangle
      // Only the ten bytes at the start of a picture, five numbers of 16 bits, are turned around;
      // what follows stays as it came. The test of the size keeps the loop inside a picture
      // shorter than that.
      for (size_t i = 0; order == std::endian::little && i < kFrame && 2 * i + 1 < data.size(); ++i)
        std::swap(data[2 * i], data[2 * i + 1]);
      fPicture = LabelPicture(NewHandleOf(data.data(), data.size()), HandleDisposer());
      break;
    }
    default:
      // Only element chunks get here: the list above lets no other ids through, and the rest have
      // their own cases.
      return fVersion == kFirstVersion ? ReadFirstElement(data, order) : ReadElement(data, order);
  }
  return kIFFContinue;
}

// A version of 0 stands for no usable head, and Take refuses on it. The count is checked against
// kMostElements here because Add later takes it as the limit.
int32_t LabelReader::ReadHead(std::string_view data, std::endian order) {
  ByteReader head(data, order);
  fVersion = head.S16();
  fCount = head.S16();
  const bool isKnown =
      fVersion == kFirstVersion || fVersion == kUnshiftedVersion || fVersion == kLabelVersion;
  const bool isSound =
      head.Ok() && isKnown && fCount >= 0 && static_cast<size_t>(fCount) <= Label::kMostElements;
  if (!isSound) fVersion = 0;
  return isSound ? kIFFContinue : kIFFMalformed;
}

int32_t LabelReader::ReadSheet(std::string_view data, std::endian order) {
  RecordReader record(data, order);
  TransferSheet(record, fLabel, fState);
  // Numbers outside the range of units become points, and each negative form becomes kNoForm, so
  // that later code meets only values it knows.
  if (fLabel.unit < LabelUnit::kPoints || fLabel.unit > LabelUnit::kInches)
    fLabel.unit = LabelUnit::kPoints;
  if (fLabel.layoutForm < 0) fLabel.layoutForm = Label::kNoForm;
  return record.Ok() ? kIFFContinue : kIFFMalformed;
}

int32_t LabelReader::ReadFields(std::string_view data, std::endian order) {
  constexpr size_t kFieldSize = 4;
  ByteReader fields(data, order);
  fFields.clear();
  // Takes whole pairs only; up to three bytes left at the end are ignored. A stored -3 becomes
  // field 3 that starts a line.
  while (fields.Left() >= kFieldSize) {
    const int16_t table = fields.S16(), field = fields.S16();
    fFields.push_back({table, static_cast<int16_t>(field < 0 ? -field : field), field < 0});
  }
  return kIFFContinue;
}

// With its text inside, and five fields at most.
int32_t LabelReader::ReadFirstElement(std::string_view data, std::endian order) {
  LabelElement element;
  RecordReader record(data, order);
  PStr<255> text;
  int16_t font = 0;
  TransferShape(record, element);
  record(text);
  TransferLook(record, element, font);
  // Text and fields go where the separate chunks of later versions put them, so that Add works the
  // same for all versions.
  fText = text.View();
  fFields.clear();
  for (int i = 0; i < 5; ++i) {
    LabelFieldRef field;
    record(field.table);
    record(field.field);
    // Table 0 marks an empty place among the five. Both numbers must have been read by then, or
    // the values after it would be out of step.
    if (field.table == 0) continue;
    field.startsLine = field.field < 0;
    if (field.startsLine) field.field = static_cast<int16_t>(-field.field);
    fFields.push_back(field);
  }
  for (int32_t& value : element.spareValues) record(value);
  if (!record.Ok()) return kIFFMalformed;
  Add(element, font);
  return kIFFContinue;
}

int32_t LabelReader::ReadElement(std::string_view data, std::endian order) {
  LabelElement element;
  RecordReader record(data, order);
  int16_t textLength = 0, font = 0, fieldCount = 0;
  TransferElement(record, element, textLength, font, fieldCount);
  if (!record.Ok()) return kIFFMalformed;
  Add(element, font);
  return kIFFContinue;
}

// What came ahead and doesn't fit the kind belongs to nobody.
void LabelReader::Add(LabelElement& element, int16_t font) {
  int16_t named = 0;
  // GetFNum gives 0 for a name it doesn't know. The name is then taken from the stored number,
  // unless that is 0 too.
  GetFNum(element.fontName, &named);
  if (named == 0 && font != 0) GetFontName(font, element.fontName.bytes);
  // All three are emptied before the kind is looked at. Otherwise a text ahead of a line, say,
  // would turn up in the next element.
  LabelPicture picture = std::exchange(fPicture, nullptr);
  std::vector<LabelFieldRef> fields = std::exchange(fFields, {});
  std::string text = std::exchange(fText, {});
  if (element.kind == LabelKind::kPicture) element.picture = std::move(picture);
  if (element.kind == LabelKind::kFields) element.fields = std::move(fields);
  if (element.HasText()) element.text = std::move(text);
  // The count in the head is the limit: with a count of 2 a third element is dropped. Fewer
  // elements than announced are accepted.
  if (fLabel.elements.size() < static_cast<size_t>(fCount))
    fLabel.elements.push_back(std::move(element));
}

void LabelReader::UsePrintSettings() {
  const auto handleOf = [](std::string_view bytes) {
    return OwnedHandle(bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  };
  PrintRecord record;
  PMPrintSettings settings = nullptr;
  PMPageFormat format = nullptr;
  if (const OwnedHandle flat = handleOf(fSettings)) PMUnflattenPrintSettings(flat.get(), &settings);
  if (const OwnedHandle flat = handleOf(fFormat)) PMUnflattenPageFormat(flat.get(), &format);
  if (settings) record.SetSettings(settings);
  if (format) record.SetFormat(format);
  // With nothing usable in any of the three, the print record from the constructor stays.
  if (!settings && !format && !UseOldPrintRecord(record, fClassic)) return;
  const StPrintSession session;
  ValidatePrintRecord(record);
  // Labels share their print record and it is const, so a new one is made instead of changing the
  // old.
  fLabel.printRecord = std::make_shared<const PrintRecord>(record);
}

bool LabelReader::Take(Label& label) {
  if (fVersion == 0) return false;
  UsePrintSettings();
  // Brings places to the corner of the label. A top of 30 in the current version gives 30 + 18 -
  // 18 = 30 if the label's top was stored as 18. In version 65 places are those of the window, so
  // 48 + 0 - 18 gives 30 as well.
  const Point origin = fVersion == kLabelVersion   ? kCornerInWindow
                       : fVersion == kFirstVersion ? kFirstVersionShift
                                                   : Point{};
  for (LabelElement& element : fLabel.elements)
    element.bounds = {ClampToPort(element.bounds.top + origin.v - fState.label.top),
                      ClampToPort(element.bounds.left + origin.h - fState.label.left),
                      ClampToPort(element.bounds.bottom + origin.v - fState.label.top),
                      ClampToPort(element.bounds.right + origin.h - fState.label.left)};
  fLabel.Mend();
  // The usual look isn't in the document and is kept from the label that is replaced.
  fLabel.usualLook = label.usualLook;
  label = std::move(fLabel);
  return true;
}

}  // namespace

std::string WriteLabelDocument(const Label& label) {
  const OwnedHandle bytes(NewHandle(0));
  if (!bytes) return {};
  auto stream = IFFOpenHandleStream(bytes.get());
  const int32_t status = WriteLabel(*stream, label);
  // The stream is closed in any case, as that call comes first in the condition, and its own
  // status counts too. Only then are size and contents of the handle taken.
  if (IFFCloseStream(std::move(stream)) != 0 || status != 0) return {};
  return std::string(*bytes.get(), static_cast<size_t>(GetHandleSize(bytes.get())));
}

int32_t ReadLabelDocument(std::string_view bytes, Label& label) {
  if (IsLegacyLabel(bytes)) return ConvertLegacyLabel(bytes, label) ? kIFFContinue : kIFFMalformed;
  const OwnedHandle handle(NewHandleOf(bytes.data(), bytes.size()));
  if (!handle) return kIFFIOError;
  auto stream = IFFOpenHandleStream(handle.get());
  LabelReader reader(label);
  const int32_t status = IFFParse(*stream, reader);
  IFFCloseStream(std::move(stream));
  // kIFFDone is negative as well but means that the parser is through. A document that parsed
  // without a usable head ends as kIFFNotIFF below.
  if (status < 0 && status != kIFFDone) return status;
  return reader.Take(label) ? kIFFContinue : kIFFNotIFF;
}

}  // namespace zv
