// Reports as documents without pages: a text with tabs, and a web page. They are written as a whole
// when the report is complete; one that was there before stays until then.
#pragma once

#include <string>

#include "report/outputs/output.h"
#include "toolbox/core/handle_buffer.h"
#include "toolbox/core/pstring.h"

namespace zv {

class QRDocumentOutput : public CQR_Output {
 public:
  bool Prepare(const CQR_Document& report) override;  // the user names the document, unless it is
  int16_t End(bool isComplete) override;

 protected:
  QRDocumentOutput(OSType type, PView extension) : fType(type), fExtension(extension) {}
  virtual std::string TakeText() = 0;  // in UTF-8

 private:
  const OSType fType;
  const PView fExtension;
  PStr<255> fPath;
};

// UTF-8, a line for each printed one, tabs between its cells.
class CQR_FileOutput final : public QRDocumentOutput {
 public:
  CQR_FileOutput() : QRDocumentOutput("TEXT"_4, ".txt") { fText.isForSpreadsheets = true; }
  bool Begin(const QRTable& table) override { return fText.Begin(table); }
  bool Write(const QRLine& line) override { return fText.Write(line); }

 private:
  std::string TakeText() override;

  QRTextInMemory fText;
};

// A table in HTML, in the page that the report has for it, or in a plain one.
class CQR_HTML_Output final : public QRDocumentOutput {
 public:
  explicit CQR_HTML_Output(std::string page);
  ~CQR_HTML_Output() override;
  bool Begin(const QRTable& table) override;
  bool Write(const QRLine& line) override;

 private:
  std::string TakeText() override;
  bool Append(std::string_view markup) { return HBufAppendText(fBody, markup) == 0; }
  void AppendRow(const QRLine& line);

  std::string fPage;
  int16_t fTable = 0;
  HBuf fBody;
};

std::string ReportTextAsUtf8(std::string_view text);

}  // namespace zv
