// Reads an XML document event by event, for methods that go through long ones.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "shell/base/dom_parser.h"

namespace zv {

enum class SaxEventKind : int16_t {
  kDeclaration = 1,
  kComment = 2,
  kInstruction = 3,
  kStartElement = 4,
  kEndElement = 5,
  kText = 6,
  kCData = 7,
  kEntity = 8,  // never comes
  kEndDocument = 9,
};

struct SaxEvent {
  SaxEventKind kind;
  // Encoding, version, standalone; target, data; name, prefix; or the text alone.
  std::u16string texts[3];
  std::vector<std::pair<std::u16string, std::u16string>> attributes;
  bool isReturned = false;  // by Next
};

// Those that wait. Events that are gone leave their memory to later ones.
class SaxEventQueue {
 public:
  bool IsEmpty() const { return fFirst == fEnd; }
  size_t Count() const { return fEnd - fFirst; }
  SaxEvent& First() { return fEvents[fFirst]; }
  const SaxEvent& First() const { return fEvents[fFirst]; }
  SaxEvent& Last() { return fEvents[fEnd - 1]; }
  SaxEvent& Add(SaxEventKind kind);  // with empty texts
  void RemoveFirst();

 private:
  std::vector<SaxEvent> fEvents;
  size_t fFirst = 0, fEnd = 0;
};

class XMLZvSaxReader {
 public:
  explicit XMLZvSaxReader(const std::string& path);
  ~XMLZvSaxReader();

  // The next event stays the first one until the one after it is asked for, or it is taken. At the
  // end, always kEndDocument.
  SaxEventKind Next();
  // The first event of this kind; all before it are gone then. The end of an element counts as a
  // start. False: there is none.
  bool Take(SaxEventKind kind, SaxEvent& event);

  // What the parser had to say since the last time, and whether it failed altogether.
  std::vector<XmlProblem> TakeProblems() { return std::exchange(fProblems, {}); }
  bool TakeFailure() { return std::exchange(fHasFailed, false); }

 private:
  class Parser;

  bool ParseStep();  // false: that was all
  bool NeedsMore() const;

  std::unique_ptr<ParserPolicy> fPolicy;
  std::unique_ptr<Parser> fParser;
  SaxEventQueue fEvents;
  std::vector<XmlProblem> fProblems;
  bool fHasFailed = false, fHasEnded = false;
};

// The reader of an open document, made at the first use; null: it names no file.
XMLZvSaxReader* GetSaxReader(int16_t file);
void EndSaxReader(int16_t file);

}  // namespace zv
