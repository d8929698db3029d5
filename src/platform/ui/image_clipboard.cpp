#include "platform/ui/image_clipboard.h"

#include <SDL.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <csignal>
#include <string_view>
#include <vector>

#include "platform/files/process.h"

namespace zv {
namespace {

constexpr char kPng[] = "image/png";

constexpr char kTypes[] = "TARGETS";  // the names of all that the owner offers, each in a line

// Of the display server that the window is on.
std::vector<std::string> ToolFor(bool puts, const char* type) {
  const char* driver = SDL_GetCurrentVideoDriver();
  if (driver && std::string_view(driver) == "wayland") {
    if (type == std::string_view(kTypes)) return {"wl-paste", "--list-types"};
    return puts ? std::vector<std::string>{"wl-copy", "--type", type}
                : std::vector<std::string>{"wl-paste", "--no-newline", "--type", type};
  }
  return {"xclip", "-selection", "clipboard", "-t", type, puts ? "-in" : "-out"};
}

// Whoever owns the clipboard may be slow, or not answer at all.
bool IsReady(int descriptor, short event) {
  constexpr int kPatience = 2000;  // milliseconds
  pollfd wanted{.fd = descriptor, .events = event, .revents = 0};
  return poll(&wanted, 1, kPatience) > 0;
}

bool WriteAll(int descriptor, std::string_view bytes) {
  while (!bytes.empty() && IsReady(descriptor, POLLOUT)) {
    // What a ready pipe takes at once; more would wait.
    const ssize_t count = write(descriptor, bytes.data(), std::min<size_t>(bytes.size(), PIPE_BUF));
    if (count <= 0) return false;
    bytes.remove_prefix(static_cast<size_t>(count));
  }
  return bytes.empty();
}

std::string ReadAll(int descriptor) {
  constexpr size_t kLargest = 256 * 1024 * 1024;
  std::string bytes;
  std::vector<char> part(1 << 16);
  while (IsReady(descriptor, POLLIN)) {
    const ssize_t count = read(descriptor, part.data(), part.size());
    if (count == 0) return bytes;
    if (count < 0 || bytes.size() > kLargest) break;
    bytes.append(part.data(), static_cast<size_t>(count));
  }
  return {};
}

// False: there is no such tool.
bool RunTool(bool puts, const char* type, ChildPipes& pipes, int32_t& child) {
  ChildSpec spec{.arguments = ToolFor(puts, type), .pipeInput = puts, .pipeOutput = !puts};
  spec.path = FindOnSearchPath(spec.arguments.front());
  if (!spec.path.empty()) child = ChildStart(spec, &pipes);
  return child > 0;
}

// Answers whether it has done its work.
bool End(int32_t child, const ChildPipes& pipes) {
  for (const int descriptor : {pipes.input, pipes.output, pipes.errors})
    if (descriptor >= 0) close(descriptor);
  // The one that has the picture goes on by itself.
  int status = 0;
  for (int tries = 0; !ChildEnded(child, &status); ++tries) {
    constexpr int kPatience = 500;
    if (tries == kPatience) kill(child, SIGKILL);
    usleep(1000);
  }
  return status == 0;
}

// Empty: there is none, or no tool that could take it.
std::string Take(const char* type) {
  ChildPipes pipes;
  int32_t child = 0;
  if (!RunTool(false, type, pipes, child)) return {};
  std::string bytes = ReadAll(pipes.output);
  End(child, pipes);
  return bytes;
}

}  // namespace

bool PutImageIntoClipboard(const std::string& png) {
  ChildPipes pipes;
  int32_t child = 0;
  if (!RunTool(true, kPng, pipes, child)) return false;
  if (!WriteAll(pipes.input, png)) kill(child, SIGKILL);  // else half a picture would be there
  return End(child, pipes);
}

std::string TakeImageFromClipboard() {
  // Spreadsheets add a picture of the cells to their text.
  const std::string types = '\n' + Take(kTypes);
  if (types.find("\nUTF8_STRING\n") != types.npos || types.find("\ntext/plain") != types.npos)
    return {};
  std::string png = Take(kPng);
  constexpr std::string_view kSignature =
      "\x89PNG";  // some programs answer with whatever they have
  return png.starts_with(kSignature) ? png : std::string();
}

std::string TakeLongTextFromX() {
  constexpr size_t kLongestForSdl = 200'000;  // most programs send more than 256 KB in parts
  std::string text = Take("UTF8_STRING");
  return text.size() > kLongestForSdl ? text : std::string();
}

}  // namespace zv
