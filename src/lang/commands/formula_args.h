// Formulas that a command keeps and evaluates for many records. They stand last among its
// arguments.
#pragma once

#include <vector>

#include "lang/interp/run/dispatcher.h"
#include "lang/tokens/token_stream.h"

namespace zv {

class FormulaReader {
 public:
  FormulaReader(const CommandParams& params, int n);

  // The tokens of the next formula; none behind the last one.
  std::vector<TokenRecord> Next();
  bool IsAtEnd() const { return fIsAtEnd; }

 private:
  Handle fStream = nullptr;
  int32_t fOffset = 0;
  bool fIsAtEnd = true;
};

OwnedHandle StreamOfTokens(const std::vector<TokenRecord>& tokens);  // null: there is no memory

}  // namespace zv
