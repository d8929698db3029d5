// What a page publishes, as pictures for programs that show it: of a page that is open, of its
// file, or of a picture that brings it along.
#pragma once

#include <cstdint>

namespace zv {

enum PublicationRequest : int32_t {
  kPictureFromArea = -6,  // the parameter is its reference
  kPictureFromFile = -5,  // of an open file
  kPictureFromData = -4,  // a handle
};
constexpr bool IsPublicationRequest(int32_t selector) {
  return selector >= kPictureFromArea && selector <= kPictureFromData;
}

// `result` leads to the key, a kind and a Pascal string behind it, and takes the answer: a picture
// that the caller owns, -1 when the page doesn't publish that, 0 when there is no page.
void AnswerPublicationRequest(int32_t selector, void* parameter, int32_t& result);

}  // namespace zv
