/*
 * Answers one request, from the head that the listener has read to the log entry. ServeVisitor
 * begins the visit and has Dispatch choose among refusals, registered handlers, sessions, methods,
 * programs and files. What serves the address either sends the reply itself, leaves a choice in
 * gWebProcess->pending or answers with an error; SendReplyOf turns the latter two into a reply,
 * and EndRequest completes, logs and closes. BeginRequest must run first, as the others find the
 * request through CurrentWebContext. MayNeedLanguage foretells the outcome for the listener and
 * has to be kept in step with the dispatching.
 */
#include "web/server/web_request.h"

#include <algorithm>

#include "lang/interp/process/task_user.h"
#include "shell/base/debug_log.h"
#include "web/handlers/cgi_program.h"
#include "web/handlers/form_data.h"
#include "web/handlers/method_urls.h"
#include "web/handlers/session_urls.h"
#include "web/handlers/standard_replies.h"
#include "web/handlers/static_files.h"
#include "web/handlers/statistics.h"
#include "web/pages/content_types.h"
#include "web/pages/page_cache.h"
#include "web/pages/page_links.h"
#include "web/pages/picture_urls.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_login.h"
#include "web/server/request_body.h"
#include "web/server/url_handlers.h"
#include "web/server/web_process.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"
#include "xml/http/http_date.h"

namespace zv {
namespace {

bool StartsWith(std::string_view url, std::string_view prefix) {
  // An address shorter than the prefix is compared whole and so doesn't match. "/zvblank" does
  // match "/ZvBLANK".
  return EqualIgnoringCase(url.substr(0, prefix.size()), prefix);
}

std::string_view WithoutQuery(std::string_view url) {
  // A "$" begins a query as "?" does: "/a.html$x" gives "/a.html".
  return url.substr(0, url.find_first_of("?$"));
}

// As methods get it.
std::string_view ForMethods(std::string_view url) {
  // "/shop" becomes "shop", but a lone "/" stays.
  if (gWebSettings.removesSlash && url.size() > 1) url.remove_prefix(1);
  return url;
}

int32_t SendBadRequest() {
  VWebContext& context = *CurrentWebContext();
  context.reply.SetStatus(400);
  return SendPage({.contentType = "text/html",
                   .caching = WebCaching::kUntold,
                   .body = "HTTP/1.0 400 Bad request"});
}

int32_t SendBlankPage() {
  // Set here because SendPage, given no type, leaves the field as it is; with kHtmlType it would
  // choose the set of characters itself.
  CurrentWebContext()->reply.SetField("Content-Type", "text/html;Charset=ISO-8859-1",
                                      FieldUse::kReplace);
  return SendPage({.caching = WebCaching::kUntold,
                   .body =
                       "<HTML>\r\n<HEAD>\r\n<TITLE>\r\n&nbsp;\r\n</TITLE>\r\n</HEAD>\r\n<BODY>\r\n"
                       "</BODY>\r\n</HTML>\r\n"});
}

int32_t SendTestPage() {
  const VWebContext& context = *CurrentWebContext();
  const std::string* agent = FindHttpField(context.Fields(), "User-Agent");
  const std::string text =
      "Date: " + FormatHttpDate(0) +
      "\r\nServer: Zv_Karnix_D/2004\r\nUser-Agent:" + (agent ? *agent : std::string()) + " @ " +
      IPAddressToText(gWebProcess->visitor.client) + "\r\n";
  return SendPage({.contentType = "text/plain", .caching = WebCaching::kNever, .body = text});
}

// A method may have named a program in place of a reply.
int32_t RunNamedProgram(int32_t result) {
  const VWebContext& context = *CurrentWebContext();
  const bool isRefused = gWebProcess->needsAuthentication;
  // The program runs only while the question is open: nothing was sent and no login is demanded.
  if (context.cgiProgram.empty() || gWebProcess->replySent || isRefused) return result;
  return WebRunCGI(context.Method() == HttpMethod::kGet ? "GET" : "POST");
}

// The methods of the database see the request, and may have chosen a reply.
int32_t ConnectToDatabase(std::string_view url) {
  if (!gWebProcess->mayUseLanguage) return kErrNotFound;
  return RunNamedProgram(WebOpenSession(ForMethods(url)));
}

// What methods have left to be sent.
int32_t FinishPlainRequest() {
  WebProcessState& process = *gWebProcess;
  if (process.replySent) return 0;
  if (!HasServer()) return kPageCutOff;  // who knows what the method has found
  // The demand for a login goes before whatever the method has chosen. After it come the
  // redirection, the text and the file, in this order.
  if (process.needsAuthentication) return SendStatus(401);
  const PendingReply pending = std::move(process.pending);
  if (!pending.location.empty()) return SendRedirect(pending.location);
  if (pending.hasText) return WebSendText(pending.text, pending.contentType);
  if (pending.file.empty()) return kErrNotFound;
  const int32_t result = WebSendPageFile(pending.file);
  // The demand may also come up while the file is being sent; it can be answered only as long as
  // nothing has gone out.
  return process.needsAuthentication && !process.replySent ? SendStatus(401) : result;
}

int32_t ConnectWithForm(std::string_view url) {
  const VWebContext& context = *CurrentWebContext();
  const std::string_view data = context.GetFormData();
  // Without form data an ordinary connection is enough; otherwise the fields of the query are
  // handed over like posted ones.
  if (data.empty() || !gWebProcess->mayUseLanguage) return ConnectToDatabase(url);
  return WebPostToMethod(url, data, context.MultipartBoundary(), PostTarget::kConnection);
}

// Answers 0 when it has begun the reply or left one to FinishPlainRequest.
int32_t ServeFile(std::string url) {
  if (WithoutQuery(url).ends_with('/')) {
    // Without a home page the methods are asked first. The address goes on as a file only if they
    // answer 0, send nothing and have set a home page meanwhile.
    if (gWebProcess->homePage.IsEmpty()) {
      const int32_t result = ConnectToDatabase(url);
      if (result != 0 || gWebProcess->replySent || gWebProcess->homePage.IsEmpty()) return result;
    }
    // The name goes in front of the query: "/shop/?a=1" with the home page "index.html" becomes
    // "/shop/index.html?a=1".
    url.insert(WithoutQuery(url).size(), gWebProcess->homePage.View());
  }
  // A view into url, which must not change from here on.
  const std::string_view file = WithoutQuery(url);
  const ContentType type = WebLookupContentType(file);
  if (type.flags & kNeverServed) return ConnectToDatabase(url);  // which may name its interpreter
  if (type.flags & kExpandedByAddress) {
    if (!gWebProcess->mayUseLanguage) return kErrNotFound;
    if (!WebHasFile(gWebProcess->folder, file)) return ConnectToDatabase(url);
    // The page is only noted here; SendReplyOf has it sent by FinishPlainRequest.
    gWebProcess->pending.file = file;
    return 0;
  }
  const int32_t result = WebSendStaticFile(file);
  // Only a missing file leads on to the methods; other errors are answered as they are.
  return result == kErrNotFound ? ConnectToDatabase(url) : result;
}

int32_t DispatchGet() {
  const VWebContext& context = *CurrentWebContext();
  // The full address serves where the query matters, the path where it doesn't. The program's own
  // prefixes are tested first, as ServeFile takes whatever is left.
  const std::string url = context.GetFullURL();
  const std::string& path = context.Path();
  if (IsCgiAddress(path))
    return gWebProcess->mayUseLanguage ? WebRunCGI("GET") : int32_t{kErrNotFound};
  if (StartsWith(path, "/ZvSSI")) return WebSendStandardReply(kForbiddenReply);
  if (StartsWith(path, "/ZvWEBTEST")) return SendTestPage();
  if (StartsWith(path, "/ZvBLANK")) return SendBlankPage();
  // Cuts 6 characters and so keeps the second slash: "/ZvBin/a.gif" is looked up as "/a.gif".
  if (StartsWith(path, "/ZvBin/")) return WebSendStaticFile(std::string_view(path).substr(6));
  if (StartsWith(path, "/ZvImgField/") || StartsWith(path, "/Zvimg/"))
    return WebSendPictureByURL(path);
  if (StartsWith(path, "/ZvSTATS") || StartsWith(path, "/ZvHTMLSTATS") ||
      StartsWith(path, "/ZvCACHECLEAR"))
    return WebSendStatistics(path);
  const bool beginsSession = path == "/" && gWebSettings.isPlain == 0;
  if (beginsSession || StartsWith(path, "/ZvMETHOD/"))
    return gWebProcess->mayUseLanguage ? WebBeginSession() : int32_t{kErrNotFound};
  if (StartsWith(path, "/ZvACTION/")) return CallMethod(url);
  // Both endings are spelled out, so that a longer name such as "/ZvCGIx" is still served as a
  // file.
  if (StartsWith(url, "/ZvCGI/") || StartsWith(url, "/ZvCGI?")) return ConnectWithForm(url);
  return ServeFile(url);
}

int32_t DispatchPost() {
  const VWebContext& context = *CurrentWebContext();
  const std::string url = context.GetFullURL();
  if (StartsWith(url, "/ZvSSI") || !gWebProcess->mayUseLanguage) return kErrNotFound;
  if (IsCgiAddress(context.Path())) return WebRunCGI("POST");
  if (StartsWith(url, "/ZvMETHOD/")) return WebBeginSession();
  const bool callsMethod = StartsWith(url, "/ZvACTION/");
  return RunNamedProgram(
      WebPostToMethod(url, context.body, context.MultipartBoundary(),
                      callsMethod ? PostTarget::kMethod : PostTarget::kConnection));
}

bool IsNameOfThisMachine(std::string_view host) {
  // The port is cut off, "localhost:8080" becoming "localhost". For "[::1]" the whole text is
  // compared, because the cut at the first colon would leave only "[".
  const std::string_view name = host.substr(0, host.find(':'));
  // A name that merely begins with "127." but has letters in it is no address of this machine.
  const bool isNumber = name.find_first_not_of(".0123456789") == name.npos;
  return EqualIgnoringCase(name, "localhost") || (isNumber && name.starts_with("127.")) ||
         host.starts_with("[::1]");
}

// A server for this machine alone serves whoever sits at it, maybe with the rights of a designer.
// Pages from elsewhere that he looks at must not reach it: neither under a name of theirs that
// leads here, nor by calls that he knows nothing of. Links that he follows may lead in.
bool ComesFromElsewhere(const VWebContext& request) {
  constexpr uint32_t kThisMachine = 127;
  // 0x7F000001 shifted by 24 bits gives 127. A server on another address skips these tests.
  if (gWebSettings.address >> 24 != kThisMachine) return false;
  const std::string* host = FindHttpField(request.Fields(), "Host");
  if (host && !IsNameOfThisMachine(*host)) return true;
  const std::string* site = FindHttpField(request.Fields(), "Sec-Fetch-Site");
  // Requests without this field come through, as do those from the server's own pages. Browsers
  // send "none" when the user has entered the address himself.
  if (!site || *site == "same-origin" || *site == "none") return false;
  // From another site only a GET passes that opens a page and was set off by the user.
  const bool isLink = request.Method() == HttpMethod::kGet &&
                      HasHttpField(request.Fields(), "Sec-Fetch-Mode", "navigate") &&
                      HasHttpField(request.Fields(), "Sec-Fetch-User", "?1");
  return !isLink;
}

// Browsers add a login by themselves, also to what a page of others posts.
bool IsPostedInHisName(const VWebContext& request) {
  const HttpFields& fields = request.Fields();
  const std::string* origin = FindHttpField(fields, "Origin");
  // Without an origin or a login there is nothing to compare, and a GET or a request from the same
  // origin passes.
  if (!origin || !FindHttpField(fields, "Authorization") || request.Method() == HttpMethod::kGet ||
      HasHttpField(fields, "Sec-Fetch-Site", "same-origin"))
    return false;
  // Behind a proxy, Host may name the inner server, while the origin has the name that the browser
  // knows. The forwarded name therefore goes first.
  const std::string* forwarded = FindHttpField(fields, "X-Forwarded-Host");
  const std::string* host = forwarded ? forwarded : FindHttpField(fields, "Host");
  const size_t site = origin->find("://");
  return !host || site == origin->npos || !EqualIgnoringCase(origin->substr(site + 3), *host);
}

// Other bodies are the business of methods that read them whole.
bool HasTooManyFields(const VWebContext& request) {
  const std::string* type = FindHttpField(request.Fields(), "Content-Type");
  // A GET counts as a form whatever its type, and so does a body that tells no type.
  const bool isForm = request.Method() == HttpMethod::kGet || !type ||
                      StartsWith(*type, "application/x-www-form-urlencoded") ||
                      StartsWith(*type, "multipart/form-data");
  return isForm &&
         CountPostedParts(request.GetFormData(), request.MultipartBoundary()) > kMostPostedParts;
}

int32_t Dispatch() {
  VWebContext& context = *CurrentWebContext();
  const LoggedCall logged(gDebugLogIsOn, "webUrl",
                          gDebugLogIsOn ? context.GetFullURL() : std::string());
  const HttpMethod method = context.Method();
  // These tests need the head alone, so a refused request never has its body read.
  if (ComesFromElsewhere(context) || IsPostedInHisName(context))
    return WebSendStandardReply(kForbiddenReply);
  // No handler runs for HEAD, which is why MayNeedLanguage can answer false for it.
  if (method == HttpMethod::kHead) {
    context.reply.SetField("Connection", "close", FieldUse::kReplace);
    return SendStatus(200);
  }
  if (method != HttpMethod::kGet) {
    // 0 means that the body is there, a positive number is the status to answer with. Everything
    // below can rely on the whole body.
    const int32_t status = ReadRequestBody();
    if (status < 0) return status;  // there is nobody to answer
    if (status > 0) return SendStatus(status);
  }
  if (const UrlHandler* handler = FindUrlHandler(context.Path(), method))
    return handler->usesLanguage && !gWebProcess->mayUseLanguage ? int32_t{kErrNotFound}
                                                                 : handler->serve();
  // Comes after the registered handlers, which are not bound by this limit.
  if (HasTooManyFields(context)) return SendStatus(413);
  if (!context.SessionKey().empty())
    return gWebProcess->mayUseLanguage ? WebDispatchContextURL() : int32_t{kErrNotFound};
  if (gWebProcess->mayUseLanguage) WebNoteIncomplete({});  // for all methods, and tags of pages
  return method == HttpMethod::kGet ? DispatchGet() : DispatchPost();
}

void BeginVisit() {
  BeginRequest(gWebProcess->visitor.request);
  // A process can serve many visitors in turn; the login of the last one must not pass to the
  // next.
  gWebProcess->isAccepted.reset();
  gWebProcess->credentials = {};
  gWebProcess->makesFragments = false;
  ++gWebServer.requests;
}

void EndRequest() {
  WebProcessState& process = *gWebProcess;
  VWebContext& context = *process.context;
  // The order matters: finishing the reply needs the connection and settles status and size for
  // the log entry, and the context must last until both are done.
  FinishReply();
  context.log.user = context.Credentials().user.View();
  WebLogWriteEntry(context.log);
  CloseWebConnection();
  ReleaseRequestBody();
  process.context.reset();
  process.pending = {};
}

void NameProcess(std::string_view url) {  // in lists of processes
  if (TaskUser* user = CurrentTaskUser()) user->name = url;
}

}  // namespace

// The listener picks a process by this answer. A false one sends the visitor to a process that may
// not run methods and answers "not found" where one is needed, so doubtful cases give true.
bool MayNeedLanguage(const VWebContext& request) {
  if (request.Method() == HttpMethod::kHead) return false;
  if (const UrlHandler* handler = FindUrlHandler(request.Path(), request.Method()))
    return handler->usesLanguage;
  if (request.Method() != HttpMethod::kGet || !request.SessionKey().empty()) return true;
  std::string url = request.Path();
  if (url == "/" && gWebSettings.isPlain == 0) return true;
  if (IsCgiAddress(url)) return true;
  for (const std::string_view own : {"/ZvBLANK", "/ZvWEBTEST", "/ZvBin/", "/ZvSSI"})
    if (StartsWith(url, own)) return false;
  // Follows ServeFile, which adds the home page in the same way.
  if (url.ends_with('/')) url += gWebSettings.homePage.View();
  const std::string_view file = WithoutQuery(url);
  if (WebLookupContentType(file).flags & (kExpandedByAddress | kNeverServed)) return true;
  // ServeFile passes a missing file on to the methods, so one that is neither cached nor in the
  // folder needs the language.
  return !IsInPageCache(file) && !WebHasFile(WebRootFolder(), file);
}

void BeginRequest(std::shared_ptr<VWebContext> context) {
  WebProcessState& process = *gWebProcess;
  process.context = std::move(context);
  process.pending = {};
  process.folder = WebRootFolder();
  process.homePage = gWebSettings.homePage;
  process.replySent = process.needsAuthentication = false;
  // An error left from the last visitor would keep WebSendBytes from sending anything to this one.
  process.sendResult = 0;
}

int32_t CallMethod(std::string_view url) {
  const VWebContext& context = *CurrentWebContext();
  if (!gWebProcess->mayUseLanguage) return kErrNotFound;
  const std::string_view data = context.GetFormData();
  // The query of a GET goes the same way as a posted form.
  if (!data.empty())
    return WebPostToMethod(url, data, context.MultipartBoundary(), PostTarget::kMethod);
  WebNoteIncomplete({});
  return WebExecuteMethod(url);
}

void SendReplyOf(int32_t result) {
  const VWebContext* context = CurrentWebContext();
  if (!context) return;  // the visitor has gone while a method waited for him
  // 0 without a raw reply means that the choice may still lie in pending.
  if (result == 0 && !context->raw.hasBegun) result = FinishPlainRequest();
  // When the server is lost, the failure is put down to that and not to the method.
  if (result == kMethodFailed && !HasServer()) result = kPageCutOff;
  // Results for which there is no standard reply send nothing here.
  if (const int16_t reply = StandardReplyOf(result); result != 0 && reply != 0)
    WebSendStandardReply(reply);
}

void RefuseVisitor() {
  // Takes the same frame as a served visit, so that the connection and the body are released and
  // the refusal is logged.
  BeginVisit();
  if (gWebProcess->visitor.isSound) WebSendStandardReply(kBusyReply);
  EndRequest();
}

void ServeVisitor() {
  BeginVisit();
  VWebContext& context = *CurrentWebContext();
  const WebVisitor& visitor = gWebProcess->visitor;
  // Begun before the request is judged, so that unreadable ones are in the log, too.
  WebLogBeginEntry(context.log, visitor.client, context.FirstLine());
  if (!visitor.isSound) {
    SendBadRequest();
  } else {
    NameProcess(context.Path());
    SendReplyOf(Dispatch());
  }
  EndRequest();
}

}  // namespace zv
