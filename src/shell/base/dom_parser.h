// XML documents as trees, within the limits of ParserPolicy.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "shell/base/parser_policy.h"
#include "toolbox/core/string.h"

namespace zv {

// What a parser has to say about a document.
struct XmlProblem {
  enum Severity : uint8_t { kWarning, kError, kFatal };
  Severity severity = kWarning;
  bool isBeyondLimits = false;  // there is no message then
  VText message;
  int32_t line = 0, column = 0;
};

class DomParser {
 public:
  // False ends the parse; the document holds what was read by then.
  using ProblemHandler = std::function<bool(const XmlProblem& problem)>;

  struct Settings {
    bool validates = false;            // against the document's type; else that isn't even loaded
    bool keepsEntities = false;        // as nodes, which hold what they stand for
    std::vector<std::string> folders;  // where its parts may come from
    std::optional<XmlInput> documentType;  // stands for the one that the document names
    ParserLimits limits;
  };

  DomParser(Settings settings, ProblemHandler handler);
  ~DomParser();  // with the document

  // Null: there is nothing of it. Once for each parser.
  xercesc::DOMDocument* Parse(const XmlInput& input);

 private:
  class Parser;

  Settings fSettings;
  ProblemHandler fHandler;
  std::unique_ptr<ParserPolicy> fPolicy;
  std::unique_ptr<Parser> fParser;
};

}  // namespace zv
