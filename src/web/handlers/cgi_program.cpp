#include "web/handlers/cgi_program.h"

#include <algorithm>
#include <utility>

#include "lang/interp/process/program_environment.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/host/process_launcher.h"
#include "web/handlers/cgi_environment.h"
#include "web/handlers/standard_replies.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_login.h"
#include "web/server/web_process.h"

namespace zv {
namespace {

constexpr size_t kLongestOutput = 64 * 1024 * 1024;  // bytes
constexpr uint32_t kSilencePatience = 300 * kTicksPerSecond;

std::string FolderOnDisk() {
  std::string path;
  FSRefMakePath(gWebProcess->folder, &path);
  return path;
}

// Whether the program takes more of what is left of the body.
bool Feed(VProcessLauncher& program, std::string_view& body) {
  constexpr size_t kPieceSize = 64 * 1024;
  constexpr int32_t kPatience = 15;  // ticks
  if (body.empty()) return false;
  const auto size = static_cast<int32_t>(std::min(body.size(), kPieceSize));
  const int32_t taken = std::max(program.WriteToChild(body.data(), size, kPatience), 0);
  body.remove_prefix(static_cast<size_t>(taken));
  return taken == size;
}

// What the program answers, some before they have read the whole body. It is ended when it has been
// silent for too long, writes without end, or nobody waits for it any more.
std::string AnswerOf(VProcessLauncher& program, std::string_view body) {
  std::string output;
  char piece[16 * 1024];
  uint32_t lastNews = TickCount();
  for (;;) {
    const size_t unread = body.size();
    while (Feed(program, body)) continue;
    if (body.empty()) program.CloseChildInput();
    const int32_t count = program.ReadFromChild(piece, sizeof piece);
    if (count < 0) break;
    if (count > 0 || body.size() < unread) lastNews = TickCount();
    output.append(piece, static_cast<size_t>(count));
    const bool goesOn = TickCount() - lastNews < kSilencePatience &&
                        output.size() <= kLongestOutput && !gProcesses.MustStop();
    if (goesOn) continue;
    program.KillChild();
    output.clear();
    break;
  }
  return output;
}

std::string WebLaunchCGIProgram(const std::string& path, const AScriptEnv& environment,
                                const std::string& document) {
  const VWebContext& context = *CurrentWebContext();
  ProgramEnvironment own = std::exchange(*gProgramEnvironment, {});
  VProcessLauncher program;
  program.SetDirectory(VText(PView(own.TakeOption("_Zv_OPTION_CURRENT_DIRECTORY"))));
  VArrayString names, values;
  for (const auto& [name, value] : own.variables) {
    names.AppendString(VText(PView(name)));
    values.AppendString(VText(PView(value)));
  }
  for (const auto& [name, value] : environment.Pairs()) {
    names.AppendString(VAnsiText(PView(name), kAnsiCharSet));
    values.AppendString(VAnsiText(PView(value), kAnsiCharSet));
  }
  program.SetWaitForExit(false);  // it may have closed its output and go on
  program.SetProgramPath(path.c_str());
  if (!document.empty()) program.SetArgumentVector({path, document});
  program.SetEnvironment(&names, &values);
  if (program.Launch() != 0) return {};
  return AnswerOf(program, context.body);
}

// The status when nothing has been sent.
int32_t RunProgram(std::string_view method) {
  VWebContext& context = *CurrentWebContext();
  const CgiAddress address = ReadCgiAddress(context.Path());
  const bool isNamed = !context.cgiProgram.empty();
  WebFile program, document;
  if (WebFindFile(gWebProcess->folder, isNamed ? context.cgiProgram : address.script, program) != 0)
    return 404;
  const std::string& extra = address.extraPath;
  if (extra.find("..") != extra.npos || extra.find("//") != extra.npos) return 403;
  if (!isNamed && !WebAuthenticate()) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  if (isNamed && context.cgiDocument) {
    const std::string& named = *context.cgiDocument;
    if (WebFindFile(gWebProcess->folder, named.empty() ? context.Path() : named, document) != 0)
      return 404;
  }
  const AScriptEnv environment(address, method, FolderOnDisk(), document.Path());
  const std::string path = program.Path();
  program.Close();
  document.Close();
  const std::string output = WebLaunchCGIProgram(path, environment, document.Path());
  if (output.empty()) return 500;
  const size_t head = context.reply.Parse(output);
  SendPage({.caching = WebCaching::kUntold, .body = std::string_view(output).substr(head)});
  return 0;
}

}  // namespace

bool IsCgiAddress(std::string_view path) { return path.find("/cgi-bin/") != path.npos; }

int32_t WebRunCGI(std::string_view method) {
  switch (RunProgram(method)) {
    case 0: return 0;
    case 403: return WebSendStandardReply(kForbiddenReply);
    case 404: return WebSendStandardReply(kNotFoundReply);
    default: return WebSendStandardReply(kErrorReply);
  }
}

}  // namespace zv
