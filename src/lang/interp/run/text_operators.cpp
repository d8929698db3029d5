/*
 * Compares two texts for an operator: "<" and ">" ask OrderTexts for a strict order, and other
 * codes compare the result of OrderOfTexts with 0.
 */
#include "lang/interp/run/text_operators.h"

#include "lang/interp/run/binary_operators.h"
#include "toolbox/core/text_keys.h"

namespace zv {

bool CompareTextsBy(uint8_t code, std::string_view left, std::string_view right) {
  switch (code) {
    case kLessThan: return OrderTexts(left, right) == kFirstTextBefore;
    case kGreaterThan: return OrderTexts(left, right) == kFirstTextAfter;
    default: return CompareExactly(OrderOfTexts(left, right), 0, code);
  }
}

}  // namespace zv
