// Reports as documents, ".ZQR": the mark "ZQR1", then the chunks of a FORM 'REPT'. There is one for
// the report, for each column, line, and text of pages, each with the lines around it. Readers skip
// the chunks that they don't know, and keep what is usual where a chunk ends early.
#pragma once

#include <string>
#include <string_view>

#include "report/model/report_document.h"

namespace zv {

std::string WriteReport(const CQR_Document& report);  // empty: memory is short

enum class QROrigin {
  kHere,      // this program, in this session
  kDocument,  // anybody: its formulas may call what typed ones may
};
// False: the bytes are no report, and the one that is there stays as it was. What a document can't
// know is kept of it: where its output goes.
bool ReadReport(std::string_view bytes, QROrigin origin, CQR_Document& report);

}  // namespace zv
