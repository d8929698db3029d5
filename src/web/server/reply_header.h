// The head of one reply, until it is sent.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "xml/http/http_text.h"

namespace zv {

enum class FieldUse : bool { kKeep, kReplace };  // when there is one of that name already

class VHTTPHeader {
 public:
  // Takes the lines of a head that a method or a program wrote before its reply. Answers where the
  // reply begins.
  size_t Parse(std::string_view text);

  void SetVersion(uint16_t version) { fVersion = version; }
  void SetStatus(int32_t status) { fStatus = status != 0 ? status : 500; }
  int32_t GetStatus() const { return fStatus; }

  // What is no name of a field is ignored; control characters of values become blanks.
  void SetField(std::string_view name, std::string_view value, FieldUse use);
  const std::string* GetField(std::string_view name) const { return FindHttpField(fFields, name); }

  int64_t GetContentLength() const;
  void SetContentLength(int64_t length);
  void SetContentType(FieldUse use);  // text/html, in the set of the settings
  void SetLastModified(FieldUse use);
  void SetExpires(int32_t seconds, FieldUse use);  // from now

  void SetChunked();
  bool IsChunked() const;
  // Older browsers know no chunks. True: there are none from now on.
  bool FixChunkedForVersion();

  // The finished head. Fields that only tell us something, such as "X-STATUS", are obeyed.
  std::string Compose();

 private:
  void Remove(std::string_view name);
  void ObeyOwnFields();

  uint16_t fVersion = kHttp10;
  int32_t fStatus = 200;
  HttpFields fFields;
};

}  // namespace zv
