// What the commands on XML share: how they fail, and how they hand out attributes.
#pragma once

#include <string>
#include <vector>

#include "lang/interp/run/dispatcher.h"
#include "xml/dom/dom_read.h"

namespace zv {

enum XmlError : int16_t {
  kNoXmlFile = 45,
  kNoWriterError = 9915,  // or reader
  kNoOpenElementError = 9916,
  kNotTextsError = 9917,
  kElementNameError = 9918,
  kEncodingError = 9919,
  kNoSuchEventError = 9920,
  kNotAtStartError = 9921,
  kMissingArgumentError = 9922,
  kNoAttributeNameError = 9923,
  kParserFailedError = 9924,
  kNoNodeError = 9925,
  kNoDocumentError = 9926,
  kNoDocumentToWriteError = 9927,
  kNoChildOfNameError = 9928,
  kChildIndexError = 9929,
  kNoAttributeError = 9930,
  kAttributeIndexError = 9931,
  kSaxError = 9933,
  kSaxFatalError = 9934,
  kParserProblemError = 9935,
};

// The variable OK becomes 0, and the error reaches the user or the error method.
void FailXml(XmlError error, PView text = {});
void FailXmlReading(XmlError error, PView problem);  // what a parser says of a document

// The statement that runs, for messages; empty in compiled code.
PStr<255> RunningStatementText(const CommandParams& params);

// What an element or attribute holds. Of visitors it begins no tags of pages.
std::string ContentForMethod(std::string text);

// Into the arrays that arguments n and n + 1 name. False: they are no such arrays, or the second
// one is missing, which has been reported. Without argument n there is nothing to do.
bool StoreNameValueArrays(const CommandParams& params, int n, const std::vector<NamedText>& list);

}  // namespace zv
