/*
 * Converts bytes to Base64 and back with the Xerces library. The functions for strings do the work
 * and answer empty input before the library is reached; those for handles only wrap them. What the
 * library returns is copied into a string and then given back to it.
 */
#include "xml/soap/base64.h"

#include <algorithm>
#include <memory>
#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/util/Base64.hpp>
#include <xercesc/util/PlatformUtils.hpp>

#include "shell/base/parser_policy.h"

namespace zv {
namespace {

// The library takes these arrays from its own memory manager, so delete[] would be the wrong way
// to free them.
struct LibraryDisposer {
  void operator()(XMLByte* bytes) const {
    xercesc::XMLPlatformUtils::fgMemoryManager->deallocate(bytes);
  }
};
using LibraryBytes = std::unique_ptr<XMLByte[], LibraryDisposer>;

std::string_view BytesOf(const LibraryBytes& bytes, XMLSize_t length) {
  return {reinterpret_cast<const char*>(bytes.get()), length};
}

std::string_view HandleBytes(Handle handle) {
  return handle ? std::string_view(*handle, static_cast<size_t>(GetHandleSize(handle)))
                : std::string_view();
}

}  // namespace

std::string EncodeBase64(std::string_view bytes, Base64Lines lines) {
  if (bytes.empty()) return {};
  StartXmlLibrary();
  XMLSize_t length = 0;
  const LibraryBytes encoded(xercesc::Base64::encode(reinterpret_cast<const XMLByte*>(bytes.data()),
                                                     bytes.size(), &length));
  std::string text(encoded ? BytesOf(encoded, length) : std::string_view());
  // The library ends its last line with a line feed too: "abc" comes as "YWJj" and a line feed. A
  // single line loses all of them, several lines only the final one.
  if (lines == Base64Lines::kOne)
    std::erase(text, '\n');
  else if (text.ends_with('\n'))
    text.pop_back();
  return text;
}

std::optional<std::string> DecodeBase64(std::string_view text) {
  if (text.empty()) return std::string();
  // At a zero byte the library would stop, and 255 lies outside its table.
  if (std::ranges::any_of(text, [](char c) { return static_cast<int8_t>(c) <= 0; }))
    return std::nullopt;
  StartXmlLibrary();
  XMLSize_t length = 0;
  // The library looks for a zero at the end, which a view needn't have. The temporary copy lives
  // until the call is over.
  const LibraryBytes decoded(xercesc::Base64::decode(
      reinterpret_cast<const XMLByte*>(std::string(text).c_str()), &length));
  if (!decoded) return std::nullopt;
  return std::string(BytesOf(decoded, length));
}

OwnedHandle EncodeBase64Handle(Handle bytes) {
  const std::string text = EncodeBase64(HandleBytes(bytes), Base64Lines::kSeveral);
  return OwnedHandle(NewHandleOf(text.data(), text.size()));
}

OwnedHandle DecodeBase64Handle(Handle text) {
  const std::optional<std::string> bytes = DecodeBase64(HandleBytes(text));
  // An empty text decodes to an empty value and so gives an empty handle; null is left for text
  // that isn't Base64 and for lack of memory.
  return OwnedHandle(bytes ? NewHandleOf(bytes->data(), bytes->size()) : nullptr);
}

}  // namespace zv
