/*
 * Lets methods write and read XML documents piece by piece, each command naming the document by
 * the number in its first argument. Writing commands get their writer from WriterOf, which makes
 * it on first use if the document is still at its start. For reading, SAXGetNextEvent moves the
 * document's reader on and tells the kind of event, and the SAXGetEventData command for that kind
 * then takes its contents. Writers and readers outlive the single command, so EndXmlSaxDocument
 * must end them before the document closes.
 */
#include "lang/commands/sax_commands.h"

#include "lang/commands/argument_text.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/xml_arguments.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "platform/files/forks.h"
#include "resources/lang/sax_commands.h"
#include "xml/dom/element_path.h"
#include "xml/dom/parser_input.h"
#include "xml/dom/xml_text.h"
#include "xml/sax/sax_reader.h"
#include "xml/sax/sax_writer.h"

namespace zv {
namespace {

// In bytes. TakeAttributeArrays cuts longer names and texts to this without a report;
// TakeAttributePair takes them whole.
constexpr size_t kLongestAttribute = 255;

// 0: it is no document that methods may use.
int16_t DocumentOf(const CommandParams& params) {
  // The whole 32-bit number goes to the check before it is narrowed, as 65537 cut to 16 bits would
  // pass for document 1.
  const int32_t number = ArgLongint(params, 1);
  return CheckDocument(number) == 0 ? static_cast<int16_t>(number) : int16_t{0};
}

// Writing ----------------------------------------------------------------------------------------

// A document must be empty when its first command comes.
bool IsAtStart(int16_t document) {
  // A position that can't be read counts as the start. WriterOf then goes on to AddSaxWriter,
  // whose failure is reported as kNoWriterError instead of kNotAtStartError.
  int64_t position = 0;
  return GetFPos(document, &position) != 0 || position == 0;
}

// Null: there can be none, which has been reported.
XMLZvSaxWriter* WriterOf(const CommandParams& params, const XmlDeclarationSettings& settings = {}) {
  // An existing writer is returned as it is and the settings are ignored: they count only for the
  // command that makes the writer. The position is tested just for a new one, since the writer's
  // own output moves it.
  const int16_t document = DocumentOf(params);
  XMLZvSaxWriter* writer = FindSaxWriter(document);
  if (writer) return writer;
  if (!IsAtStart(document)) {
    FailXml(kNotAtStartError);
    return nullptr;
  }
  writer = AddSaxWriter(document, settings);
  if (!writer) FailXml(kNoWriterError);
  return writer;
}

void SetDeclaration(CommandParams& params) {
  if (!IsAtStart(DocumentOf(params))) return FailXml(kNotAtStartError);
  XmlDeclarationSettings settings;
  const VText encoding(PView(ArgText(params, 2)));
  const bool isKnown = IsSupportedEncoding(encoding);
  // An unknown encoding doesn't stop the command: the writer is made with the default one, and the
  // error is reported at the very end, after SetOK(true), so that SetOK can't undo what the report
  // does to OK.
  if (isKnown) settings.encoding = encoding;
  if (HasArg(params, 3)) settings.isStandalone = ArgBoolean(params, 3);
  if (HasArg(params, 4)) settings.indents = ArgBoolean(params, 4);
  if (!WriterOf(params, settings)) return;
  SetOK(true);
  if (!isKnown) FailXml(kEncodingError);
}

// One function for all commands that add a single text: the template argument is the writer's
// method to call, and its result becomes OK. The text is read first, so the writer is used as soon
// as it has been found.
template <bool (XMLZvSaxWriter::*Add)(std::string_view)>
void AddTextTo(CommandParams& params) {
  const std::string text = GetArgumentText(params, 2);
  if (XMLZvSaxWriter* writer = WriterOf(params)) SetOK((writer->*Add)(text));
}

// Both false: an error has been reported, and no attributes follow.

bool TakeAttribute(std::vector<NamedText>& attributes, std::string name, std::string text) {
  // Only an empty name is refused. An empty text is kept, and equal names go into the list side by
  // side.
  if (name.empty()) {
    FailXml(kNoAttributeNameError);
    return false;
  }
  attributes.push_back({std::move(name), std::move(text)});
  return true;
}

std::string TextOfElement(const TypedValue& array, int32_t index) {
  if (array.type == kZvTextArray || array.type == kZvStringArray)
    return std::string(ArrayElementText(array, index));
  // Elements of other types are turned into text by way of a value. The text has to be made before
  // the value is released, and the release isn't automatic for a plain TypedValue.
  TypedValue value;
  GetArrayElementValue(array, index, kNoElement, value);
  const std::string text = ValueToText(value);
  ReleaseElementValue(value);
  return text;
}

bool TakeAttributeArrays(const CommandParams& params, int n, std::vector<NamedText>& attributes) {
  const TypedValue* names = ArgTarget(params, n, TargetUse::kRead);
  const TypedValue* texts = ArgTarget(params, n + 1, TargetUse::kRead);
  const bool isNames = names && IsArrayType(names->type),
             isTexts = texts && IsArrayType(texts->type);
  // Arguments n and n + 1 are both arrays, giving one attribute for each element, or both single
  // values, giving one attribute. An array beside a single value is an error.
  if (!isNames && !isTexts) {
    const auto text = [&](int i) {
      return GetArgumentText(params, i).substr(0, kLongestAttribute);
    };
    return TakeAttribute(attributes, text(n), text(n + 1));
  }
  if (!isNames || !isTexts) {
    FailXml(kNotTextsError);
    return false;
  }
  // TakeAttribute stands before the && so that it also runs after a failure. With the names "a",
  // "" and "c", the first and third are taken, the second is reported, and the result is false.
  // Element 0 isn't used.
  bool areNamed = true;
  for (int32_t i = 1; i <= GetArraySize(*names); ++i) {
    const auto text = [&](const TypedValue& array) {
      return TextOfElement(array, i).substr(0, kLongestAttribute);
    };
    areNamed = TakeAttribute(attributes, text(*names), text(*texts)) && areNamed;
  }
  return areNamed;
}

bool IsTextValue(uint8_t type) { return type == kZvText || type == kZvString; }

bool TakeAttributePair(const CommandParams& params, int n, std::vector<NamedText>& attributes) {
  // A name that is neither text nor string is passed over without an error, and the pairs after it
  // are still taken.
  if (!IsTextValue(ArgValue(params, n).type)) return true;
  return TakeAttribute(attributes, std::string(ArgText(params, n)), GetArgumentText(params, n + 1));
}

// The element is opened with the attributes before the first wrong one.
template <bool (*TakePair)(const CommandParams&, int, std::vector<NamedText>&)>
void SAXOpenElement(CommandParams& params) {
  XMLZvSaxWriter* writer = WriterOf(params);
  if (!writer) return;
  const std::string name = GetArgumentText(params, 2);
  // With a wrong name no element is opened, but EndStartTag is still called for what came before.
  // Its result is dropped, because the command fails whatever it is.
  if (!IsXmlNameString(name)) {
    (void)writer->EndStartTag(true);
    return FailXml(kElementNameError);
  }
  std::vector<NamedText> attributes;
  bool areRight = true;
  // Pairs start at argument 3 and need both halves: with five arguments, 3 and 4 make a pair and
  // the fifth is ignored. The first pair that fails ends the loop.
  for (int n = 3; areRight && HasArg(params, n + 1); n += 2)
    areRight = TakePair(params, n, attributes);
  writer = FindSaxWriter(DocumentOf(params));  // others ran while an error was shown
  if (!writer) return;
  const bool isWritten = writer->OpenElement(name, attributes);
  // If the element was written but an attribute was wrong, OK is left as the error report made it;
  // setting it here would turn it to true.
  if (areRight || !isWritten) SetOK(isWritten);
}

void CloseElement(CommandParams& params) {
  XMLZvSaxWriter* writer = WriterOf(params);
  if (!writer) return;
  // Tested first, so that CloseElement is called only when there is an element to end.
  if (!writer->HasOpenElement()) return FailXml(kNoOpenElementError);
  SetOK(writer->CloseElement());
}

// Reading ----------------------------------------------------------------------------------------

XMLZvSaxReader* ReaderOf(const CommandParams& params) {
  XMLZvSaxReader* reader = GetSaxReader(DocumentOf(params));
  if (!reader) FailXml(kNoWriterError);
  return reader;
}

void ReportProblems(const std::vector<XmlProblem>& problems) {
  // Indexed by the problem's severity, so the order here must follow its values 0, 1 and 2.
  constexpr XmlError kErrors[] = {kParserProblemError, kSaxError, kSaxFatalError};
  for (const XmlProblem& problem : problems)
    FailXmlReading(kErrors[problem.severity], FormatParserErrorText(problem));
}

void SAXGetNextEvent(CommandParams& params) {
  // -1 stands for no reader, and is replaced as soon as the reader has moved on.
  SetResultLongint(params, -1);
  XMLZvSaxReader* reader = ReaderOf(params);
  if (!reader) return;
  SetResultLongint(params, static_cast<int32_t>(reader->Next()));
  // Problems and failure are both taken out before the first is reported. Other processes can run
  // while an error is shown, and the reader may be gone afterwards, so it isn't touched again.
  const std::vector<XmlProblem> problems = reader->TakeProblems();
  if (reader->TakeFailure()) FailXml(kParserFailedError);
  ReportProblems(problems);
}

std::vector<NamedText> AttributesOf(const SaxEvent& event) {
  std::vector<NamedText> list;
  for (const auto& [name, text] : event.attributes)
    list.push_back({ProgramText(name), ContentText(text)});
  return list;
}

template <SaxEventKind Kind>
void SAXGetEventData(CommandParams& params) {
  XMLZvSaxReader* reader = ReaderOf(params);
  if (!reader) return;
  SaxEvent event{Kind};
  // Fails when the reader has no event of this kind to give, as when a method asks for a comment
  // after the start of an element. The arguments then keep their values.
  if (!reader->Take(Kind, event)) return FailXml(kNoSuchEventError);
  // Texts go to the arguments from 2 on, and the first missing argument ends the loop. A start
  // element has only two, because its arguments from 4 on receive the arrays of attribute names
  // and values.
  const int texts = event.kind == SaxEventKind::kStartElement ? 2 : 3;
  for (int i = 0; i < texts && HasArg(params, i + 2); ++i) {
    // The third text of a declaration is given as a Boolean: "yes" is true, anything else, an
    // empty text included, is false.
    if (event.kind == SaxEventKind::kDeclaration && i == 2)
      SetArgumentBoolean(params, 4, event.texts[i] == u"yes");
    else
      SetArgumentFromText(params, i + 2, ContentForMethod(ContentText(event.texts[i])));
  }
  if (event.kind == SaxEventKind::kStartElement)
    StoreNameValueArrays(params, 4, AttributesOf(event));
}

}  // namespace

bool EndXmlSaxDocument(int16_t document) {
  // Both are called for each document, whichever it was used for. Only the writer's end can fail
  // in a way the caller hears of.
  EndSaxReader(document);
  return EndSaxWriter(document);
}

void InstallSaxCommands() {
  RegisterCommand(kSAXSetDeclarationCommand, SetDeclaration);
  RegisterCommand(kSAXAddDoctypeCommand, AddTextTo<&XMLZvSaxWriter::AddDocType>);
  RegisterCommand(kSAXAddCommentCommand, AddTextTo<&XMLZvSaxWriter::AddComment>);
  RegisterCommand(kSAXAddProcessingInstructionCommand,
                  AddTextTo<&XMLZvSaxWriter::AddProcessingInstruction>);
  RegisterCommand(kSAXAddElementValueCommand, AddTextTo<&XMLZvSaxWriter::AddText>);
  RegisterCommand(kSAXAddCDATACommand, AddTextTo<&XMLZvSaxWriter::AddCData>);
  // The two commands for opening an element differ only in how they take a pair of arguments.
  RegisterCommand(kSAXOpenElementCommand, SAXOpenElement<TakeAttributePair>);
  RegisterCommand(kSAXOpenElementWithArraysCommand, SAXOpenElement<TakeAttributeArrays>);
  RegisterCommand(kSAXCloseElementCommand, CloseElement);

  RegisterCommand(kSAXNextEventCommand, SAXGetNextEvent);
  RegisterCommand(kSAXGetDeclarationCommand, SAXGetEventData<SaxEventKind::kDeclaration>);
  RegisterCommand(kSAXGetCommentCommand, SAXGetEventData<SaxEventKind::kComment>);
  RegisterCommand(kSAXGetProcessingInstructionCommand, SAXGetEventData<SaxEventKind::kInstruction>);
  RegisterCommand(kSAXGetElementCommand, SAXGetEventData<SaxEventKind::kStartElement>);
  RegisterCommand(kSAXGetElementValueCommand, SAXGetEventData<SaxEventKind::kText>);
  RegisterCommand(kSAXGetCDATACommand, SAXGetEventData<SaxEventKind::kCData>);
  RegisterCommand(kSAXGetEntityCommand, SAXGetEventData<SaxEventKind::kEntity>);
}

}  // namespace zv
