#include "web/handlers/cgi_environment.h"

#include <algorithm>
#include <ctime>

#include "web/handlers/form_data.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr std::string_view kFolder = "/cgi-bin/";

// In the names of variables.
std::string UpperWith(std::string_view name, std::string_view replaced) {
  std::string upper(name);
  for (char& c : upper) {
    if (replaced.find(c) != replaced.npos) c = '_';
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
  }
  return upper;
}

std::string LocalDate() {
  const time_t now = std::time(nullptr);
  tm local;
  localtime_r(&now, &local);
  char text[120];
  return std::string(text, std::strftime(text, sizeof text, "%A, %d-%b-%Y %H:%M:%S %Z", &local));
}

int32_t NextRun() {
  static int32_t runs = 0;
  return ++runs;
}

}  // namespace

CgiAddress ReadCgiAddress(std::string_view path) {
  const size_t folder = path.find(kFolder);
  if (folder == path.npos) return {};
  const size_t end = std::min(path.find('/', folder + kFolder.size()), path.size());
  return {std::string(path.substr(1, end - 1)), std::string(path.substr(end))};
}

AScriptEnv::AScriptEnv(const CgiAddress& address, std::string_view method,
                       const std::string& folder, const std::string& document) {
  const VWebContext& context = *CurrentWebContext();
  const WebVisitor& visitor = gWebProcess->visitor;
  const std::string server = IPAddressToText(visitor.server);
  const std::string& user = std::string(gWebProcess->credentials.user.View());
  const uint16_t port = visitor.isSecure ? gWebSettings.sslPort : gWebSettings.port;
  Add("GATEWAY_INTERFACE", "CGI/1.1");
  Add("SERVER_SOFTWARE", "Zv_Karnix_D/2004");
  Add("SERVER_PROTOCOL", "HTTP/1.1");
  Add("SERVER_PORT", std::to_string(port));
  Add("SERVER_PORT_SECURE", visitor.isSecure ? "1" : "0");
  Add("SERVER_ADDR", server);
  Add("SERVER_NAME", server);
  Add("REMOTE_ADDR", IPAddressToText(visitor.client));
  Add("REQUEST_METHOD", std::string(method));
  Add("DOCUMENT_NAME", address.script);
  for (const char* name : {"SCRIPT_NAME", "SCRIPT_URL"}) Add(name, context.Path());
  for (const char* name : {"DOCUMENT_URI", "REQUEST_URI"}) Add(name, context.RawTarget());
  Add("QUERY_STRING", std::string(context.RawQuery()));
  Add("PATH_INFO", address.extraPath);
  if (!address.extraPath.empty()) Add("PATH_TRANSLATED", folder + address.extraPath);
  Add("DOCUMENT_ROOT", folder);
  // Interpreters of pages refuse to work for whom no server has called.
  if (!document.empty()) {
    Add("REDIRECT_STATUS", "200");
    Add("SCRIPT_FILENAME", document);
  }
  Add("CONTENT_LENGTH", std::to_string(context.body.size()));
  Add("CONTENT_TYPE", context.GetHeaderValue("Content-Type"));
  Add("UNIQUE_ID", std::to_string(NextRun()));
  Add("DATE_LOCAL", LocalDate());
  Add("AUTH_TYPE", user.empty() ? "" : "Basic");
  Add("REMOTE_USER", user);
  AddFields();
  AddForm();
}

void AScriptEnv::Add(std::string name, std::string value) {
  // Both end with a zero byte on their way.
  std::erase(value, '\0');
  fPairs.emplace_back(std::move(name), std::move(value));
}

// Those that have a variable of their own, and those that would mean something else to the program.
void AScriptEnv::AddFields() {
  constexpr std::string_view kLeftOut[] = {"Authorization", "Proxy-Authorization", "Proxy",
                                           "Content-Length", "Content-Type"};
  for (const HttpField& field : CurrentWebContext()->Fields()) {
    const bool isLeftOut = std::ranges::any_of(
        kLeftOut, [&](std::string_view name) { return EqualIgnoringCase(name, field.name); });
    const std::string name = "HTTP_" + UpperWith(field.name, "-");
    if (!isLeftOut && FindValue(name).empty()) Add(name, field.value);
  }
}

void AScriptEnv::AddForm() {
  const VWebContext& context = *CurrentWebContext();
  if (context.body.empty()) return;
  WebParseMultipartFormData(context.body, context.MultipartBoundary(), [&](const PostedPart& part) {
    if (!part.isFile)
      Add("FORMVAR_" + UpperWith(part.name, "=,"),
          WebConvertBuffer(part.value, WebEscaping::kNone));
  });
}

std::string AScriptEnv::FindValue(std::string_view name) const {
  const auto found = std::ranges::find(fPairs, name, &std::pair<std::string, std::string>::first);
  return found == fPairs.end() ? std::string() : found->second;
}

}  // namespace zv
