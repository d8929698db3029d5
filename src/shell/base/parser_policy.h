// What XML from outside may do to the program: be read, in bounded space and time, and no more.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "shell/base/xml_library.h"

namespace zv {

// Before any other use of the XML library; as often as you like.
void StartXmlLibrary();

struct ParserLimits {
  int32_t expansions = 50000;    // of entities
  int32_t levels = 1000;         // of elements within each other
  int64_t addedText = 32 << 20;  // characters beyond the document's own length
};

// Thrown out of the parser that reads such a document. Where the memory of the policy is used up,
// the library throws its OutOfMemoryException.
struct BeyondParserLimits {};

// One for each document; outlives its parser and all that was built from the document. A parser
// gets the library's managers, and tells what it reads.
class ParserPolicy {
 public:
  explicit ParserPolicy(size_t documentBytes, const ParserLimits& limits = {});
  ~ParserPolicy();

  xercesc::SecurityManager* Expansions() const { return fExpansions.get(); }
  xercesc::MemoryManager* Memory() const;

  void EnterElement();
  void LeaveElement() { --fLevel; }
  void AddText(size_t characters);

  // The document has been read: methods may build upon it as they like.
  void LiftMemoryLimit();

 private:
  class BoundedMemory;

  const ParserLimits fLimits;
  std::unique_ptr<xercesc::SecurityManager> fExpansions;
  std::unique_ptr<BoundedMemory> fMemory;
  int32_t fLevel = 0;
  int64_t fTextLeft;
};

// Document types and entities that lie in files of their own come from these folders and from what
// lies below them. All else is empty, and nothing comes over the network.
std::unique_ptr<xercesc::XMLEntityResolver> NewPartsResolver(std::vector<std::string> folders);

std::string PathOfFileAddress(std::string address);  // "file:///a%20b"

struct XmlInput {
  std::string_view bytes;
  std::string path;     // of the file that they were read from; its parts are found from there
  bool isUtf8 = false;  // whatever they declare
};
// The library's. The caller owns it and keeps the bytes.
xercesc::InputSource* NewInputSource(const XmlInput& input);

}  // namespace zv
