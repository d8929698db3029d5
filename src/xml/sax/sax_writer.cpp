/*
 * Writes an XML document into an open file, piece by piece. Each public call puts its text through
 * the Encoder, which gathers bytes in the encoding of the document, and ends with Write, which
 * sends them to the file. A start tag stays without its ">" until the next call shows whether the
 * element has content. The stack fOpen supplies the names for the end tags and the depth of the
 * indents. Nothing is escaped on the way: markup and text both go through Put as they come.
 */
#include "xml/sax/sax_writer.h"

#include <map>
#include <xercesc/framework/XMLFormatter.hpp>
#include <xercesc/util/XMLException.hpp>

#include "platform/files/forks.h"
#include "xml/dom/xml_text.h"

namespace zv {
namespace {

constexpr std::string_view kIndent = "   ";

bool IsWide(const VText& encoding) {
  // Compared in capitals, so "utf-16" counts, too.
  VText upper(encoding);
  upper.ToUpper();
  return upper.CompareNoWildcard(VText("UTF-16")) == 0;
}

}  // namespace

// Collects what one call writes, in the encoding of the document.
class XMLZvSaxWriter::Encoder final : public xercesc::XMLFormatTarget {
 public:
  // Characters that the encoding lacks become references: the euro sign in ISO-8859-1 is written
  // as "&#x20AC;".
  explicit Encoder(const XMLCh* encoding)
      : fFormatter(encoding, u"1.0", this, xercesc::XMLFormatter::NoEscapes,
                   xercesc::XMLFormatter::UnRep_CharRef) {}

  void Put(std::string_view text) {
    const std::u16string wide = XmlText(text);
    fFormatter.formatBuf(wide.data(), wide.size());
  }
  // Goes past the formatter, for bytes that are encoded already.
  void PutBytes(std::string_view bytes) { fBytes += bytes; }
  std::string Take() { return std::exchange(fBytes, {}); }

 private:
  void writeChars(const XMLByte* const bytes, const XMLSize_t count,
                  xercesc::XMLFormatter* const) override {
    fBytes.append(reinterpret_cast<const char*>(bytes), count);
  }

  std::string fBytes;
  xercesc::XMLFormatter fFormatter;
};

XMLZvSaxWriter::XMLZvSaxWriter(int16_t file, const XmlDeclarationSettings& settings)
    : fFile(file), fIndents(settings.indents) {
  const bool isWide = IsWide(settings.encoding);
  StartXmlLibrary();
  try {
    fEncoder = std::make_unique<Encoder>(isWide ? u"UTF-16BE" : settings.encoding.GetCPointer());
  } catch (const xercesc::XMLException&) {
    // An unknown encoding leaves fEncoder null and fHasBegun false. The other methods use fEncoder
    // unchecked, so such a writer must be dropped, as AddSaxWriter does.
    return;
  }
  // The encoder for UTF-16BE writes no byte order mark, so it is put here, ahead of the
  // declaration.
  if (isWide) fEncoder->PutBytes("\xFE\xFF");
  Put("<?xml version=\"1.0\" encoding=\"" + ProgramText(settings.encoding.GetView()) + "\"" +
      (settings.isStandalone ? " standalone=\"yes\"" : "") + "?>");
  PutLineBreak();
  fHasBegun = Write();
}

XMLZvSaxWriter::~XMLZvSaxWriter() = default;

bool XMLZvSaxWriter::AddDocType(std::string_view text) {
  // Ends a start tag that is still open; otherwise the text would land inside it.
  FinishStartTag(true);
  Put("<!DOCTYPE " + std::string(text) + ">");
  PutLineBreak();
  return Write();
}

bool XMLZvSaxWriter::AddComment(std::string_view text) {
  FinishStartTag(true);
  Put("<!-- " + std::string(text) + "-->");
  PutLineBreak();
  return Write();
}

bool XMLZvSaxWriter::AddProcessingInstruction(std::string_view text) {
  FinishStartTag(true);
  Put("<?" + std::string(text) + "?>");
  PutLineBreak();
  return Write();
}

bool XMLZvSaxWriter::OpenElement(std::string_view name, const std::vector<NamedText>& attributes) {
  FinishStartTag(true);
  PutIndent();
  std::string tag = "<" + std::string(name);
  for (const NamedText& attribute : attributes)
    tag += " " + attribute.name + "=\"" + attribute.text + "\"";
  Put(tag);
  fTagIsOpen = true;
  // Pushed after the indent, which thus counts the parents: none for the root, three spaces for
  // its child.
  fOpen.push_back({std::string(name)});
  return Write();
}

bool XMLZvSaxWriter::CloseElement() {
  // Copied, since pop_back destroys the entry. The pop precedes the indent, so that the end tag
  // stands below its start tag. At least one element must be open.
  const std::string name = fOpen.back().name;
  fOpen.pop_back();
  if (std::exchange(fTagIsOpen, false)) {
    Put("/>");
  } else {
    // After a child the end tag begins a line and is indented; behind text, as in <a>text</a>, it
    // follows directly.
    if (fIsAtLineStart) PutIndent();
    Put("</" + name + ">");
  }
  PutLineBreak();
  return Write();
}

bool XMLZvSaxWriter::AddText(std::string_view text) {
  BeginText();
  Put(text);
  return Write();
}

bool XMLZvSaxWriter::AddCData(std::string_view text) {
  BeginText();
  Put("<![CDATA[");
  Put(text);
  Put("]]>");
  return Write();
}

bool XMLZvSaxWriter::CloseAllElements() {
  bool isWritten = true;
  while (HasOpenElement()) isWritten = CloseElement() && isWritten;
  return isWritten;
}

bool XMLZvSaxWriter::EndStartTag(bool beginsLine) {
  FinishStartTag(beginsLine);
  return Write();
}

void XMLZvSaxWriter::Put(std::string_view text) {
  fEncoder->Put(text);
  fIsAtLineStart = false;
}

void XMLZvSaxWriter::PutIndent() {
  if (!MayLayOut()) return;
  for (size_t i = 0; i < fOpen.size(); ++i) Put(kIndent);
}

void XMLZvSaxWriter::PutLineBreak() {
  if (!MayLayOut()) return;
  Put("\r\n");
  // Set after Put, which clears it.
  fIsAtLineStart = true;
}

void XMLZvSaxWriter::FinishStartTag(bool beginsLine) {
  if (!std::exchange(fTagIsOpen, false)) return;
  Put(">");
  if (beginsLine) PutLineBreak();
}

void XMLZvSaxWriter::BeginText() {
  // No line break here: it would become part of the text.
  FinishStartTag(false);
  if (!fOpen.empty()) fOpen.back().hasText = true;
}

bool XMLZvSaxWriter::Write() {
  // Take empties the encoder whether or not the write succeeds, so a failed piece isn't sent again
  // with the next one.
  const std::string bytes = fEncoder->Take();
  return FSWriteFork(fFile, static_cast<int64_t>(bytes.size()), bytes.data()) == 0;
}

namespace {

std::map<int16_t, std::unique_ptr<XMLZvSaxWriter>>& Writers() {
  static std::map<int16_t, std::unique_ptr<XMLZvSaxWriter>> writers;
  return writers;
}

}  // namespace

XMLZvSaxWriter* FindSaxWriter(int16_t file) {
  const auto found = Writers().find(file);
  return found == Writers().end() ? nullptr : found->second.get();
}

XMLZvSaxWriter* AddSaxWriter(int16_t file, const XmlDeclarationSettings& settings) {
  auto writer = std::make_unique<XMLZvSaxWriter>(file, settings);
  // The constructor has already tried to write the declaration. If that failed, nothing is stored,
  // and an earlier writer of this file stays.
  if (!writer->HasBegun()) return nullptr;
  return (Writers()[file] = std::move(writer)).get();
}

// Without a writer there is nothing to finish, which counts as success. The writer is removed even
// if its last tags couldn't be written.
bool EndSaxWriter(int16_t file) {
  XMLZvSaxWriter* writer = FindSaxWriter(file);
  const bool isWritten = !writer || writer->CloseAllElements();
  Writers().erase(file);
  return isWritten;
}

}  // namespace zv
