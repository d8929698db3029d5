// What XML from outside may do to the program: be read, in bounded space and time, and no more.
#pragma once

#include <cstdint>
#include <memory>

#include "shell/base/xml_library.h"

namespace zv {

// Before any other use of the XML library; as often as you like.
void StartXmlLibrary();

struct ParserLimits {
  int32_t expansions = 50000;  // of entities
  int32_t levels = 1000;       // of elements within each other
  bool externalParts = false;  // may fetch document types and entities; else they read as empty
};

// Outlives the parsers that it is applied to. They report a document beyond its limits as an error,
// or throw.
class ParserPolicy {
 public:
  explicit ParserPolicy(const ParserLimits& limits = {});
  ~ParserPolicy();
  void ApplyTo(xercesc::DOMLSParser& parser);

 private:
  std::unique_ptr<xercesc::SecurityManager> fExpansions;
  std::unique_ptr<xercesc::DOMLSParserFilter> fLevels;
  std::unique_ptr<xercesc::DOMLSResourceResolver> fNothingOutside;  // null: all may be fetched
};

}  // namespace zv
