// Methods of the database that visitors call: by an address, from a form, or through a page's tags.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "lang/interp/run/method_runner.h"

namespace zv {

// 0: there is none of this name that the web may call.
int16_t FindWebMethod(std::string_view name);
// By the group that owns it.
bool MayRunFromWeb(int16_t method);

// The visitor logs in, or stays who he is. False: he may not; the reply will ask who he is.
bool AuthenticateForMethod();

struct MethodReply {
  std::string text;
  bool hasError = false;  // then the text says which, and is part of a page
};
// "/ZvACTION/method/text", or the tag that says so. The rest of the address behind the name is the
// method's $1. `reply`: its $0 is wanted. 0 or kErrNotFound.
int32_t WebExecuteMethod(std::string_view url, MethodReply* reply = nullptr);

// What a form sent becomes the values of variables and fields. Then the method of the address runs,
// or the one for connections.
enum class PostTarget : uint8_t { kMethod, kConnection };
int32_t WebPostToMethod(std::string_view url, std::string_view data, std::string_view boundary,
                        PostTarget target);

// Declares the variables that visitors send.
void WebRunCompilerWebMethod();

}  // namespace zv
