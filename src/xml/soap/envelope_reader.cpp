/*
 * Reads a SOAP message in one SAX pass and fills a SoapEnvelope on the way. A stack holds the
 * meaning of each open element; the place of the parent and the name of the child decide what the
 * child means, and text goes to wherever the innermost place points. Values that parts refer to by
 * href come later in the body and are filled in when they arrive. Once the pass is over, the
 * collected texts get their final form, also when the message was malformed.
 */
#include "xml/soap/envelope_reader.h"

#include <algorithm>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>

#include "platform/base/text_encodings.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"
#include "xml/dom/parser_input.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_text.h"
#include "xml/sax/sax_pass.h"

namespace zv {
namespace {

constexpr size_t kMostParts = 100;
constexpr std::string_view kOldSchemaInstance = "http://www.w3.org/1999/XMLSchema-instance";

// Only A to Z change, whatever the locale. Element and attribute names are compared in this form,
// so their case doesn't matter.
std::string Lower(const XMLCh* text) {
  std::string lower = ProgramText(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
  return lower;
}

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

// "xsd:string[3]" promises three items.
std::string_view InBrackets(std::string_view text) {
  // Without a proper pair of brackets the answer is "0", an array that takes no items. "[]" gives
  // an empty text, which Expect treats as an open number.
  const size_t start = text.find('['), end = text.find(']');
  if (start == text.npos || end == text.npos || end < start) return "0";
  return text.substr(start + 1, end - start - 1);
}

// fPlaces has one entry for each open element. fCurrent points to the part being filled, inside
// fEnvelope.parts, and is null outside of parts.
class SOAP_Handlers final : public xercesc::DefaultHandler {
 public:
  SOAP_Handlers(SoapEnvelope& envelope, size_t bytes) : fEnvelope(envelope), fBytes(bytes) {}

  void startDTD(const XMLCh* const, const XMLCh* const, const XMLCh* const) override {
    throw xercesc::SAXException("SOAP messages can't have a document type.");
  }

  void startElement(const XMLCh* const uri, const XMLCh* const localName, const XMLCh* const,
                    const xercesc::Attributes& attributes) override {
    // The root element has no parent and counts as being outside.
    const Place place = fPlaces.empty() ? Place::kOutside : fPlaces.back();
    fPlaces.push_back(Enter(place, ProgramText(uri), localName, attributes));
  }
  void endElement(const XMLCh* const, const XMLCh* const, const XMLCh* const) override {
    const Place place = fPlaces.back();
    fPlaces.pop_back();
    // The value has to be complete before it is shared, and fCurrent must still point to it, so
    // this comes before the reset.
    if (place == Place::kReferenced) ShareReferenced();
    if (place == Place::kPart || place == Place::kReferenced) fCurrent = nullptr;
  }
  void characters(const XMLCh* const text, const XMLSize_t length) override {
    // After a refusal no more text is collected, but the pass goes on, so a later syntax error is
    // still found.
    if (fEnvelope.problem != SoapEnvelope::kNone || fPlaces.empty()) return;
    const std::u16string_view wide(text, length);
    switch (fPlaces.back()) {
      case Place::kFaultCode: SetFaultCode(Lower(std::u16string(wide).c_str())); break;
      case Place::kFaultText: fEnvelope.faultText += ProgramText(wide); break;
      case Place::kPart:
      case Place::kReferenced:
        // In an array, the text directly inside the part is only layout between the items.
        if (fCurrent && !fCurrent->isArray) fCurrent->text += TakeText(wide);
        break;
      case Place::kItem:
        // Without fTakesItem no entry was added for this element, and its text would end up in the
        // item before it.
        if (fTakesItem) fCurrent->items.back() += TakeText(wide);
        break;
      default: break;
    }
  }

 private:
  // What an open element means to the reader. Whatever lies inside an ignored element is ignored
  // too.
  enum class Place : uint8_t {
    kOutside,
    kEnvelope,
    kBody,
    kFault,
    kFaultCode,
    kFaultText,
    kMethod,
    kPart,
    kReferenced,  // the value of a part that refers to it
    kItem,
    kIgnored,
  };

  // Converts to the program's set and back; if the result differs, characters were lost and
  // isWhole becomes false. The comparison uses the composed text, so composing alone doesn't count
  // as a loss. As text can come in several pieces, &= keeps an earlier loss.
  std::string TakeText(std::u16string_view wide) {
    const std::u16string text = ComposeUnicode(wide);
    const std::string own = ProgramText(text);
    fCurrent->isWhole &= VText(PView(own)).GetView() == text;
    return own;
  }

  // Gives the place of a new element inside the given one and does what entering it requires.
  // Cases that break end as ignored.
  Place Enter(Place place, const std::string& uri, const XMLCh* localName,
              const xercesc::Attributes& attributes) {
    const std::string name = Lower(localName);
    // Once the root has set the version, the body and the fault must be of the same namespace: a
    // body of 1.1 in an envelope of 1.2 is ignored.
    const bool isOfEnvelope = uri == SoapEnvelopeNamespace(fEnvelope.version);
    switch (place) {
      case Place::kOutside:
        if (name != "envelope" || (uri != kSoapEnvelope11 && uri != kSoapEnvelope12)) break;
        fEnvelope.version = uri == kSoapEnvelope12 ? SoapVersion::k12 : SoapVersion::k11;
        return Place::kEnvelope;
      case Place::kEnvelope: return isOfEnvelope && name == "body" ? Place::kBody : Place::kIgnored;
      case Place::kBody:
        if (isOfEnvelope && name == "fault") {
          fEnvelope.hasFault = true;
          return Place::kFault;
        }
        // Values with an id stand beside the method in the body. They are sorted out first, or
        // they would replace the method's name.
        if (const XMLCh* id = Find(attributes, "id")) return EnterReferenced(id, attributes);
        fEnvelope.method = ProgramText(localName);
        fEnvelope.nameSpace = uri;
        return Place::kMethod;
      case Place::kFault:
        // Finds "faultcode" and "faultstring" of 1.1 as well as "Code" and "Reason" of 1.2;
        // "detail" matches neither.
        if (Contains(name, "code")) return Place::kFaultCode;
        return Contains(name, "reason") || Contains(name, "string") ? Place::kFaultText
                                                                    : Place::kIgnored;
      // In 1.2 the code sits in a Value inside Code. A Subcode is ignored with all it holds, so
      // its own Value can't change the fault.
      case Place::kFaultCode: return name == "value" ? Place::kFaultCode : Place::kIgnored;
      case Place::kFaultText: return Place::kFaultText;  // 1.2 has one element for each language
      case Place::kMethod: return EnterPart(uri, localName, attributes);
      case Place::kPart:
      case Place::kReferenced: return EnterItem(name);
      case Place::kItem:
        Refuse("Struct and bidimensionnals Arrays are not supported in this version.");
        break;
      case Place::kIgnored: break;
    }
    return Place::kIgnored;
  }

  // The name must be given in lower case. The result belongs to the parser and is good only during
  // startElement.
  static const XMLCh* Find(const xercesc::Attributes& attributes, std::string_view name) {
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i)
      if (Lower(attributes.getLocalName(i)) == name) return attributes.getValue(i);
    return nullptr;
  }

  // Parts that refer to nothing that comes stay empty.
  Place EnterReferenced(const XMLCh* id, const xercesc::Attributes& attributes) {
    fReferencedId = ProgramText(id);
    for (const Reference& reference : fReferences) {
      if (!EqualIgnoringCase(reference.id, fReferencedId)) continue;
      // The first part that refers to the id is filled directly; the others get copies when the
      // element ends.
      fCurrent = &fEnvelope.parts[reference.part];
      for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        const std::string name = Lower(attributes.getLocalName(i));
        // TakeAttribute ties an href to the last part of the list, which needn't be this one.
        if (name != "href")
          TakeAttribute(name, ProgramText(attributes.getURI(i)), attributes.getValue(i));
      }
      return Place::kReferenced;
    }
    return Place::kIgnored;
  }

  // Values that are the same may come once, for all parts that refer to them. A long one would fill
  // the memory.
  void ShareReferenced() {
    // The sum runs over the whole message. With a text of 1 MiB that many parts refer to, the
    // first part costs nothing, 64 copies are made and the next one is refused.
    constexpr size_t kMostShared = size_t{64} << 20;  // bytes, in all
    size_t size = fCurrent->text.size();
    for (const std::string& item : fCurrent->items) size += sizeof item + item.size();
    // References that have been served are removed, so a second element with the same id finds
    // none and is ignored.
    std::erase_if(fReferences, [this, size](const Reference& reference) {
      if (!EqualIgnoringCase(reference.id, fReferencedId)) return false;
      SoapPart& part = fEnvelope.parts[reference.part];
      if (&part != fCurrent) {
        fShared += size;
        if (fShared > kMostShared) {
          Refuse("The message is too deep or too large.");
          return true;
        }
        // The assignment replaces the whole part, but each part keeps the name under which it
        // came.
        const std::string name = std::move(part.name);
        part = *fCurrent;
        part.name = name;
      }
      return true;
    });
  }

  Place EnterPart(const std::string& uri, const XMLCh* localName,
                  const xercesc::Attributes& attributes) {
    const std::string name = ProgramText(localName);
    if (uri == kSoapRpc12 && name == "result") return Place::kIgnored;  // it only names the result
    // Further parts are dropped without a problem being noted. Because the list never outgrows
    // what is reserved below, its elements don't move.
    if (fEnvelope.parts.size() == kMostParts) return Place::kIgnored;
    fEnvelope.parts.reserve(kMostParts);  // so that pointers to them stay good
    fCurrent = &fEnvelope.parts.emplace_back();
    fCurrent->name = name;
    // An array that gives no number, such as one known only by its type, takes no items.
    fMostItems = 0;
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i)
      TakeAttribute(Lower(attributes.getLocalName(i)), ProgramText(attributes.getURI(i)),
                    attributes.getValue(i));
    return Place::kPart;
  }

  // The attributes may come in any order. The name must be in lower case already.
  void TakeAttribute(const std::string& name, const std::string& uri, const XMLCh* value) {
    const std::string text = ProgramText(value);
    const bool is12 = fEnvelope.version == SoapVersion::k12;
    if (is12 && Contains(name, "arraysize")) {
      fCurrent->isArray = true;
      Expect(text);
    } else if (is12 && Contains(name, "itemtype")) {
      fCurrent->type = XsdTypeToLanguageType(text, true);
    } else if (Contains(name, "arraytype")) {
      MakeArray(value);
    } else if (name == "href") {
      // "#id1" refers to "id1"; a lone "#" names nothing. The part was added just before its
      // attributes are read, so it is the last one.
      if (text.size() > 1) fReferences.push_back({text.substr(1), fEnvelope.parts.size() - 1});
    } else if (name == "type" && (uri == kXmlSchemaInstance || uri == kOldSchemaInstance)) {
      // An array type seen earlier stays: the plain type neither ends the array nor replaces the
      // type of its items.
      fCurrent->isArray = Contains(Lower(value), "array") || fCurrent->isArray;
      if (!fCurrent->isArray) fCurrent->type = XsdTypeToLanguageType(text, false);
    }
  }

  void MakeArray(const XMLCh* type) {
    const std::string text = ProgramText(type);
    fCurrent->isArray = true;
    fCurrent->type = XsdTypeToLanguageType(text, true);
    Expect(InBrackets(text));
  }

  // More than the message can hold is an attack. Who gives no number sends as many as he likes.
  void Expect(std::string_view number) {
    // An item takes more than one byte, so the size of the message is a bound that an open array
    // can't reach. In a message of 400 bytes, "3" allows three items, "*" allows 400 and "5000" is
    // refused. Negative numbers become 0 before the cast, which would turn them into huge ones.
    const bool isOpen = number.empty() || number == "*";
    fMostItems =
        isOpen ? fBytes : static_cast<size_t>(std::max(PStringToLong(number.substr(0, 80)), 0));
    if (fMostItems > fBytes) Refuse("The array is too large.");
  }

  // An array has as many items as come, up to the number that the sender gave. Plain documents
  // don't say that one begins. Items that refer to others, mostly to records, stay empty.
  Place EnterItem(const std::string& name) {
    if (!fCurrent) return Place::kIgnored;
    // In a part not known as an array, a first child called "item" makes it one. Any other child
    // means a record, which is refused.
    if (!fCurrent->isArray && name == "item") {
      fCurrent->isArray = true;
      fMostItems = fBytes;
    }
    if (!fCurrent->isArray) {
      Refuse("Complex types are not parsed in this version.");
      return Place::kIgnored;
    }
    // Items beyond the number are still followed as elements, so that the stack stays right, but
    // nothing is stored.
    fTakesItem = fCurrent->items.size() < fMostItems;
    if (fTakesItem) fCurrent->items.emplace_back();
    return Place::kItem;
  }

  // The first refusal stays, and the pass isn't stopped by it.
  void Refuse(const char* message) {
    if (fEnvelope.problem != SoapEnvelope::kNone) return;
    fEnvelope.problem = SoapEnvelope::kUnsupported;
    fEnvelope.message = std::string(message) + "\r\n";
  }

  // Looks for parts of the text, so prefixes and endings don't matter: "soap:client.login" is a
  // client fault. If several match, the last in the table wins; if none does, the fault stays as
  // it was, and hasFault still tells that there is one.
  void SetFaultCode(const std::string& text) {
    constexpr std::pair<std::string_view, SoapFault> kCodes[] = {
        {"versionmismatch", SoapFault::kVersionMismatch},
        {"understand", SoapFault::kMustUnderstand},
        {"client", SoapFault::kClient},
        {"sender", SoapFault::kClient},
        {"server", SoapFault::kServer},
        {"receiver", SoapFault::kServer},
        {"encoding", SoapFault::kEncoding}};
    for (const auto& [part, code] : kCodes)
      if (Contains(text, part)) fEnvelope.fault = code;
  }

  struct Reference {
    std::string id;
    // The index in the envelope's list of parts.
    size_t part;
  };

  SoapEnvelope& fEnvelope;
  const size_t fBytes;
  std::vector<Place> fPlaces;
  std::vector<Reference> fReferences;
  std::string fReferencedId;
  size_t fShared = 0;
  SoapPart* fCurrent = nullptr;
  size_t fMostItems = 0;
  bool fTakesItem = false;
};

// Runs after the pass, on whole texts, since a line end may be split between two calls of
// characters.
void TakeAsValues(SoapEnvelope& envelope) {
  const auto take = [](std::string& text) {
    text = WithOwnLineEnds(WithoutFragmentMarks(std::move(text)));
  };
  take(envelope.faultText);
  for (SoapPart& part : envelope.parts) {
    take(part.text);
    std::ranges::for_each(part.items, take);
  }
}

}  // namespace

SoapEnvelope SoapParseEnvelope(std::string_view bytes) {
  SoapEnvelope envelope;
  SOAP_Handlers handlers(envelope, bytes.size());
  if (const std::optional<XmlProblem> problem = RunSaxPass({bytes}, handlers)) {
    // Replaces an earlier refusal, message included. What was read before the error stays in the
    // envelope.
    envelope.problem = SoapEnvelope::kMalformed;
    const VText& text = problem->message;
    envelope.message = "error at line " + std::to_string(problem->line) + ", column " +
                       std::to_string(problem->column) + ": " +
                       (problem->isBeyondLimits ? "The message is too deep or too large."
                                                : ProgramText(text.GetView())) +
                       "\r\n";
  }
  TakeAsValues(envelope);
  return envelope;
}

}  // namespace zv
