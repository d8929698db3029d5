#include "web/server/url_handlers.h"

#include <algorithm>
#include <vector>

namespace zv {
namespace {

std::vector<UrlHandler>& Handlers() {
  static auto* handlers = new std::vector<UrlHandler>;
  return *handlers;
}

}  // namespace

void RegisterUrlHandler(const UrlHandler& handler) { Handlers().push_back(handler); }

const UrlHandler* FindUrlHandler(std::string_view path, HttpMethod method) {
  const auto found = std::ranges::find_if(Handlers(), [=](const UrlHandler& handler) {
    const size_t length = handler.prefix.size();
    return handler.method == method && EqualIgnoringCase(path.substr(0, length), handler.prefix) &&
           (path.size() == length || path[length] == '/');
  });
  return found == Handlers().end() ? nullptr : &*found;
}

}  // namespace zv
