/*
 * Stores a report as bytes and makes a report out of such bytes again. WriteReport runs a Writer
 * over the report, its columns, cells and page texts; ReadReport lets CQR_DocumentIFFReader walk
 * through the chunks and runs a Reader over the same field templates, so both directions share one
 * order of fields. Chunks don't say what they belong to: a line goes to the column read last,
 * borders to the column or line read last, so the order of writing carries the structure. What was
 * read passes through MakeSound before it replaces the caller's report.
 */
#include "report/model/report_stream.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "iff/iff_file.h"

namespace zv {
namespace {

constexpr std::string_view kMark = "ZQR1";
// The first word of the chunks, except those of borders. The reading side has to take it before
// the fields, or they would all be off by two bytes.
constexpr int16_t kVersion = 1;

enum ChunkId : int32_t {
  kReportForm = "REPT"_4,
  kReportChunk = "REPO"_4,
  kColumnChunk = "COLU"_4,
  kLineChunk = "LINE"_4,
  kHeaderChunk = "HEAD"_4,
  kFooterChunk = "FOOT"_4,
  kTitleBorders = "TBrd"_4,
  kBorders = "Brdr"_4,
};

// Writes the fields of a chunk. The reader below has the same calls, so each kind of chunk has one
// list of fields for both.
class Writer {
 public:
  explicit Writer(CIFF_File& file) : fFile(file) {}
  static constexpr bool kReads = false;

  void Word(int16_t value) { Note(fFile.WriteShort(value)); }
  void Long(int32_t value) { Note(fFile.WriteLong(value)); }
  void Byte(uint8_t value) { Note(fFile.WriteByte(value)); }
  void Flag(bool value) { Byte(value); }
  void Text(const std::string& text) {
    VMacText stored;
    stored.SetChars(text, kMacCharSet);
    Note(fFile.WriteString(stored));
  }
  void Bytes(const std::string& bytes) {
    Long(static_cast<int32_t>(bytes.size()));
    Note(fFile.WriteBytes(bytes.data(), static_cast<int32_t>(bytes.size())));
  }
  bool Ok() const { return fStatus == kIFFContinue; }

  // The size is known only when the fields are written, so the chunk is begun without one. The
  // fields run even if an earlier call failed, as Note has kept that failure.
  template <class Fields>
  void Chunk(int32_t id, const Fields& fields) {
    Note(fFile.BeginChunk(id, kIFFSizeUnknown));
    fields();
    Note(fFile.EndChunk());
  }
  // Keeps the first status that isn't kIFFContinue. Later calls can't cover it, so the field lists
  // test nothing and one look at Ok in the end is enough.
  void Note(int32_t status) {
    if (fStatus == kIFFContinue) fStatus = status;
  }

 private:
  CIFF_File& fFile;
  int32_t fStatus = kIFFContinue;
};

// Behind the end of its chunk, values stay as they are.
class Reader {
 public:
  Reader(CIFF_File& file, const IFFContext& chunk) : fFile(file), fChunk(chunk) {}
  static constexpr bool kReads = true;

  template <class T>
  void Word(T& value) {
    int16_t read;
    if (Has(sizeof read) && Note(fFile.ReadShorts(&read, sizeof read)))
      value = static_cast<T>(read);
  }
  // Reads into a local of the stored width and casts afterwards, because T may be an enum, such as
  // the kind of the report. A number that the enum doesn't have gets through here; MakeSound turns
  // it down.
  template <class T>
  void Long(T& value) {
    int32_t read;
    if (Has(sizeof read) && Note(fFile.ReadLongs(&read, sizeof read))) value = static_cast<T>(read);
  }
  void Byte(uint8_t& value) {
    if (Has(1)) Note(fFile.ReadBytes(&value, 1));
  }
  // Starts from the present value, so a chunk that has ended leaves the flag alone; `repeats`, for
  // one, is true in a new column. Any byte but 0 counts as true.
  void Flag(bool& value) {
    uint8_t byte = value;
    Byte(byte);
    value = byte != 0;
  }
  void Text(std::string& text) {
    VMacText read;
    if (Has(1) && Note(fFile.ReadString(read)))
      text.assign(static_cast<const char*>(read.GetCPointer()),
                  static_cast<size_t>(read.GetLength()));
  }
  void Bytes(std::string& bytes) {
    int32_t size = 0;
    Long(size);
    // The length is compared with the rest of the chunk before memory is taken: a length of
    // 2000000000 with 40 bytes left leaves `bytes` as it was.
    if (size < 0 || !Has(size)) return;
    bytes.resize(static_cast<size_t>(size));
    Note(fFile.ReadBytes(bytes.data(), size));
  }
  bool Ok() const { return fStatus == kIFFContinue; }
  int32_t Status() const { return fStatus; }

 private:
  // False after a failure too, so the rest of a field list then runs through without reading.
  bool Has(int64_t size) const { return Ok() && fChunk.BytesLeft() >= size; }
  // Tells whether this one call went well, while fStatus keeps the first failure for Status.
  bool Note(int32_t status) {
    if (fStatus == kIFFContinue) fStatus = status;
    return status == kIFFContinue;
  }

  CIFF_File& fFile;
  const IFFContext& fChunk;
  int32_t fStatus = kIFFContinue;
};

// --- What the chunks hold ---

template <class Stream, class Font>
void FontFields(Stream& stream, Font& font) {
  // The order of the calls is the stored order. A column's chunk has two fonts in a row, so one
  // more field here would shift the second font in documents that were stored without it.
  stream.Text(font.name);
  stream.Word(font.size);
  stream.Byte(font.style);
  stream.Word(font.alignment);
  stream.Long(font.color);
  stream.Long(font.background);
  stream.Long(font.secondBackground);
}

template <class Stream, class Borders>
void BorderFields(Stream& stream, Borders& borders) {
  // The places are named one by one, so the stored order is fixed here. Each takes a byte and a
  // long, which makes 30 bytes in all.
  for (const int place :
       {kQRLeft, kQRTop, kQRInnerHorizontal, kQRInnerVertical, kQRRight, kQRBottom}) {
    stream.Byte(borders[place].kind);
    stream.Long(borders[place].color);
  }
}

template <class Stream, class Report>
void ReportFields(Stream& stream, Report& report) {
  stream.Word(report.table);
  stream.Long(report.kind);
  stream.Word(report.rulerUnit);
  stream.Flag(report.asksForSettings);
  stream.Word(report.output.kind);
  stream.Bytes(report.output.webPage);
  stream.Bytes(report.print);
}

template <class Stream, class Column>
void ColumnFields(Stream& stream, Column& column) {
  stream.Text(column.title);
  stream.Text(column.format);
  stream.Word(column.width);
  stream.Flag(column.isHidden);
  stream.Flag(column.repeats);
  stream.Flag(column.hidesTitle);
  stream.Flag(column.hidesRecords);
  FontFields(stream, column.titleLook.font);
  FontFields(stream, column.recordLook.font);
}

template <class Stream, class Cell>
void CellFields(Stream& stream, Cell& cell) {
  stream.Text(cell.text);
  stream.Byte(cell.statistics);
  stream.Word(cell.spacing);
  stream.Flag(cell.isHidden);
  FontFields(stream, cell.look.font);
}

template <class Stream, class PageText>
void PageTextFields(Stream& stream, PageText& page) {
  for (auto& text : page.texts) stream.Text(text);
  stream.Word(page.height);
  stream.Bytes(page.picture);
  stream.Word(page.pictureAlignment);
  FontFields(stream, page.font);
}

// --- Writing ---

void WriteColumn(Writer& writer, const QRColumn& column) {
  // Borders follow the chunk that they belong to. If a line came before the column's own kBorders,
  // the reader would give those borders to the line.
  writer.Chunk(kColumnChunk, [&] {
    writer.Word(kVersion);
    // A column without source writes an empty record, so that the fields behind it keep their
    // places.
    const auto source = column.source ? column.source->ToStored() : CQR_Data_Ref::Stored();
    writer.Text(source.database);
    writer.Bytes(source.tokens);
    writer.Text(source.text);
    writer.Flag(source.isRefused);
    ColumnFields(writer, column);
  });
  writer.Chunk(kTitleBorders, [&] { BorderFields(writer, column.titleLook.borders); });
  writer.Chunk(kBorders, [&] { BorderFields(writer, column.recordLook.borders); });
  for (const QRCell& cell : column.cells) {
    writer.Chunk(kLineChunk, [&] {
      writer.Word(kVersion);
      CellFields(writer, cell);
    });
    writer.Chunk(kBorders, [&] { BorderFields(writer, cell.look.borders); });
  }
}

void WriteChunks(Writer& writer, const CQR_Document& report) {
  // Has to be the first chunk, because ReadColumn binds each source to report.table as it comes.
  // The sort order ends the chunk, its count before its entries.
  writer.Chunk(kReportChunk, [&] {
    writer.Word(kVersion);
    ReportFields(writer, report);
    writer.Word(static_cast<int16_t>(report.sortOrder.size()));
    for (const int16_t column : report.sortOrder) writer.Word(column);
  });
  for (const QRColumn& column : report.columns) WriteColumn(writer, column);
  for (const bool isHeader : {true, false})
    writer.Chunk(isHeader ? kHeaderChunk : kFooterChunk, [&] {
      writer.Word(kVersion);
      PageTextFields(writer, report.PageText(isHeader));
    });
}

// --- Reading ---

class CQR_DocumentIFFReader final : public CIFF_File {
 public:
  CQR_DocumentIFFReader(VStream& stream, QROrigin origin) : CIFF_File(stream), fOrigin(origin) {
    SetStart(kMark.size());
  }

  // Enters the first FORM of the type REPT; fIsInside keeps a further one from being entered.
  // NextChunk gives a chunk's id as a positive number, and else a status. kIFFDone, which
  // ReadReport waits for, needs both the regular end of the group and a report chunk within it.
  int32_t Form(IFFContext& context) override {
    if (context.groupType != kReportForm || std::exchange(fIsInside, true)) return kIFFContinue;
    IFFContext form;
    int32_t status = EnterGroup(form);
    while (status == kIFFContinue) {
      status = NextChunk();
      if (status > 0) status = ReadChunk(status, form);
    }
    if (status != kIFFEndOfGroup) return status;
    LeaveGroup();
    return fHasReport ? kIFFDone : kIFFMalformed;
  }

  CQR_Document report;
  // Stays apart from report.sortOrder until MakeSound fits the cells to it.
  std::vector<int16_t> order;

 private:
  int32_t ReadChunk(int32_t id, const IFFContext& chunk) {
    Reader reader(*this, chunk);
    // These chunks have no version word. Borders that come before any column have no look to go to
    // and are passed over.
    if (id == kTitleBorders || id == kBorders) {
      if (QRLook* look = id == kTitleBorders ? fTitleLook : fLook)
        BorderFields(reader, look->borders);
      return reader.Status();
    }
    int16_t version = 0;
    switch (id) {
      case kReportChunk:
        reader.Word(version);
        ReportFields(reader, report);
        ReadOrder(reader);
        fHasReport = true;
        break;
      case kColumnChunk:
        reader.Word(version);
        ReadColumn(reader);
        break;
      case kLineChunk:
        // A line without a column to go to makes the whole document malformed.
        if (report.columns.empty()) return kIFFMalformed;
        reader.Word(version);
        CellFields(reader, report.columns.back().cells.emplace_back());
        // The next kBorders is for this line. The pointer has to be set anew after emplace_back,
        // which may have moved the cells that it led to.
        fLook = &report.columns.back().cells.back().look;
        break;
      case kHeaderChunk:
      case kFooterChunk:
        reader.Word(version);
        PageTextFields(reader, report.PageText(id == kHeaderChunk));
        break;
      default: break;
    }
    return reader.Status();
  }

  // Columns count from 1, so a 0 is no entry; it is what the local keeps when the chunk is over.
  // With a count of 5 and two entries stored, the order gets those two and the loop ends.
  void ReadOrder(Reader& reader) {
    int16_t count = 0;
    for (reader.Word(count); count > 0 && reader.Ok(); --count) {
      int16_t column = 0;
      reader.Word(column);
      if (column == 0) return;  // the chunk has ended
      order.push_back(column);
    }
  }

  void ReadColumn(Reader& reader) {
    QRColumn& column = report.columns.emplace_back();
    CQR_Data_Ref::Stored source;
    reader.Text(source.database);
    reader.Bytes(source.tokens);
    reader.Text(source.text);
    reader.Flag(source.isRefused);
    column.source = CQR_Data_Ref::FromStored(report.table, source, fOrigin == QROrigin::kHere);
    ColumnFields(reader, column);
    // Both pointers are replaced together, since the emplace_back above may have moved the earlier
    // columns. Until a line follows, kBorders means the records of this column.
    fTitleLook = &column.titleLook;
    fLook = &column.recordLook;
  }

  const QROrigin fOrigin;
  bool fIsInside = false, fHasReport = false;
  QRLook *fTitleLook = nullptr, *fLook = nullptr;  // of the last column, and of its last line
};

// --- What comes from outside can be used like any other report ---

void MakeSound(CQR_FontInfo& font) {
  // A size of 0 becomes 1, one of 500 becomes 99.
  font.size = std::clamp(font.size, kQRLeastSize, kQRLargestSize);
}

void MakeSound(QRColumn& column, size_t rows) {
  column.width = std::max<int16_t>(column.width, 0);
  MakeSound(column.titleLook.font);
  MakeSound(column.recordLook.font);
  // A document may have too few or too many lines for a column. Missing ones are added as empty
  // cells and surplus ones dropped, because StatisticOf in the chart output, for one, takes a cell
  // by the number of its group without asking how many there are.
  column.cells.resize(rows);
  for (QRCell& cell : column.cells) {
    MakeSound(cell.look.font);
    // Drops the bits that stand for no statistic: 65 becomes 1, the sum.
    cell.statistics &= kQRAllStatistics;
  }
}

bool MakeSound(CQR_Document& report, std::vector<int16_t> order) {
  if (report.kind != CQR_Document::kList && report.kind != CQR_Document::kCrossTable) return false;
  // This is 32766, so CountColumns fits in int16_t, and so do the entries of the sort order, which
  // count from 1 and are negative for descending.
  constexpr size_t kMostColumns = std::numeric_limits<int16_t>::max() - 1;
  if (report.columns.size() > kMostColumns) return false;
  // The chart output takes the columns 0 to 2 of a cross table without asking. Missing ones are
  // added without a source.
  if (report.kind == CQR_Document::kCrossTable) report.columns.resize(3);
  // A line for each entry: those that make no sense go with theirs.
  report.sortOrder = order;
  // The cells are fitted to the order as it was read, and only then does SetSortOrder remove bad
  // entries. With three columns and the order 2, 9, 1 there are first cells for three groups and
  // the total; then the 9 goes with its line, and the lines of 2 and 1 keep their looks. The other
  // way round, cells would end up with the wrong groups.
  for (QRColumn& column : report.columns)
    MakeSound(column, static_cast<size_t>(report.CountRows()));
  report.SetSortOrder(order);
  report.rulerUnit = std::clamp<int16_t>(report.rulerUnit, kQRPoints, kQRInches);
  if (report.output.kind < kQRToPrinter || report.output.kind > kQRToWebPage)
    report.output.kind = kQRToPrinter;
  for (QRPageText* page : {&report.header, &report.footer}) {
    MakeSound(page->font);
    page->height = std::max<int16_t>(page->height, 0);
    page->pictureAlignment = std::clamp<int16_t>(page->pictureAlignment, 0, 2);
  }
  return true;
}

}  // namespace

// Gives all or nothing: one failed call makes the result empty, so no report that is cut short
// gets out.
std::string WriteReport(const CQR_Document& report) {
  VHandleStream stream;
  if (stream.DoOpenWriting() != 0) return {};
  // The mark is no part of the IFF data. It is put in front directly, and SetStart lets the file
  // begin behind it, as the reader's constructor does.
  stream.PutData(kMark.data(), kMark.size());
  CIFF_File file(stream);
  file.SetStart(kMark.size());
  Writer writer(file);
  IFFContext document, form;
  writer.Note(file.OpenWrite(document, kIFFSizeUnknown));
  writer.Note(file.BeginGroup("FORM"_4, kIFFSizeUnknown, kReportForm, form));
  WriteChunks(writer, report);
  writer.Note(file.EndGroup());
  // Closing stands before Ok, so it happens after a failed write too; the other way round && would
  // skip it.
  const bool isWhole = stream.DoCloseWriting(true) == 0 && writer.Ok();
  const OwnedHandle bytes = stream.TakeHandle();
  if (!isWhole || !bytes) return {};
  return {*bytes.get(), static_cast<size_t>(GetHandleSize(bytes.get()))};
}

bool ReadReport(std::string_view bytes, QROrigin origin, CQR_Document& report) {
  if (!bytes.starts_with(kMark) || bytes.size() > std::numeric_limits<int32_t>::max()) return false;
  VPtrStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
  if (stream.DoOpenReading() != 0) return false;
  CQR_DocumentIFFReader reader(stream, origin);
  const bool isRead = reader.Parse() == kIFFDone;
  stream.DoCloseReading();
  if (!isRead || !MakeSound(reader.report, std::move(reader.order))) return false;
  // No test comes after this, so the old report may now be taken apart: its path moves over, and
  // the rest is replaced.
  reader.report.output.path = std::move(report.output.path);
  report = std::move(reader.report);
  return true;
}

}  // namespace zv
