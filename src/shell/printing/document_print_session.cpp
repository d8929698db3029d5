/*
 * Keeps the print settings of a document twice: in the system's print record, and as plain numbers
 * in fSetup. Setters for paper, orientation and scale change the record, then Update reads back
 * what the system made of it. For printing, BeginDocument puts this record in place of the
 * program's, NextPage moves on and EndDocument puts the old one back; fReplaced marks that time
 * and locks the dialogs. ReadFromStream and WriteToStream carry the settings as tagged chunks,
 * whose order matters.
 */
#include "shell/printing/document_print_session.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/draw/draw_port.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/stream.h"
#include "toolbox/graphics/painter/printer_painter.h"
#include "toolbox/graphics/printing/paper_kinds.h"

namespace zv {
namespace {

constexpr double kLengthsPerPoint = 2540.0 / 72;
// A point is about 35.28 lengths, and fractions are cut off: 595 points give 20990, which PointsOf
// turns into 594.
int32_t LengthOf(double points) { return TruncToLong(points * kLengthsPerPoint); }
int32_t PointsOf(int32_t length) { return TruncToLong(length / kLengthsPerPoint); }

constexpr int32_t PageEdges::*kEdges[] = {&PageEdges::left, &PageEdges::right, &PageEdges::top,
                                          &PageEdges::bottom};

void KeepApart(PageEdges& margins, const PageEdges& least) {
  for (const auto edge : kEdges) margins.*edge = std::max(margins.*edge, least.*edge);
}

uint16_t OrientationOf(bool isLandscape) { return isLandscape ? kPMLandscape : kPMPortrait; }

}  // namespace

// --- Settings ---

void VPrintSession::Update() {
  ValidatePrintRecord(fRecord);
  const PMPageFormat format = fRecord.Format();
  PMRect paper{}, page{};
  // The adjusted rectangles take in orientation and scale, so lengths count in the document's own
  // measure: at 50 percent a sheet 21000 wide counts as 42000.
  PMGetAdjustedPaperRect(format, &paper);
  PMGetAdjustedPageRect(format, &page);
  fSetup.paperWidth = LengthOf(paper.right - paper.left);
  fSetup.paperHeight = LengthOf(paper.bottom - paper.top);
  fSetup.printerMargins = {LengthOf(page.left - paper.left), LengthOf(paper.right - page.right),
                           LengthOf(page.top - paper.top), LengthOf(paper.bottom - page.bottom)};
  fSetup.paperKind = PaperKindFromSize(fSetup.paperWidth, fSetup.paperHeight);

  uint16_t orientation = kPMPortrait;
  PMGetOrientation(format, &orientation);
  fSetup.isLandscape = orientation == kPMLandscape || orientation == kPMReverseLandscape;
  PMResolution resolution{};
  PMGetResolution(format, &resolution);
  fSetup.horizontalResolution = static_cast<int16_t>(TruncToLong(resolution.hRes));
  fSetup.verticalResolution = static_cast<int16_t>(TruncToLong(resolution.vRes));
  // Begins with the present scale, so that the margins stay as they are if PMGetScale writes
  // nothing.
  double scale = fSetup.scale;
  PMGetScale(format, &scale);
  // At least 1, because it divides below.
  const auto percent = static_cast<int16_t>(std::clamp(TruncToLong(scale), 1, int32_t{INT16_MAX}));
  const auto before = static_cast<double>(std::exchange(fSetup.scale, percent));
  const double factor = before / percent;
  // Keeps the margins as wide on paper as before. From 100 to 50 percent the factor is 2, and 1000
  // becomes 2000. The printer's margins were just read in the new scale and need no such step.
  for (const auto edge : kEdges) fSetup.margins.*edge = TruncToLong(fSetup.margins.*edge * factor);
  KeepApart(fSetup.margins, fSetup.printerMargins);
}

void VPrintSession::Reset() {
  constexpr int32_t kStep = 500;
  fRecord = PrintRecord();
  fSetup = {};
  fForeign = {};
  Update();
  // Up to the next multiple of 500 that is greater, never equal: 635 becomes 1000, and so does
  // 500.
  for (const auto edge : kEdges)
    fSetup.margins.*edge = (fSetup.printerMargins.*edge + kStep) / kStep * kStep;
}

bool VPrintSession::PageSetupDialog() {
  if (fReplaced || !zv::PageSetupDialog(fRecord)) return false;
  Update();
  return true;
}

bool VPrintSession::PrintDialog(PView jobName) {
  SetPrintJobName(jobName);
  if (fReplaced || !PrintDialogAndBegin(fRecord)) return false;
  Update();
  return true;
}

void VPrintSession::SetPageSetup(const PageSetupRecord& setup) {
  const PMPageFormat format = fRecord.Format();
  if (setup.scale > 0) PMSetScale(format, setup.scale);
  PMSetOrientation(format, OrientationOf(setup.isLandscape));
  // Set ahead of Update, unlike in SetScale: these margins already count in the new scale and must
  // not be converted again.
  fSetup.scale = std::max(setup.scale, int16_t{1});
  fSetup.margins = setup.margins;
  if (setup.paperWidth > 0 && setup.paperHeight > 0) {
    // The sheet as it lies in the printer.
    const double factor = fSetup.scale / 100.0;
    // Back from the scaled measure to real points: 42000 at 50 percent is a sheet about 595 points
    // wide.
    double width = setup.paperWidth / kLengthsPerPoint * factor,
           height = setup.paperHeight / kLengthsPerPoint * factor;
    if (setup.isLandscape) std::swap(width, height);
    // A PMRect is top, left, bottom, right, so the height comes before the width.
    const PMRect paper{0, 0, height, width};
    PMSetPhysicalPaperSize(format, &paper);
  }
  Update();
}

void VPrintSession::SetLandscape(bool isLandscape) {
  if (isLandscape == fSetup.isLandscape) return;
  PMSetOrientation(fRecord.Format(), OrientationOf(isLandscape));
  Update();
}

void VPrintSession::SetScale(int32_t percent) {
  if (percent <= 0 || percent > INT16_MAX || percent == fSetup.scale) return;
  // fSetup.scale keeps the old value until Update, which needs it to convert the margins.
  PMSetScale(fRecord.Format(), percent);
  Update();
}

void VPrintSession::SetMargins(const PageEdges& margins) {
  // No Update is needed: the margins live in fSetup alone, not in the print record.
  fSetup.margins = margins;
  KeepApart(fSetup.margins, fSetup.printerMargins);
}

void VPrintSession::SetPaperSize(int32_t widthInPoints, int32_t heightInPoints) {
  const PMRect paper{0, 0, double(heightInPoints), double(widthInPoints)};
  PMSetPhysicalPaperSize(fRecord.Format(), &paper);
  Update();
}

void VPrintSession::SetPages(uint32_t first, uint32_t last) {
  PMSetFirstPage(fRecord.Settings(), first);
  PMSetLastPage(fRecord.Settings(), last);
}

void VPrintSession::SetDestination(PrintDestinationKind kind, std::u16string path) {
  // A kind out of range changes nothing, and for the printer a path is dropped.
  if (kind < kPrintToPrinter || kind > kPrintToPictureFile) return;
  fRecord.destination = kind;
  fRecord.destinationPath = kind == kPrintToPrinter ? std::u16string() : std::move(path);
}

// --- Pages ---

VRect VPrintSession::GetPrintableArea() const {
  const PageEdges& margins = fSetup.margins;
  // Left, top, width and height. A paper 21000 wide with margins of 1000 on both sides gives a
  // width of 538 points.
  return {PointsOf(margins.left), PointsOf(margins.top),
          PointsOf(fSetup.paperWidth - margins.left - margins.right),
          PointsOf(fSetup.paperHeight - margins.top - margins.bottom)};
}

// The port has its (0, 0) where the printer can begin.
void VPrintSession::BeginPage() {
  // The port of the page just begun, so PrintPageBegin must have succeeded before.
  CGrafPtr port = nullptr;
  GetPort(&port);
  if (fPainter) {
    fPainter->SetPort(port);
    // The painter is kept from page to page, so the last page's pattern could still be set.
    fPainter->SetLinePattern(kPatternSolid);
  } else {
    fPainter = std::make_unique<VPrinterPainter>(port);
  }
  Rect paper;
  GetPaperRect(fRecord, paper);
  // With 18 points at the left where the printer can't print, paper.left is -18; moving the origin
  // there makes the paper's corner (0, 0).
  fPainter->PushOrigin(paper.left, paper.top);
}

// A process that prints already goes on with that.
VPainter* VPrintSession::BeginDocument(PView jobName) {
  if (fReplaced || HoldsPrintJob() || BeginPrintJob() != 0) return nullptr;
  // From here on EndDocument has something to undo. It is set before the first page begins, so
  // that a failure there also closes the job and brings the old record back.
  fReplaced = std::make_unique<PrintRecord>(GetJobPrintRecord());
  GetJobPrintRecord() = fRecord;
  SetPrintJobName(jobName);
  if (!PrintPageBegin()) {
    EndDocument();
    return nullptr;
  }
  BeginPage();
  return fPainter.get();
}

// After false the document is still open until EndDocument, whichever condition ended it.
bool VPrintSession::NextPage() {
  if (!fPainter || IsLastPrintedPage()) return false;
  // The painter gives up the port before the page it belongs to is ended.
  fPainter->ReleasePort(true);
  PrintPageEnd();
  if (GetPrintProgress().isStopped || !PrintPageBegin()) return false;
  BeginPage();
  return true;
}

int16_t VPrintSession::EndDocument() {
  // Without an open document this does nothing, so the destructor may call it after the caller
  // has.
  if (!fReplaced) return 0;
  // The painter draws in a port of the job, so it goes before the job is closed.
  fPainter = nullptr;
  const int16_t error = ClosePrintJob();
  GetJobPrintRecord() = *std::exchange(fReplaced, nullptr);
  return error;
}

// --- Documents that keep their settings ---

namespace {

constexpr OSType kStreamTag = "XPRI"_4, kReversedTag = "IRPX"_4, kNeutral = "UPRI"_4,
                 kClassic = "MPRI"_4, kFlattened = "CPRI"_4, kForeignTag = "WPRI"_4;

// In the order in which they are stored, each with 2 or 4 bytes.
template <class Setup, class Short, class Long>
void ForEachNumber(Setup& setup, Short&& visitShort, Long&& visitLong) {
  visitShort(setup.paperKind);
  // The flag passes through a 16-bit number so that one function serves reading and writing; just
  // a setup that isn't const takes it back. The order of the visits is the stored format, and
  // changing it would misread documents already saved.
  auto landscape = static_cast<int16_t>(setup.isLandscape);
  visitShort(landscape);
  if constexpr (!std::is_const_v<Setup>) setup.isLandscape = landscape != 0;
  visitLong(setup.paperWidth);
  visitLong(setup.paperHeight);
  for (const auto edge : kEdges) visitLong(setup.margins.*edge);
  visitShort(setup.scale);
  visitShort(setup.horizontalResolution);
  visitShort(setup.verticalResolution);
}

// Paper sizes are whole points on their way.
bool IsAbout(int32_t length, int32_t other) { return std::abs(int64_t{length} - other) <= 40; }

// With its length in front. What the stream doesn't hold isn't asked for.
std::string ReadBytes(VStream& stream) {
  const int32_t length = stream.GetLong();
  if (length <= 0 || length > stream.GetSize() - stream.GetPos()) return {};
  std::string bytes(static_cast<size_t>(length), '\0');
  int32_t count = length;
  stream.GetData(bytes.data(), count);
  return bytes;
}
void WriteBytes(VStream& stream, std::string_view bytes) {
  const auto length = static_cast<int32_t>(bytes.size());
  stream.PutLong(length);
  stream.PutData(bytes.data(), length);
}

template <class Object>
std::string Flatten(OSStatus (*flatten)(Object, Handle*), Object object) {
  Handle flat = nullptr;
  if (flatten(object, &flat) != kPMNoError || !flat) return {};
  // Frees the handle on return, after its bytes were copied into the result.
  const OwnedHandle owned(flat);
  return {*flat, static_cast<size_t>(GetHandleSize(flat))};
}
template <class Object>
Object Unflatten(OSStatus (*unflatten)(Handle, Object*), std::string_view bytes) {
  Object object = nullptr;
  const OwnedHandle flat(NewHandleOf(bytes.data(), bytes.size()));
  return flat && unflatten(flat.get(), &object) == kPMNoError ? object : nullptr;
}

}  // namespace

// False: nobody knows this one.
bool VPrintSession::ReadChunk(VStream& stream, OSType tag, PageSetupRecord& setup,
                              bool& isComplete) {
  switch (tag) {
    case kNeutral: {
      ForEachNumber(
          setup, [&](int16_t& number) { number = stream.GetShort(); },
          [&](int32_t& number) { number = stream.GetLong(); });
      // Numbers cut short by an error are not applied.
      if (stream.GetError() == 0) SetPageSetup(setup);
      return true;
    }
    case kFlattened: {
      stream.GetLong();  // of all that follows
      const std::string settings = ReadBytes(stream), format = ReadBytes(stream);
      const PMPrintSettings ownSettings = Unflatten(PMUnflattenPrintSettings, settings);
      const PMPageFormat ownFormat = Unflatten(PMUnflattenPageFormat, format);
      if (ownSettings) fRecord.SetSettings(ownSettings);
      if (ownFormat) fRecord.SetFormat(ownFormat);
      // Each half is used if it can be unflattened, but the settings count as complete only when
      // both could.
      isComplete |= ownSettings && ownFormat;
      return true;
    }
    case kClassic: {
      const std::string record = ReadBytes(stream);
      // The old record is a fallback: it is ignored once the flattened settings, which are written
      // before it, were complete.
      if (!isComplete) isComplete = UseOldPrintRecord(fRecord, record);
      return true;
    }
    // Kept unread, to be written back by WriteToStream.
    case kForeignTag: fForeign.bytes = ReadBytes(stream); return true;
    default: return false;
  }
}

int32_t VPrintSession::ReadFromStream(VStream& stream, int32_t) {
  Reset();
  const bool wasSwapped = stream.NeedsSwap();
  const auto setSwapped = [&stream](bool isSwapped) {
    stream.SetFormat(isSwapped ? kLittleEndian : kBigEndian, kKeepFormat);
  };
  const auto tag = static_cast<OSType>(stream.GetLong());
  // The reversed tag means that the numbers were written in the other byte order. The stream's own
  // order is restored after the chunks, for whoever reads on.
  if (tag == kReversedTag) setSwapped(!wasSwapped);
  // The session then has the proposed settings, since Reset has already run.
  if (tag != kReversedTag && tag != kStreamTag) return kNoPrintSettings;
  stream.GetLong();  // the version

  constexpr int64_t kTagSize = 4;
  bool isComplete = false;
  PageSetupRecord asked;
  while (stream.GetError() == 0 && stream.GetSize() - stream.GetPos() >= kTagSize) {
    const int64_t start = stream.GetPos();
    const auto chunk = static_cast<OSType>(stream.GetLong());
    if (!ReadChunk(stream, chunk, asked, isComplete)) {
      // Chunks have no common length field, so an unknown one can't be skipped. The stream goes
      // back to its tag, where another reader can take over.
      stream.SetPos(start);
      break;
    }
  }
  setSwapped(wasSwapped);
  const int16_t error = stream.GetError();
  // Running into the end is tolerated and what was read stays; any other error discards it all.
  if (error != 0 && error != kStreamEnd) {
    Reset();
    return error;
  }
  // A flattened format may have brought another scale, for which Update would convert the margins.
  // The ones from before are put back and raised only where this printer needs more.
  const PageEdges margins = fSetup.margins;
  Update();
  fSetup.margins = margins;
  KeepApart(fSetup.margins, fSetup.printerMargins);
  // WriteToStream compares with this to see whether anything has changed since.
  fForeign.setup = fSetup;
  // Asked for 21000, a sheet of 595 points has 20990 and passes, as 10 is within the 40 allowed.
  // Without the neutral numbers the width asked for is 0, so this reports a change, too.
  if (!IsAbout(asked.paperWidth, fSetup.paperWidth) ||
      !IsAbout(asked.paperHeight, fSetup.paperHeight) || asked.isLandscape != fSetup.isLandscape ||
      asked.scale != fSetup.scale)
    return kPrintSettingsChanged;
  return isComplete ? 0 : kNoPlatformSettings;
}

int32_t VPrintSession::WriteToStream(VStream& stream, int32_t) const {
  constexpr int32_t kVersion = 3, kLengths = 8;
  stream.PutLong(static_cast<int32_t>(kStreamTag));
  stream.PutLong(kVersion);
  // Goes first: a reader applies these numbers to its record, and the flattened settings that
  // follow may then replace them with fuller ones.
  stream.PutLong(static_cast<int32_t>(kNeutral));
  ForEachNumber(
      fSetup, [&](int16_t number) { stream.PutShort(number); },
      [&](int32_t number) { stream.PutLong(number); });
  // Any change here makes the other system's bytes outdated, so they are left out.
  if (!fForeign.bytes.empty() && fForeign.setup == fSetup) {
    stream.PutLong(static_cast<int32_t>(kForeignTag));
    WriteBytes(stream, fForeign.bytes);
  }
  const std::string settings = Flatten(PMFlattenPrintSettings, fRecord.Settings()),
                    format = Flatten(PMFlattenPageFormat, fRecord.Format());
  stream.PutLong(static_cast<int32_t>(kFlattened));
  // Counts the two 4-byte lengths as well: 300 and 200 bytes give 508.
  stream.PutLong(static_cast<int32_t>(settings.size() + format.size()) + kLengths);
  WriteBytes(stream, settings);
  WriteBytes(stream, format);
  if (const OwnedHandle classic = GetOldPrintRecord(fRecord)) {
    stream.PutLong(static_cast<int32_t>(kClassic));
    WriteBytes(stream, {*classic, static_cast<size_t>(GetHandleSize(classic.get()))});
  }
  return stream.GetError();
}

}  // namespace zv
