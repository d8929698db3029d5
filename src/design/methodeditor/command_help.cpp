#include "design/methodeditor/command_help.h"

#include <string>

#include "lang/interp/process/method_lookup.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/vocabulary.h"
#include "platform/base/text_encodings.h"
#include "platform/files/whole_file.h"
#include "shell/base/locations.h"
#include "shell/help/help_files.h"
#include "toolbox/core/string.h"
#include "toolbox/core/utf8.h"

namespace zv {
namespace {

constexpr std::string_view kHead =
    "<!DOCTYPE html>\n<html lang=\"en\"><head><meta "
    "charset=\"utf-8\"><title>Commands</title><style>"
    "body{font:15px/1.5 sans-serif;color:#222;max-width:50em;margin:2em auto;padding:0 1em}"
    "h2{font-size:1.2em;margin-top:1.8em}p{margin:.3em 0}:target{background:#fff3b0}"
    "</style></head><body><h1>Commands</h1>\n";

std::string InHtml(std::string_view text) {
  std::string html;
  for (const char c : TextToUtf8(text)) {
    if (c == '<')
      html += "&lt;";
    else if (c == '&')
      html += "&amp;";
    else
      html += c;
  }
  return html;
}

// Each command is a place that a link can lead to.
std::string MakeEntry(int16_t number) {
  const std::string syntax = GetCommandTipText(number);
  return "<p id=\"" + std::to_string(number) + "\">" +
         InHtml(syntax.empty() ? CommandName(number) : syntax) + "</p>\n";
}
std::string MakeHeading(std::string_view theme) { return "<h2>" + InHtml(theme) + "</h2>\n"; }

// By themes, and behind them those of plug-ins that are a part of the program.
std::string MakePage() {
  std::string page(kHead);
  for (const CommandTheme& theme : CommandThemes()) {
    page += MakeHeading(theme.name);
    for (const int16_t command : theme.commands) page += MakeEntry(command);
  }
  for (int16_t plugin = 1; plugin <= std::ssize(gPluginNames.plugins); ++plugin)
    for (const PluginTheme& theme : ThemesOfPlugin(plugin)) {
      if (GetHelpNumber(theme.commands.empty() ? int16_t{0} : theme.commands[0]) == 0) continue;
      page += MakeHeading(theme.name);
      for (const int16_t command : theme.commands) page += MakeEntry(GetHelpNumber(command));
    }
  return page + "</body></html>\n";
}

// Made when somebody first asks for it.
const HelpFile& CommandPage() {
  static HelpFile page;
  const std::unique_ptr<VFolder> folder =
      page.path.empty() ? GetSpecialLocation(kTemporaryFolder, true) : nullptr;
  VText place;
  if (!folder || !folder->GetPosixPath(place)) return page;
  std::string path;
  TextFromUnicode(UniView(place), kTextEncodingUTF8, path);
  path += (path.ends_with('/') ? "" : "/") + std::string("Commands.htm");
  if (ReplaceWholeFile(path, MakePage()) == 0) page = {"Commands", path};
  return page;
}

}  // namespace

bool OpenCommandHelp(int16_t command) { return OpenHelpFile(CommandPage(), command); }

}  // namespace zv
