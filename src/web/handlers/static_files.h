// Files of the web folder as they are.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// By the path of an address, without its query. 0, kErrNotFound, or an error of the network.
int32_t WebSendStaticFile(std::string_view url);
// Without looking at the disk.
bool IsInPageCache(std::string_view url);
// The same for pages whose tags are expanded before they are sent.
int32_t WebSendPageFile(std::string_view url);
// A text or file that a method sends. Pages are in the program's set, and their tags are expanded.
int32_t WebSendText(std::string_view text, std::string_view contentType);
bool IsPageType(std::string_view contentType);
// XML is, unless its first line says otherwise.
bool IsInUtf8(std::string_view xml);

}  // namespace zv
