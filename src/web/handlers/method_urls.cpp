/*
 * Runs methods of the database for visitors: those named by an address, and the one that a form is
 * posted to. An address is split into a method name and the text behind it; the method must be
 * marked for the web, and the visitor must be in the group that owns it. For a post, COMPILER_WEB
 * runs first, then the variables of the process are set, then the login is tested, and only then
 * are fields and other variables assigned. Parts that didn't arrive whole are gathered in one
 * variable for the methods to look at.
 */
#include "web/handlers/method_urls.h"

#include <algorithm>
#include <cstdio>
#include <tuple>
#include <vector>

#include "data/structure/method_list.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/unseen_errors.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "platform/files/file_types.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"
#include "web/handlers/form_data.h"
#include "web/handlers/posted_values.h"
#include "web/pages/tag_values.h"
#include "web/pages/visitors_method.h"
#include "web/pages/web_login.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr const char* kCompilerWeb = "COMPILER_WEB";

struct MethodAddress {
  std::string_view name, rest;
};
MethodAddress ReadAddress(std::string_view url) {
  constexpr size_t kLongestName = 31;
  const std::string_view path = url.substr(0, url.find('?'));
  int32_t position = -1;
  NextURLSegment(path, position);
  const std::string_view name = NextURLSegment(path, position);
  // Cut from the whole address, not from `path`: what stands behind the question mark reaches the
  // method too. Both views point into `url`, which must outlive them.
  return {name.substr(0, kLongestName), url.substr(std::min<size_t>(position, url.size()))};
}

void FailWith(std::string* reply, std::string_view url, std::string_view message) {
  if (reply) *reply = "<!--" + std::string(url) + "--> : " + std::string(message);
}

// The path alone: what stands behind it may be a secret of the visitor.
void TellOfError(const UnseenError& error) {
  const VWebContext* request = CurrentWebContext();
  std::string line = request ? request->Path() : std::string();
  for (const PView part : {PView(error.method), PView(error.line), PView(error.text)})
    if (!part.empty()) line += (line.empty() ? "" : ": ") + std::string(part);
  // Keeps each error on one line of the output. The test for c >= 0 spares the characters above
  // 127 where char is signed.
  std::ranges::replace_if(
      line, [](char c) { return c >= 0 && c < ' '; }, ' ');
  std::fprintf(stderr, "%s\n", Utf8OfProgramText(line).c_str());
}

void AssignParts(std::vector<PostedPart>& parts, PostedTo places) {
  std::string names;
  for (PostedPart& part : parts) {
    // Assigned first, so that a part that was cut still gets its value. The result stays in the
    // part: the second pass over the same parts names again what the first one found incomplete.
    part.isWhole = WebAssignPostedValue(part, places) && part.isWhole;
    if (!part.isWhole || (!part.isFile && part.value.size() > size_t{kMaxTextLength}))
      names += (names.empty() ? "" : ";") + part.name;
  }
  // Written last, and also when no name was found, so the list replaces whatever a part of that
  // name has just put there.
  WebNoteIncomplete(names);
}

}  // namespace

void InstallMethodErrors() { gUnseenErrors.Note = TellOfError; }

int16_t FindWebMethod(std::string_view name) {
  // Names that come from outside are names, not patterns.
  const std::span<const MethodRecord> methods = ProjectMethods();
  const int16_t method = FindProjectMethodByName(PView(name), MethodsFound::kAll);
  // Method numbers begin with 1, so 0 has to be sorted out before the list is indexed.
  if (method == 0 || name.find('@') != name.npos) return 0;
  return methods[method - 1].IsForWeb() ? method : int16_t{0};
}

bool IsWebMethodAddress(std::string_view url) { return FindWebMethod(ReadAddress(url).name) != 0; }

// `method` must not be 0. The callers here test that first.
bool MayRunFromWeb(int16_t method) {
  return UserBelongsToGroup(ProjectMethods()[method - 1].ownerGroup);
}

bool AuthenticateForMethod() {
  // Methods expand tags for letters, too. Nobody visits then who could log in.
  if (!CurrentWebContext() && !gWebProcess->isAccepted) return true;
  if (WebAuthenticate()) return true;
  gWebProcess->needsAuthentication = true;
  return false;
}

void WebNoteIncomplete(std::string_view names) {
  WebAssignPostedValue({.name = "WebIncomplete", .value = std::string(names)}, PostedTo::kProcess);
}

void WebRunCompilerWebMethod() {
  std::ignore = gLanguageHost.StartCompiledProcess();  // declares the variables of compiled code
  const int16_t method = FindProjectMethodByName(kCompilerWeb, MethodsFound::kAll);
  if (method == 0 || !MayRunFromWeb(method)) return;
  RunProjectMethod(method, {});
  // An error in it is taken off and dropped; the posted values are assigned all the same.
  TakeLanguageError();
}

int32_t WebExecuteMethod(std::string_view url, std::string* reply) {
  if (!AuthenticateForMethod()) {
    FailWith(reply, url, TextOf(kUserHasNoAccessText));
    // Not an error code, since needsAuthentication has been set by now.
    return 0;
  }
  const MethodAddress address = ReadAddress(url);
  const int16_t method = FindWebMethod(address.name);
  if (method == 0 || !MayRunFromWeb(method)) {
    FailWith(reply, url, method == 0 ? TextOf(kNothingForThisText) : TextOf(kUserHasNoAccessText));
    return kErrNotFound;
  }
  MethodParameters parameters;
  parameters.slots.resize(2);
  if (reply) SetValueFromText({}, parameters.slots[0]);
  SetValueFromText(address.rest, parameters.slots[1]);
  StatementContext context;
  context.parameters = parameters.slots;
  const VisitorsMethod called;
  RunProjectMethod(method, context);
  // Read before TakeError, which takes the error away.
  const bool isMeant = PendingRuntimeError() == kAbortedByCommand;
  const std::string error = called.TakeError();
  // A method that stopped itself after it had chosen a reply has done its work. For a caller who
  // wants the value of $0, the stop counts as a failure.
  if (isMeant && !reply && gWebProcess->pending.IsChosen()) return 0;
  if (!error.empty()) {
    FailWith(reply, url, error);
    return kMethodFailed;
  }
  if (reply) *reply = FormatValueForPage(parameters.slots[0]);
  return 0;
}

int32_t WebPostToMethod(std::string_view url, std::string_view data, std::string_view boundary,
                        PostTarget target) {
  ProcessOK() = 0;
  WebRunCompilerWebMethod();
  std::vector<PostedPart> parts;
  WebParseMultipartFormData(data, boundary, [&](const PostedPart& part) { parts.push_back(part); });
  AssignParts(parts, PostedTo::kProcess);
  if (!AuthenticateForMethod()) return 0;
  // Made before the fields are assigned, so that it is there for TakeBack when the method fails.
  const VisitorsMethod called;
  AssignParts(parts, PostedTo::kOthers);
  if (target == PostTarget::kMethod) {
    const int32_t result = WebExecuteMethod(url);
    if (result == kMethodFailed) called.TakeBack();
    return result;
  }
  return WebOpenSession(url);
}

}  // namespace zv
