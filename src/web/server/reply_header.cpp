#include "web/server/reply_header.h"

#include <cstdlib>

#include "net/link/server_session.h"
#include "web/server/web_text.h"
#include "xml/http/http_date.h"
#include "xml/http/reply_head.h"

namespace zv {

size_t VHTTPHeader::Parse(std::string_view text) {
  HttpReplyHead head;
  const size_t length = ParseHttpReplyHead(text, head);
  if (head.version != 0) fVersion = head.version;
  if (head.status != 0) SetStatus(head.status);
  for (const HttpField& field : head.fields) {
    if (EqualIgnoringCase(field.name, "Set-Cookie"))  // each sets another one
      fFields.push_back({field.name, HttpFieldValue(field.value)});
    else
      SetField(field.name, field.value, FieldUse::kReplace);
  }
  return length;
}

void VHTTPHeader::SetField(std::string_view name, std::string_view value, FieldUse use) {
  if (!IsHttpToken(name)) return;
  for (HttpField& field : fFields) {
    if (!EqualIgnoringCase(field.name, name)) continue;
    if (use == FieldUse::kReplace) field.value = HttpFieldValue(value);
    return;
  }
  fFields.push_back({std::string(name), HttpFieldValue(value)});
}

void VHTTPHeader::Remove(std::string_view name) {
  std::erase_if(fFields,
                [=](const HttpField& field) { return EqualIgnoringCase(field.name, name); });
}

int64_t VHTTPHeader::GetContentLength() const {
  const std::string* length = GetField("Content-Length");
  return length ? std::atoll(length->c_str()) : 0;
}

void VHTTPHeader::SetContentLength(int64_t length) {
  SetField("Content-Length", std::to_string(length), FieldUse::kReplace);
}

void VHTTPHeader::SetContentType(FieldUse use) {
  if (const std::string name = WebCharacterSetName(); !name.empty())
    SetField("Content-Type", "text/html;Charset=" + name, use);
}

void VHTTPHeader::SetLastModified(FieldUse use) {
  SetField("Last-Modified", FormatHttpDate(0), use);
}

void VHTTPHeader::SetExpires(int32_t seconds, FieldUse use) {
  SetField("Expires", FormatHttpDate(seconds), use);
}

void VHTTPHeader::SetChunked() {
  Remove("Content-Length");  // a second one would mean another end
  SetField("Transfer-Encoding", "chunked", FieldUse::kReplace);
}

bool VHTTPHeader::IsChunked() const {
  return HasHttpField(fFields, "Transfer-Encoding", "chunked");
}

bool VHTTPHeader::FixChunkedForVersion() {
  if (!IsChunked() || fVersion >= kHttp11) return false;
  Remove("Transfer-Encoding");
  return true;
}

void VHTTPHeader::ObeyOwnFields() {
  for (const std::string_view name : {"Status", "X-STATUS"}) {
    const std::string* status = GetField(name);
    if (!status) continue;
    SetStatus(std::atoi(status->c_str()));
    Remove(name);
  }
  if (const std::string* version = GetField("X-VERSION")) {
    fVersion = *version == "HTTP/1.0" ? kHttp10 : *version == "HTTP/0.9" ? kHttp09 : kHttp11;
    Remove("X-VERSION");
  }
}

std::string VHTTPHeader::Compose() {
  ObeyOwnFields();
  if (GetContentLength() != 0) SetField("Content-Type", "text/html", FieldUse::kKeep);
  if (GetField("Location") && fStatus / 100 != 3) fStatus = 302;
  HBuf buffer;
  if (HBufInit(buffer, false) != 0) return {};
  WriteReplyHead(buffer, {.version = fVersion,
                          .status = fStatus,
                          .realm = gCurrentServer.name.View(),
                          .fields = fFields});
  std::string head(HBufLockedData(buffer), static_cast<size_t>(HBufLength(buffer)));
  HBufDispose(buffer);
  return head;
}

}  // namespace zv
