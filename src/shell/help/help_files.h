// Pages of help, which open in the user's browser.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

struct HelpFile {
  std::string name;  // without ".htm"
  std::string path;  // of the host
};

// "ZvClient Help" of the program itself. An empty path: it is missing.
HelpFile ProgramHelp();
// What the database brings along: a page of its own name, and those in folders of plug-ins.
HelpFile DatabaseHelp();
std::vector<HelpFile> PluginHelp();

void AddHelpFolder(const std::string& path);  // whose pages join those of plug-ins
void ForgetHelpFolders();                     // with the database that has brought them

// At the place "#topic", unless that is 0. False: the page is missing, or nothing can show it.
bool OpenHelpFile(const HelpFile& file, int32_t topic = 0);

std::string MakeFileURL(std::string_view path, int32_t topic = 0);
std::string PercentEncode(std::string_view path);

}  // namespace zv
