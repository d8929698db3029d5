// Writes an XML document piece by piece into a document that a method has open. Only the names of
// the open elements are kept; each call writes its bytes at once.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "xml/dom/dom_read.h"
#include "xml/dom/xml_manager.h"

namespace zv {

class XMLZvSaxWriter {
 public:
  // Begins with the declaration. False from any call: something could not be written.
  XMLZvSaxWriter(int16_t file, const XmlDeclarationSettings& settings);
  ~XMLZvSaxWriter();
  bool HasBegun() const { return fHasBegun; }

  // Texts, names and attributes are written as they are, in the program's set: the caller escapes
  // them.
  [[nodiscard]] bool AddDocType(std::string_view text);
  [[nodiscard]] bool AddComment(std::string_view text);
  [[nodiscard]] bool AddProcessingInstruction(std::string_view text);
  [[nodiscard]] bool OpenElement(std::string_view name, const std::vector<NamedText>& attributes);
  bool HasOpenElement() const { return !fOpen.empty(); }
  [[nodiscard]] bool CloseElement();  // there must be one
  [[nodiscard]] bool AddText(std::string_view text);
  [[nodiscard]] bool AddCData(std::string_view text);
  [[nodiscard]] bool CloseAllElements();

  // Ends the tag of an element that nothing was put into yet. The element's first child begins a
  // line.
  [[nodiscard]] bool EndStartTag(bool beginsLine);

 private:
  class Encoder;
  struct OpenName {
    std::string name;
    bool hasText = false;
  };

  void Put(std::string_view text);
  // Blanks between elements are layout; beside a text they would belong to it.
  bool MayLayOut() const { return fIndents && (fOpen.empty() || !fOpen.back().hasText); }
  void PutIndent();
  void PutLineBreak();
  void FinishStartTag(bool beginsLine);
  void BeginText();
  bool Write();  // what was put

  const int16_t fFile;
  const bool fIndents;
  std::unique_ptr<Encoder> fEncoder;
  std::vector<OpenName> fOpen;
  bool fTagIsOpen = false, fIsAtLineStart = false, fHasBegun = false;
};

// The writer of an open document; null: it has none yet.
XMLZvSaxWriter* FindSaxWriter(int16_t file);
XMLZvSaxWriter* AddSaxWriter(int16_t file, const XmlDeclarationSettings& settings);
// Closes the open elements. False: they could not be written.
bool EndSaxWriter(int16_t file);

}  // namespace zv
