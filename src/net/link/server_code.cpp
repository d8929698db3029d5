#include "net/link/server_code.h"

#include <array>
#include <memory>
#include <string>

#include "net/crypto/crypto_bundle.h"
#include "net/link/link_host.h"
#include "net/link/server_session.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/archive/folder_archive.h"

namespace zv {
namespace {

constexpr char kAnswersFile[] = "ServerCode.xml", kAnswersPath[] = "/ServerCode/A";
constexpr char kPreferencesFile[] = "ClientLocalPrefs.xml";
constexpr char kAllowedServersPath[] = "/ClientLocal/AllowServerCode";
constexpr int16_t kCacheTexts = 304, kQuestion = 8, kRefusal = 9;

// Of the contents; empty when it can't be taken. Then no answer is kept.
std::string DigestOf(VFile& file) {
  const CryptoFunctions* crypto = GetCryptoFunctions();
  if (!crypto || file.Open(StreamFile::kRead) != 0) return {};
  const std::unique_ptr<SLDigest, decltype(crypto->SLDTDigest)> digest(crypto->SLCTDigest(0),
                                                                       crypto->SLDTDigest);
  std::array<char, 16384> piece;
  int32_t count;
  do {
    count = piece.size();
    file.GetData(piece.data(), count);
    digest->Add(piece.data(), count);
  } while (count > 0);
  file.Close();
  uint8_t bytes[32];
  if (digest->Finish(bytes) != 0) return {};
  std::string text;
  for (const uint8_t byte : bytes) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

// By address: what a server calls itself is no proof.
bool IsAllowedByPreferences() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  if (!folder) return false;
  VFile file(*folder, VText(kPreferencesFile));
  VXmlPrefsFile preferences(file);
  VArrayString servers;
  if (!preferences.Load()) return false;
  preferences.GetStringList(kAllowedServersPath, servers);
  for (int32_t i = 1; i <= servers.GetCount(); ++i) {
    PStr<80> allowed;
    servers.GetAt(i)->ToPString(allowed);
    if (allowed == gCurrentServer.addressText) return true;
  }
  return false;
}

bool AskUser(VFile& archive) {
  VText name;
  archive.GetName(name);
  return AlertDanger(nullptr, kCacheTexts, kQuestion, {PView(gCurrentServer.name), name});
}

// The answer is kept for these contents.
bool AskUserOnce(VFile& archive) {
  const std::string digest = DigestOf(archive);
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
  if (digest.empty() || !folder) return AskUser(archive);

  VFile file(*folder, VText(kAnswersFile));
  VXmlPrefsFile answers(file);
  const std::string path = kAnswersPath + digest;
  bool isAllowed = false;
  if (answers.Load() && answers.GetBoolean(path.c_str(), isAllowed)) return isAllowed;
  isAllowed = AskUser(archive);
  answers.SetBoolean(path.c_str(), isAllowed);
  answers.Save();
  return isAllowed;
}

void LogRefusal(VFile& archive) {
  VText name;
  archive.GetName(name);
  PStr<255> line;
  name.ToPString(line);
  AppendPascalString(line, GetIndexedString(kCacheTexts, kRefusal), line);
  gLinkHost.WriteDebugLog(line);
}

void ShowProgress(PView title, ExtractionPhase phase, int64_t done, int64_t total) {
  constexpr int32_t kSteps = 1000;  // the bytes may be more than a progress window counts
  if (title.empty()) return gProcesses.YieldIfSliceElapsed();
  if (phase == kExtractionStarts)
    return gDialogHost.OpenProgress({.title = title, .canStop = false});
  if (phase == kExtractionEnds) return gDialogHost.CloseProgress();
  const int64_t step = total > 0 ? std::min(done, total) * kSteps / total : 0;
  gDialogHost.UpdateProgress(static_cast<int32_t>(step), kSteps);
}

}  // namespace

bool MayInstallFromServer(VFile& archive) {
  if (IsAllowedByPreferences() || AskUserOnce(archive)) return true;
  LogRefusal(archive);
  return false;
}

bool ExpandServerArchive(VFile& archive, const VFolder& destination, PView progressTitle) {
  VFileFolderUnStream reader;
  reader.SetProgressCallback([&](ExtractionPhase phase, int64_t done, int64_t total, bool&) {
    ShowProgress(progressTitle, phase, done, total);
  });
  return reader.SetArchiveFile(&archive) == 0 &&
         reader.SetDestinationFolder(destination.GetPathText()) == 0 && reader.Extract() == 0;
}

}  // namespace zv
