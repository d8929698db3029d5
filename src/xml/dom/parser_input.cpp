/*
 * Finds out where a document lies, reads it, and words the problems met on the way.
 * ConvertPathForParser sorts a location into a web address or a host path, and ReadXmlLocation
 * takes its result and fetches or reads accordingly. Failures travel as text in XmlBytes::problem,
 * so a caller tests that before it uses the bytes.
 */
#include "xml/dom/parser_input.h"

#include <sys/stat.h>

#include <filesystem>
#include <memory>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/TransService.hpp>

#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "platform/files/whole_file.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/files/file.h"
#include "xml/dom/xml_text.h"
#include "xml/http/document_fetch.h"

namespace zv {
namespace {

constexpr int16_t kNotFound = -43;

bool IsFile(const std::string& path) {
  // A folder at this path doesn't count as a file.
  struct stat info;
  return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

// Of a path of the program.
std::string HostPath(std::string_view location) {
  const std::optional<ChosenDocument> document =
      SelectDocumentToOpen({.path = location, .setDocument = false});
  // An empty path tells the caller that no place was found.
  if (!document || document->file.vRefNum == 0) return {};
  VText path;
  VFile(document->file).GetPosixPath(path);
  return std::string(std::string_view(ByteView(path, kUtf8CharSet)));
}

}  // namespace

// The order of the tests matters: whatever has no known beginning is taken as a path of the
// program. For a web address nothing is tried here, so `exists` stays false and IsThere goes by
// the address.
XmlLocation ConvertPathForParser(std::string_view location) {
  if (location.starts_with("http:/") || location.starts_with("https:/"))
    return {.address = std::string(location)};
  XmlLocation found;
  if (location.starts_with("file:/"))
    found.path = PathOfFileAddress(Utf8OfProgramText(location));
  else if (location.starts_with('/'))
    found.path = Utf8OfProgramText(location);
  else if (!location.empty())
    found.path = HostPath(location);
  // For an empty path stat fails, so a place that wasn't found ends as not existing.
  found.exists = IsFile(found.path);
  return found;
}

XmlBytes ReadXmlLocation(const XmlLocation& location) {
  XmlBytes read;
  if (!location.address.empty()) {
    FetchedDocument fetched = FetchDocument(location.address);
    // Path and folder stay empty for a fetched document, so no folder is offered for its parts.
    read.bytes = std::move(fetched.bytes);
    read.problem.SetChars(fetched.problem, kUtf8CharSet);
    return read;
  }
  const OSErr error = ReadWholeFile(location.path, &read.bytes);
  if (error == 0) {
    // Set only after a successful read; a failure leaves both empty and fills in the problem
    // instead.
    read.path = location.path;
    read.folder = std::filesystem::path(location.path).parent_path();
    return read;
  }
  read.problem.SetChars(location.path, kUtf8CharSet);
  read.problem.AppendCString(": ");
  // If the file was already missing when the location was converted, that is what gets reported,
  // whatever error the read gave.
  read.problem.AppendPString(ErrorCodeToText(location.exists ? error : kNotFound));
  return read;
}

PStr<255> FormatParserErrorText(const XmlProblem& problem) {
  VText text(problem.message);
  // The library's own message gives way to the program's text when a limit was passed; line and
  // column are added in either case.
  if (problem.isBeyondLimits) text.FromPString(GetIndexedString(kXmlTooLargeText));
  text.AppendPString(" : ");
  text.AppendPString(GetIndexedString(kBeforeXmlLineText));
  text.AppendPString(" " + std::to_string(problem.line) + ",");
  text.AppendPString(GetIndexedString(kBeforeXmlColumnText));
  text.AppendPString(" " + std::to_string(problem.column) + ".");
  PStr<255> result;
  text.ToPString(result);
  return result;
}

bool IsSupportedEncoding(const VString& name) {
  // The transcoding service exists only once the library has been started.
  StartXmlLibrary();
  if (name.IsEmpty()) return false;
  xercesc::XMLTransService::Codes result;
  // The caller owns the transcoder, which is made just to see whether there is one; the pointer
  // decides and the code in `result` isn't looked at.
  const std::unique_ptr<xercesc::XMLTranscoder> transcoder(
      xercesc::XMLPlatformUtils::fgTransService->makeNewTranscoderFor(VText(name).GetCPointer(),
                                                                      result, 1024));
  return transcoder != nullptr;
}

}  // namespace zv
