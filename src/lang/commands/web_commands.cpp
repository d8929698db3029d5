/*
 * Lets methods run the web server, choose what a visitor gets and read what the visitor sent. Most
 * handlers that deal with a visitor first ask Request(), and without one they change nothing, fail
 * or give an empty answer. The commands that choose a reply fill gWebProcess->pending, which holds
 * one choice at a time; files, texts and BLOBs then go through ServeChosenPage, whose answer
 * becomes OK. Text is converted at the border: request text comes into the program's set, and
 * reply headers leave it as UTF-8.
 */
#include "lang/commands/web_commands.h"

#include <algorithm>

#include "lang/commands/argument_text.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "net/link/language_host.h"
#include "platform/ui/outer.h"
#include "resources/lang/web_commands.h"
#include "toolbox/core/outside_text.h"
#include "web/handlers/form_data.h"
#include "web/handlers/session_requests.h"
#include "web/handlers/static_files.h"
#include "web/pages/content_types.h"
#include "web/pages/page_cache.h"
#include "web/pages/page_links.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"
#include "web/soap/soap_call.h"
#include "xml/dom/xml_text.h"

namespace zv {
namespace {

constexpr size_t kLongestText = 32000;

// Null: the running process serves no visitor.
VWebContext* Request() { return CurrentWebContext(); }

// Asks about the user of the running process, where Request() asks for a request. SetFolder and
// OpenAddress need this wider question.
bool ServesWeb() {
  const TaskUser* user = CurrentTaskUser();
  return user && user->isWeb;
}

// --- The server ---

void StartServer(CommandParams&) {
  // OK is down while the server is being started, and then tells how that went.
  SetOK(false);
  SetOK(StartWebServer(WebStart::kAsked));
}

void StopServer(CommandParams&) { StopWebServer(); }

void SetTimeOut(CommandParams& params) { SetWebSessionTimeout(ArgLongint(params, 1)); }

void SetFolder(CommandParams& params) {
  constexpr int16_t kBadPath = 104;
  // A process that serves the web leaves before its path is looked at. In others a bad path is
  // reported with the system's error, and the folder stays as it was.
  if (ServesWeb()) return;
  FSRef folder;
  const OSErr error = WebFolderFromPath(ArgText(params, 1), nullptr, folder);
  if (error != 0)
    gLanguageHost.ReportError(kBadPath, error);
  else
    gWebProcess->folder = folder;
}

void SetHomePage(CommandParams& params) {
  // While a visitor is served, only the home page of the web process changes; otherwise it is the
  // one in the settings.
  PStr<255>& page = Request() ? gWebProcess->homePage : gWebSettings.homePage;
  page = PView(ArgText(params, 1));
}

void GetCache(CommandParams& params) {
  // If the names can't be stored, the command ends here, and the hits and the percentage are not
  // written.
  TypedValue* names = BeginResultTextArray(params, 1);
  for (const CachedPage& page : gWebPageCache.Entries())
    if (!names || !AppendResultArrayElement(*names, page->name)) return;
  const auto count = static_cast<int32_t>(gWebPageCache.Entries().size());
  // Hits follow the same order as the names, so equal indexes belong together. Entry 0 of the
  // cache goes to element 1 of the array.
  if (TypedValue* hits = PrepareNumericArrayArgument(params, 2, count))
    for (int32_t i = 0; i < count; ++i)
      SetNumericArrayElement(*hits, i + 1, gWebPageCache.Entries()[static_cast<size_t>(i)]->hits);
  SetArgumentLongint(params, 3, gWebPageCache.PercentUsed());
}

void IsSession(CommandParams& params) { SetResultBoolean(params, CurrentWebSession() != nullptr); }
void IsServiceRequest(CommandParams& params) { SetResultBoolean(params, *gSoapCall != nullptr); }
void IsSecure(CommandParams& params) {
  SetResultBoolean(params, Request() && IsSecureWebConnection());
}

// Replies. Each replaces what was chosen before. It is sent when the method has ended; in a session
// at once, and the method waits while the visitor works with the page, unless it is the last one.

PageUse UseOfPage(const CommandParams& params, int isLast) {
  // isLast is the number of the argument, not its value: 2 for files and texts, 3 for BLOBs. If it
  // is left out, the page waits.
  return HasArg(params, isLast) && ArgBoolean(params, isLast) ? PageUse::kLast : PageUse::kWaits;
}

void SendFile(CommandParams& params) {
  SetOK(false);
  if (!Request()) return;
  PendingReply& pending = gWebProcess->pending;
  // Emptied before the file is looked for, so a file that isn't found doesn't leave an earlier
  // choice in place.
  pending = {};
  const std::string_view path = ArgText(params, 1);
  WebFile file;
  // The search only proves that the file is there; what gets kept is the path. An empty path skips
  // the search and goes on with nothing chosen.
  if (!path.empty() && WebFindFile(gWebProcess->folder, path, file) != 0) return;
  pending.file = path;
  SetOK(ServeChosenPage(UseOfPage(params, 2)));
}

void ChooseText(std::string text, std::string_view type, PageUse use) {
  // The members not named here go back to their defaults, so an earlier file or redirection
  // disappears with this assignment.
  gWebProcess->pending = {
      .hasText = true, .text = std::move(text), .contentType = std::string(type)};
  SetOK(ServeChosenPage(use));
}

void SendText(CommandParams& params) {
  SetOK(false);
  if (Request()) ChooseText(std::string(ArgText(params, 1)), kHtmlType, UseOfPage(params, 2));
}

void SendBlob(CommandParams& params) {
  SetOK(false);
  if (!Request()) return;
  const Handle blob = GetArgumentBlob(params, 1);
  // The size comes from the handle, since the bytes may contain zeros. No BLOB means an empty
  // reply, not a failure.
  std::string bytes =
      blob ? std::string(*blob, static_cast<size_t>(GetHandleSize(blob))) : std::string();
  constexpr size_t kLongestType = 63;
  std::string_view type = ArgText(params, 2).substr(0, kLongestType);
  // A name says by its end what it is.
  if (type.find('.') != type.npos) type = WebLookupContentType(type).type;
  // What methods have put together is in the program's set, as their texts are.
  const bool isForeign = IsPageType(type) && (IsUtf8Text(bytes) || !IsInUtf8(bytes));
  if (isForeign) bytes = ReadForeignPage(bytes);
  ChooseText(std::move(bytes), type, UseOfPage(params, 3));
}

// With its path and query coded as in an address, unless they are so already.
std::string NormalAddress(const CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  const size_t site = text.find("://");
  // With a star, or without "://", the text is returned as it came.
  if (HasStar(params, 2) || site == text.npos) return std::string(text);
  const size_t path = std::min(text.find('/', site + 3), text.size());
  const size_t query = std::min(text.find('?', path), text.size());
  return std::string(text.substr(0, path)) + EncodeUrlPath(text.substr(path, query - path)) +
         EncodeUrlQuery(text.substr(query));
}

void SendRedirectTo(CommandParams& params) {
  // Replaces any page chosen before. Unlike the sending commands it neither calls ServeChosenPage
  // nor touches OK. EncodeUrlRest is applied to starred addresses too.
  if (Request()) gWebProcess->pending = {.location = EncodeUrlRest(NormalAddress(params))};
}

void OpenAddress(CommandParams& params) {
  // Does nothing for a process that serves the web: the address would open on this machine and not
  // with the visitor.
  if (!ServesWeb()) OpenURLOutside(NormalAddress(params));
}

void SetHeader(CommandParams& params) {
  VWebContext* request = Request();
  if (!request) return;
  // One argument is a whole header as text; two are arrays of names and values that belong
  // together by index.
  if (!HasArg(params, 2)) {
    request->reply.Parse(Utf8OfProgramText(GetArgumentText(params, 1)));
    return;
  }
  const TypedValue* names = ArgArray(params, 1, TargetUse::kRead);
  const TypedValue* values = ArgArray(params, 2, TargetUse::kRead);
  // Arrays of different sizes can't be paired, so no field is set at all.
  if (!names || !values || GetArraySize(*names) != GetArraySize(*values)) return;
  for (int32_t i = 1; i <= GetArraySize(*names); ++i) {
    const std::string value = Utf8OfProgramText(ArrayElementText(*values, i));
    // An empty value skips its field and doesn't remove it. As fields are replaced, the last of
    // several equal names wins.
    if (!value.empty())
      request->reply.SetField(ArrayElementText(*names, i), value, FieldUse::kReplace);
  }
}

void SendData(CommandParams& params) {
  SetOK(false);
  if (!Request()) return;
  const std::string bytes = GetArgumentText(params, 1);
  // Goes out directly, past the pending reply, so a page chosen before stays chosen.
  WriteReplyData(bytes, HasStar(params, 2));
  SetOK(true);
}

void SetProgram(CommandParams& params) {
  if (VWebContext* request = Request()) {
    request->cgiProgram = ArgText(params, 1);
    // Without a second argument the document keeps its earlier value.
    if (HasArg(params, 2)) request->cgiDocument = ArgText(params, 2);
  }
}

void ExpandTags(CommandParams& params) {
  SetOK(false);
  std::string text = GetArgumentText(params, 1);
  // Tags are expanded in a copy. On an error the second argument is emptied, so no half-expanded
  // text gets out, and OK stays false.
  if (ExpandPage(text) != 0) return EmptyTextArgument(params, 2);
  SetArgumentFromText(params, 2, text);
  SetOK(true);
}

void SetSelectionLayout(CommandParams& params) {
  WebSelectionLayout& layout = gWebProcess->selectionLayout;
  // The number of records is set every time; links and picture keep their values when their
  // arguments are left out.
  layout.records = ArgLongint(params, 1);
  if (HasArg(params, 2)) layout.links = ArgLongint(params, 2);
  if (HasArg(params, 3)) layout.picture = ArgInteger(params, 3);
}

// --- Requests ---

class NameList {
 public:
  // Both arrays are begun before anything is added, so a method that gets no entries doesn't find
  // those of an earlier call.
  explicit NameList(const CommandParams& params)
      : fNames(BeginResultTextArray(params, 1)), fValues(BeginResultTextArray(params, 2)) {}
  void Add(std::string_view name, std::string_view value) {
    // Adds to both arrays or to neither, or names and values would no longer match by index.
    if (!fNames || !fValues) return;
    Append(*fNames, name);
    Append(*fValues, value);
  }

 private:
  static void Append(TypedValue& array, std::string_view text) {
    // At most 31999 bytes are taken, and they are counted before the conversion to the program's
    // set.
    const std::string own = TextFromOutside(std::string(text.substr(0, kLongestText - 1)));
    const OwnedHandle characters(NewHandleOf(own.data(), own.size()));
    AppendTextArrayElementHandle(array, characters.get());
  }

  TypedValue* const fNames;
  TypedValue* const fValues;
};

void GetFormParts(CommandParams& params) {
  NameList parts(params);
  const VWebContext* request = Request();
  // The list exists by now, so a request without a body gives two arrays without entries.
  if (!request || request->body.empty()) return;
  WebParseMultipartFormData(request->body, request->MultipartBoundary(),
                            [&](const PostedPart& part) { parts.Add(part.name, part.value); });
}

std::string_view VersionName(uint16_t version) {
  // Any version other than 1.1 and 0.9 is called 1.0.
  return version == kHttp11 ? "HTTP/1.1" : version == kHttp09 ? "HTTP/0.9" : "HTTP/1.0";
}

void GetHeader(CommandParams& params) {
  const VWebContext* request = Request();
  // One argument gets the raw request as a single text, or an empty text when there is no request.
  if (!HasArg(params, 2)) {
    SetArgumentFromText(params, 1,
                        request ? TextFromOutside(request->GetRawRequest()) : std::string());
    return;
  }
  NameList fields(params);
  if (!request) return;
  // Three entries that are no fields of the request come first, so its first real field is the
  // fourth entry.
  fields.Add("X-METHOD", request->MethodName());
  fields.Add("X-URL", request->GetFullURL());
  fields.Add("X-VERSION", VersionName(request->Version()));
  for (const HttpField& field : request->Fields())
    fields.Add(field.name, ReadForeignText(field.value));
}

void GetBody(CommandParams& params) {
  const VWebContext* request = Request();
  // Without a request the argument keeps what it had, unlike in GetHeader.
  if (!request) return;
  const bool isBlob = GetArgumentType(params, 1) == kZvBlob;
  // A BLOB takes the whole body as bytes. Anything else takes text from the first 32000 bytes, cut
  // before the conversion.
  SetArgumentFromText(params, 1,
                      isBlob ? BytesFromOutside(request->body)
                             : TextFromOutside(request->body.substr(0, kLongestText)));
}

}  // namespace

// The three handlers that give a result are registered as functions. The others answer, if they
// do, through OK or their arguments.
void InstallWebCommands() {
  RegisterCommand(kStartWebServerCommand, StartServer);
  RegisterCommand(kStopWebServerCommand, StopServer);
  RegisterCommand(kSendHTMLFileCommand, SendFile);
  RegisterCommand(kSetWebSelectionLayoutCommand, SetSelectionLayout);
  RegisterCommand(kSetWebTimeOutCommand, SetTimeOut);
  RegisterCommand(kSetWebFolderCommand, SetFolder);
  RegisterCommand(kSetHomePageCommand, SetHomePage);
  RegisterCommand(kSendHTMLBLOBCommand, SendBlob);
  RegisterFunction(kIsWebSessionCommand, IsSession);
  RegisterCommand(kGetWebCacheCommand, GetCache);
  RegisterCommand(kSendRedirectCommand, SendRedirectTo);
  RegisterCommand(kSetHTTPHeaderCommand, SetHeader);
  RegisterCommand(kOpenWebAddressCommand, OpenAddress);
  RegisterCommand(kSendHTMLTextCommand, SendText);
  RegisterCommand(kGetHTTPFormPartsCommand, GetFormParts);
  RegisterCommand(kGetHTTPHeaderCommand, GetHeader);
  RegisterFunction(kIsWebConnectionSecureCommand, IsSecure);
  RegisterFunction(kIsServiceRequestCommand, IsServiceRequest);
  RegisterCommand(kSetCGIProgramCommand, SetProgram);
  RegisterCommand(kGetHTTPBodyCommand, GetBody);
  RegisterCommand(kSendHTTPDataCommand, SendData);
  RegisterCommand(kExpandHTMLTagsCommand, ExpandTags);
}

}  // namespace zv
