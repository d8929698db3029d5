/*
 * Writes the head of a reply into a buffer: the status line, the standard lines that the caller
 * hasn't given, the caller's fields and the empty line. Field names, values and a given reason
 * pass through OnOneLine on their way, so a line end within them can't begin another line.
 */
#include "xml/http/reply_head.h"

#include <algorithm>

#include "xml/http/http_date.h"

namespace zv {
namespace {

// The space at the end parts the version from the status. Versions that aren't listed are answered
// as 1.1.
std::string_view VersionName(uint16_t version) {
  switch (version) {
    case kHttp09: return "HTTP/0.9 ";
    case kHttp10: return "HTTP/1.0 ";
    default: return "HTTP/1.1 ";
  }
}

std::string_view UsualReason(int32_t status) {
  switch (status) {
    case 200: return "OK";
    case 204: return "No Contents";
    case 301: return "Moved Permanently.";
    case 302: return "Redirect.";
    case 400: return "Bad Request.";
    case 401: return "Authorization Required.";
    case 403: return "Forbidden.";
    case 404: return "Not Found";
    case 500: return "Server Internal Error.";
    case 502: return "Bad Gateway";
    case 503: return "Service Unavailable";
    default: return "Arg.";
  }
}

// A line end in what a method or a visitor gave would begin a line of its own.
std::string OnOneLine(std::string_view text) {
  std::string line(text);
  // Each such character becomes one space: "a\r\nB: c" turns into "a  B: c", still a single value.
  std::ranges::replace_if(
      line, [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
  return line;
}

void WriteField(HBuf& buffer, std::string_view name, std::string_view value) {
  HBufAppendText(buffer, OnOneLine(name) + ": " + OnOneLine(value) + "\r\n");
}

// Quotes and backslashes get a backslash in front, so that the realm can't end its own quotes.
std::string Quoted(std::string_view realm) {
  std::string quoted = "\"";
  for (const char c : realm) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace

void WriteReplyHead(HBuf& buffer, const ReplyHead& head) {
  HBufAppendText(buffer, VersionName(head.version));
  HBufAppendText(buffer, std::to_string(head.status) + ' ');
  // Both branches become a view. The string that OnOneLine returns lives until this statement
  // ends, so the view mustn't be kept beyond it.
  HBufAppendText(buffer, head.reason.empty() ? UsualReason(head.status) : OnOneLine(head.reason));
  HBufAppendText(buffer, "\r\n");

  const auto writeMissing = [&](std::string_view name, std::string_view value) {
    if (!FindHttpField(head.fields, name)) WriteField(buffer, name, value);
  };
  writeMissing("Server", kHttpServerName);
  writeMissing("Date", FormatHttpDate());
  if (head.status == 401) writeMissing("WWW-Authenticate", "Basic realm=" + Quoted(head.realm));
  // At length 0 neither line is written; a caller who wants "Content-Length: 0" gives it as a
  // field.
  if (head.contentLength > 0) {
    writeMissing("Content-Length", std::to_string(head.contentLength));
    writeMissing("Content-type", "text/xml; charset=utf-8");
  }
  for (const HttpField& field : head.fields) {
    if (!field.name.empty()) WriteField(buffer, field.name, field.value);
  }
  HBufAppendText(buffer, "\r\n");
}

}  // namespace zv
