/*
 * Turns a page into bytes and back: settings, objects and publications, in that order. The field
 * templates run with a FieldWriter and a FieldReader alike, so one list of fields gives the layout
 * for both directions, and moving a field changes how stored pages are read. WritePage and
 * ReadPage handle a page that stands alone, with signature and version in front; the functions for
 * settings and publications also serve the block inside pictures. Reading fills a StoredPage, Mend
 * replaces settings out of range, and LoadPage touches the document only after everything was
 * read.
 */
#include "chart/document/storage/page_stream.h"

#include <algorithm>

#include "chart/document/storage/stored_fields.h"

namespace zv {
namespace {

constexpr uint32_t kSignature = "CTDC"_4;
constexpr size_t kSettingsSize = 762, kPrintRecordSize = 120;

// --- Settings ---

struct ViewFields {
  DocPoint origin;
  Fixed zoom = 1 << 16;
};

template <class Fields>
void ViewOfPage(Fields& fields, ViewFields& view) {
  // Derived from the zoom: 1 << 16 gives 1 << 22. In reading, this and the locals below only
  // receive the stored values, which are then dropped; origin and zoom alone reach the caller.
  Fixed scale = view.zoom << 6;
  uint8_t isLevel = 1, spare = 0;
  Fixed one = 1 << 16, none = 0;
  fields.Keep(1);
  fields.Skip(6);
  fields(view.origin.h, view.origin.v, view.zoom, scale, scale);
  fields(isLevel, spare, one, none, none, one, none, none);
}

template <class Fields>
void SizeOfPage(Fields& fields, PageFormat& size) {
  fields(size.marginLeft, size.marginRight, size.marginTop, size.marginBottom, size.width,
         size.height, size.extent);
}

template <class Fields>
void FieldsOfPage(Fields& fields, PageSettings& page, int32_t& lastId) {
  // Written with these fixed values. Reading takes what is stored and drops it, so that the fields
  // behind them are found in their places.
  uint8_t handleStyle = 2, arrowhead = 1;
  Fixed rulerFactor = 1 << 16;
  fields.Keep(1);
  fields(page.isEnterable, page.scrollsWhileTracking, page.rulerOriginIsLocked, page.alerts,
         page.printsAcrossFirst, page.framesArea, page.showsMenuBar, page.showsHorizontalBar,
         page.showsVerticalBar, page.showsChartButton, page.showsTools, page.showsVerticalRuler,
         page.showsHorizontalRuler, page.showsPageFrame, page.showsExtentFrame, page.showsZoom,
         page.showsValues, page.fitsZoom, page.tool, page.toolStays, page.snapsToGrid,
         page.gridStep, page.lastClick, page.chartKind, handleStyle, page.justification, page.font,
         page.fontSize, page.fontFace);
  fields.Colour(page.textColour);
  fields.Line(page.line);
  fields.Fill(page.fill);
  fields(page.cornerRadius, arrowhead, page.lineEnds, page.owner, page.rulerParts, page.rulerLabel,
         page.rulerStep);
  constexpr uint32_t kHasPublisher = "Publ"_4;
  // The publisher counts only behind this marker. Writing sets the marker if the publisher isn't
  // 0; reading overwrites it with the stored word, and any other word clears the publisher.
  uint32_t hasPublisher = page.publisher != 0 ? kHasPublisher : 0;
  fields(hasPublisher, page.publisher);
  if (hasPublisher != kHasPublisher) page.publisher = 0;
  // A Rect has 8 bytes, so 20 are passed over.
  fields.Skip(3 * sizeof(Rect) - 4);  // where rulers are in a window
  for (auto* patterns : {&page.fillPatterns, &page.linePatterns})
    for (Pattern& pattern : *patterns) fields.Bytes(pattern.pat, sizeof pattern.pat);
  fields(rulerFactor, page.rulerOrigin.h, page.rulerOrigin.v, lastId);
  fields.Skip(4);
  fields(page.storing, page.asksToSave);
  fields.Keep(1);
}

// What would never end, or divide by 0.
void Mend(StoredPage& page) {
  const PageSettings usual;
  PageSettings& settings = page.settings;
  // As Fixed numbers these are 2048 / 65536 = 1/32 and 4194304 / 65536 = 64. A zoom of 0, as a
  // block padded with zeros can give, becomes the usual one.
  constexpr Fixed kLeastZoom = 1 << 11, kMostZoom = 1 << 22;
  if (settings.zoom < kLeastZoom || settings.zoom > kMostZoom) settings.zoom = usual.zoom;
  if (settings.gridStep <= 0) settings.gridStep = usual.gridStep;
  if (settings.rulerStep <= 0) settings.rulerStep = usual.rulerStep;
  if (settings.rulerLabel <= 0) settings.rulerLabel = usual.rulerLabel;
  if (settings.rulerParts <= 0) settings.rulerParts = usual.rulerParts;
  if (settings.tool < 0 || settings.tool >= kChartTools) settings.tool = kArrowTool;
  PageFormat& size = page.contents.size;
  const PageFormat usualSize;
  if (size.width <= 0 || size.width > kLongestSide) size.width = usualSize.width;
  if (size.height <= 0 || size.height > kLongestSide) size.height = usualSize.height;
  // Comes after width and height, because UsualExtent works from the mended size. The limit is
  // computed in 64 bits so that four times the longest side can't overflow.
  const DocRect& extent = size.extent;
  if (extent.Width() <= 0 || extent.Height() <= 0 || extent.Width() > 4 * int64_t{kLongestSide} ||
      extent.Height() > 4 * int64_t{kLongestSide})
    size.extent = UsualExtent(size);
}

// The reader remembers that it ran out, so single reads go without a test and are judged together
// here.
PageError ErrorOf(const ByteReader& bytes) { return bytes.Ok() ? kPageIsSound : kPageEndsEarly; }

}  // namespace

void WriteSettings(const ChartDocument& document, ByteWriter& bytes) {
  // The length goes out before the fields, so they have to add up to exactly this; otherwise the
  // print record behind them would be looked for in the wrong place.
  bytes.U32(kSettingsSize);
  // The templates take references that they may write through, so they get copies and the document
  // stays const.
  PageSettings settings = document.settings;
  PageFormat size = document.GetSize();
  int32_t lastId = document.GetLastId();
  ViewFields view{settings.origin, settings.zoom};
  FieldWriter fields(bytes, settings.others);
  ViewOfPage(fields, view);
  SizeOfPage(fields, size);
  FieldsOfPage(fields, settings, lastId);
  const bool hasPrintRecord = size.printRecord.size() == kPrintRecordSize;
  // A print record of any other size is left out and leaves a length of 0.
  bytes.U16(hasPrintRecord ? kPrintRecordSize : 0);
  if (hasPrintRecord) bytes.Bytes(size.printRecord);
}

PageError ReadSettings(ByteReader& bytes, PageByteOrder from, StoredPage& page) {
  const int32_t length = bytes.S32();
  if (length <= 0 || !bytes.Expect(length)) return kDamagedPage;
  std::string block(bytes.Bytes(static_cast<size_t>(length)));
  // Blocks of other lengths are brought to size: 700 bytes get 62 zeros, 800 lose the last 38.
  // `bytes` has passed the full stored length in both cases, so the print record is still found.
  block.resize(kSettingsSize, 0);
  ByteReader inBlock(block, from.order);
  FieldReader fields(inBlock);
  fields.SetSwapped(from.order != std::endian::big);
  ViewFields view;
  ViewOfPage(fields, view);
  SizeOfPage(fields, page.contents.size);
  FieldsOfPage(fields, page.settings, page.lastId);
  page.settings.origin = view.origin;
  page.settings.zoom = view.zoom;
  // Moved only after the last field, since the readers look into `block`. WriteSettings hands
  // these bytes to its FieldWriter.
  page.settings.others = std::move(block);

  const int16_t print = bytes.S16();
  if (print > 0) {
    if (!bytes.Expect(print)) return kPageEndsEarly;
    const std::string_view record = bytes.Bytes(static_cast<size_t>(print));
    // Those of other machines are proposed anew: the printer isn't here anyway.
    if (record.size() == kPrintRecordSize && from.order == std::endian::big)
      page.contents.size.printRecord = record;
  }
  Mend(page);
  return ErrorOf(bytes);
}

// --- Publications ---

void WritePublications(const std::vector<ChartPublication>& publications, ByteWriter& bytes) {
  constexpr size_t kName = 32;
  bytes.U16(static_cast<uint16_t>(publications.size()));
  for (const ChartPublication& publication : publications) {
    bytes.U32(publication.kind);
    bytes.PStringSlot(publication.name, kName);
    bytes.U16(static_cast<uint16_t>(publication.objects.size()));
    for (const int32_t id : publication.objects) bytes.U32(static_cast<uint32_t>(id));
  }
}

PageError ReadPublications(ByteReader& bytes, StoredPage& page) {
  // The least is a publication without objects: 4 bytes of kind, 32 of name and 2 for the count.
  constexpr size_t kName = 32, kLeast = 38;
  const int16_t count = bytes.S16();
  // Checked before the loop, so a wild count is refused at once: 1000 publications need at least
  // 38000 bytes.
  if (!bytes.Expect(count, kLeast)) return kDamagedPage;
  for (int16_t i = 0; i < count; ++i) {
    ChartPublication publication{.kind = bytes.U32()};
    publication.name = bytes.PStringSlot(kName);
    const int16_t objects = bytes.S16();
    if (!bytes.Expect(objects, sizeof(int32_t))) return kDamagedPage;
    for (int16_t n = 0; n < objects; ++n) {
      const int32_t id = bytes.S32();
      // Ids without an object are dropped, and so is a publication that has none left. This needs
      // the objects to be read already and not yet renumbered.
      if (FindObject(page.contents.objects, id, true)) publication.objects.push_back(id);
    }
    if (!publication.objects.empty()) page.contents.publications.push_back(std::move(publication));
  }
  return ErrorOf(bytes);
}

// --- Whole pages ---

std::string WritePage(const ChartDocument& document) {
  ByteWriter bytes;
  bytes.U32(kSignature);
  bytes.U32(kNewestPage);
  // ReadPage passes over these three words. There is no directory here: a part starts where the
  // one before it ends, so the order of the calls is the format.
  for (const uint16_t word : {1, 0, 0}) bytes.U16(word);
  WriteSettings(document, bytes);
  WriteObjects(document.GetObjects(), bytes);
  WritePublications(document.GetPublications(), bytes);
  return std::string(bytes.View());
}

PageError ReadPage(std::string_view data, StoredPage& page) {
  PageByteOrder from;
  ByteReader signature(data);
  const uint32_t first = signature.U32();
  // The signature is first read as big-endian. If its bytes come out reversed, the page is
  // little-endian, and a second reader starts again in that order.
  if (first == ReverseBytes(kSignature))
    from.order = std::endian::little;
  else if (first != kSignature)
    return kNoPage;
  ByteReader bytes(data, from.order);
  bytes.Skip(sizeof first);
  from.version = bytes.U32();
  if (!bytes.Ok()) return kPageEndsEarly;
  if (from.version < kOldestPage) return kPageTooOld;
  if (from.version > kNewestPage) return kPageTooNew;
  bytes.Skip(3 * sizeof(int16_t));

  // Kept apart from `page`, which stays as it was if any part fails.
  StoredPage read;
  if (const PageError error = ReadSettings(bytes, from, read)) return error;
  if (const PageError error = ReadObjects(bytes, from, read.contents.objects)) return error;
  if (const PageError error = ReadPublications(bytes, read)) return error;
  // Renumbering earlier could make publications miss their objects or find others.
  NumberObjects(read.contents.objects, read.lastId);
  page = std::move(read);
  return kPageIsSound;
}

// On an error the document keeps its contents, as Replace is reached only with a complete page.
PageError LoadPage(std::string_view bytes, ChartDocument& document) {
  StoredPage page;
  if (const PageError error = ReadPage(bytes, page)) return error;
  document.Replace(std::move(page.contents), std::move(page.settings), page.lastId);
  return kPageIsSound;
}

}  // namespace zv
