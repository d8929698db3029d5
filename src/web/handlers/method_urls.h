// Methods of the database that visitors call: by an address, from a form, or through a page's tags.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "lang/interp/run/method_runner.h"

namespace zv {

// 0: there is none of this name that the web may call.
int16_t FindWebMethod(std::string_view name);
bool IsWebMethodAddress(std::string_view url);  // "/ZvMETHOD/method/text" of such a method
// By the group that owns it.
bool MayRunFromWeb(int16_t method);

// The visitor logs in, or stays who he is. False: he may not; the reply will ask who he is.
bool AuthenticateForMethod();

// "/ZvACTION/method/text", or the tag that says so. The rest of the address behind the name is the
// method's $1. `reply` receives its $0, or what went wrong; null: nobody asks. 0, kErrNotFound or
// kMethodFailed.
constexpr int32_t kMethodFailed = -1;
int32_t WebExecuteMethod(std::string_view url, std::string* reply = nullptr);

// What a form sent becomes the values of variables and fields. Then the method of the address runs,
// or the one for connections.
enum class PostTarget : uint8_t { kMethod, kConnection };
int32_t WebPostToMethod(std::string_view url, std::string_view data, std::string_view boundary,
                        PostTarget target);

// An error in a method that a visitor has called shows nowhere: the program's own output tells of
// it.
void InstallMethodErrors();

// Names what couldn't be taken as it was sent, in the variable that methods test before they store
// anything.
void WebNoteIncomplete(std::string_view names);

// Declares the variables that visitors send.
void WebRunCompilerWebMethod();

}  // namespace zv
