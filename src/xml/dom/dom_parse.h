// Documents read into trees that methods can go through.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "xml/dom/parser_input.h"
#include "xml/dom/xml_manager.h"

namespace zv {

struct ParseRequest {
  XmlBytes source;
  bool isText = false;  // from the language: its characters, whatever the document declares
  bool validates = false;
  // In place of the document type that the document names: its text, or where it lies.
  std::string documentType;
};

struct ParsedDocument {
  std::unique_ptr<XMLZvDoc> document;  // what there is of it, also after an error; null: nothing
  std::optional<XmlProblem> problem;   // an error, which ended the parse
};
ParsedDocument ParseXMLDocument(const ParseRequest& request);

}  // namespace zv
