// How one document is printed, and its printing: whoever keeps documents of his own has one of
// these for each. Settings travel to other systems in a form that doesn't depend on this one.
//
//   if (!fPrinting.PrintDialog()) return;
//   for (VPainter* page = fPrinting.BeginDocument(name); page;) {
//     ...
//     if (isOver || !fPrinting.NextPage()) break;
//   }
//   fPrinting.EndDocument();
//
// Lengths are hundredths of a millimetre.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {

struct PageEdges {
  int32_t left = 0, right = 0, top = 0, bottom = 0;
  bool operator==(const PageEdges&) const = default;
};
struct PageSetupRecord {
  int16_t paperKind = -1;  // see paper_kinds.h; 0: the size was set by itself
  bool isLandscape = false;
  int32_t paperWidth = 0, paperHeight = 0;
  PageEdges printerMargins;  // where it can't print
  PageEdges margins;         // that the user wants: never less than those
  int16_t scale = 100;       // percent
  int16_t horizontalResolution = 0, verticalResolution = 0;  // dots per inch

  bool operator==(const PageSetupRecord&) const = default;
};

// What becomes of settings that were read.
enum PrintSettingsError : int16_t {
  kNoPrintStream = -3,
  kNoPlatformSettings = 300,  // only those that hold everywhere
  kNoPrintSettings = 301,
  kPrintSettingsChanged = 302,  // this system can't print like that
};

class VPrintSession final : public VObject {
 public:
  VPrintSession() { Reset(); }
  ~VPrintSession() override { EndDocument(); }
  VPrintSession(const VPrintSession&) = delete;
  VPrintSession& operator=(const VPrintSession&) = delete;

  void Reset();  // as the printing system proposes

  // False: cancelled, or a document is being printed.
  bool PageSetupDialog();
  bool PrintDialog(PView jobName);  // which "Save as PDF" proposes

  // --- Settings ---

  const PageSetupRecord& GetPageSetup() const { return fSetup; }
  void SetPageSetup(const PageSetupRecord& setup);
  void SetLandscape(bool isLandscape);
  void SetScale(int32_t percent);  // lengths count in it
  void SetMargins(const PageEdges& margins);
  void SetPaperSize(int32_t widthInPoints, int32_t heightInPoints);
  void SetCopies(uint32_t copies) { PMSetCopies(fRecord.Settings(), copies); }
  void SetPages(uint32_t first, uint32_t last);
  // The path is needed for files alone.
  void SetDestination(PrintDestinationKind kind, std::u16string path = {});

  // --- Pages ---

  // Waits for the printer. Each begins with the paper's corner at (0, 0). Null: it was cancelled,
  // or there is no printer. Pages that the user doesn't want are drawn and thrown away.
  VPainter* BeginDocument(PView jobName);
  bool NextPage();  // false: no more are wanted
  // 0 or an error, also kPMCancel.
  int16_t EndDocument();
  // What can be drawn on, in points.
  VRect GetPrintableArea() const;

  // --- Documents that keep their settings ---

  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

 private:
  void Update();  // from the record
  bool ReadChunk(VStream& stream, OSType tag, PageSetupRecord& setup, bool& isComplete);
  void BeginPage();

  PrintRecord fRecord;
  PageSetupRecord fSetup;
  // Settings of another system, which go back to it unless something has changed here.
  struct {
    std::string bytes;
    PageSetupRecord setup;
  } fForeign;

  // While a document is open.
  std::unique_ptr<VPainter> fPainter;
  std::unique_ptr<PrintRecord> fReplaced;  // the program's own settings
};

}  // namespace zv
