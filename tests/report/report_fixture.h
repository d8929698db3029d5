// Reports on the firms and people of the test's database, as texts.
#pragma once

#include <string>
#include <vector>

#include "net/link/query_lines.h"
#include "report/report_area.h"
#include "report/run/report_run.h"
#include "tests/data/records/records_fixture.h"
#include "tests/lang/interp/run/record_methods.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// Each test starts with both tables fully selected and no record loaded. Expected texts are
// checked by building a document with ReportOf and running it with TextOfReport.
class ReportTest : public WithRecordMethods<RecordsTest> {
 protected:
  void SetUp() override {
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    RecordsTest::SetUp();
    StartLanguage();
    SelectAllRecords(kFirms);
    SelectAllRecords(kPeople);
    UnloadCurrentRecord(kFirms);
    UnloadCurrentRecord(kPeople);
  }
  void TearDown() override {
    RecordsTest::TearDown();
    ToolboxShutdown();
  }

  // Sources become columns from left to right. The order counts columns from 1, and a minus sign
  // means descending, so {1, -3} sorts by the first column and then by the third, highest first.
  static CQR_Document ReportOf(int16_t table, const std::vector<std::string>& sources,
                               const std::vector<int16_t>& order = {}) {
    CQR_Document report(table);
    for (const std::string& source : sources)
      EXPECT_TRUE(report.InsertColumn(INT16_MAX, CQR_Data_Ref::FromText(table, source))) << source;
    report.SetSortOrder(order);
    return report;
  }

  // Cells end with "|" and lines with a line end.
  static std::string TextOfReport(const CQR_Document& report) {
    QRTextInMemory output;
    const int16_t error = RunReport(report, output);
    // A failed run gives this text alone, without the lines written so far, so callers can tell it
    // by how it begins.
    if (error != 0) return "error " + std::to_string(error);
    std::string shown;
    for (const char character : output.text) {
      if (character == '\t' || character == '\r') shown += '|';
      if (character == '\r') shown += '\n';
      if (character != '\t' && character != '\r') shown += character;
    }
    return shown;
  }
};

}  // namespace zv
