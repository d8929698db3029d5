/*
 * Stores the classic resource file, the client files and the plug-ins that the text names. Files
 * go through PutFile into a table, plug-ins as archives with an added ending; then the index of
 * archives is built from that table and the switches are brought up to date. When the text names
 * no plug-ins, index and switches stay untouched.
 */
#include "server/text_files.h"

#include <string>
#include <string_view>

#include "platform/base/bytes.h"
#include "platform/files/res_file.h"
#include "server/database_text.h"
#include "server/store.h"

namespace zv::server {
namespace {

constexpr int kForAllDatabases = 5;
constexpr std::string_view kArchiveEnding = ".pack";

void PutFile(Store& store, const DatabaseText::File& file, std::string_view data, uint32_t date) {
  constexpr int kNoticed = 60;  // seconds; clients take what is closer for the same
  // A row with the same type, creator and data isn't touched and keeps its date. Otherwise the
  // date rises by at least 60: with 1000 stored, a new date of 1030 becomes 1060, and one of 2000
  // stays 2000.
  store.Run(
      "INSERT INTO file VALUES(?1, ?2, x'', ?3, ?4, ?5, ?6, NULL) ON CONFLICT DO UPDATE SET "
      "type = ?3, creator = ?4, date = max(?5, date + ?7), data = ?6 "
      "WHERE type != ?3 OR creator != ?4 OR data != ?6",
      file.kind, std::string_view(file.name), file.type, file.creator, date, data, kNoticed);
}

// An index says what each archive expands to.
std::string IndexOfArchives(Store& store) {
  std::string index = "<CacheFiles>";
  Rows files = store.Query("SELECT name FROM file WHERE kind = ? ORDER BY rowid", kForAllDatabases);
  while (files.Next()) {
    const std::string archive(files.Bytes(0));
    if (!archive.ends_with(kArchiveEnding)) continue;
    index += "<File><ArchiveName>" + archive + "</ArchiveName><Name>" +
             archive.substr(0, archive.size() - kArchiveEnding.size()) +
             "</Name><Type>Folder</Type></File>";
  }
  return index + "</CacheFiles>";
}

// Clients are also told which ones they may use, in records of which only the name and a switch are
// filled in.
void PutSwitch(std::string& plugins, const DatabaseText::Plugin& plugin) {
  constexpr size_t kRecordSize = 158, kNameWidth = 32, kSwitch = 49;
  ByteWriter name;
  name.PStringSlot(plugin.name.substr(0, plugin.name.find('.')), kNameWidth);
  size_t place = 0;
  while (place < plugins.size() && plugins.compare(place, kNameWidth, name.View()) != 0)
    place += kRecordSize;
  // When no name matched, place is the old size and a zeroed record is added: two records take 316
  // bytes, so the third starts there and has its switch at 365.
  plugins.resize(std::max(plugins.size(), place + kRecordSize));
  plugins.replace(place, kNameWidth, name.View());
  plugins[place + kSwitch] = char(!plugin.isOff);
}

}  // namespace

void PutFiles(Store& store, const DatabaseText& text, uint32_t date) {
  if (!text.classicResources.empty()) {
    ResFile file;
    const std::string bytes = ReadWholeFile(text.classicResources);
    // Parsed only to refuse other files; what is stored is the bytes as they were read.
    if (ReadResFile(bytes, file) != 0)
      throw TextFault(text.classicResources + ": no resource file");
    store.SetMeta("image", bytes);
  }
  for (const DatabaseText::File& file : text.files)
    PutFile(store, file, ReadWholeFile(file.path), date);
  if (text.plugins.empty()) return;
  std::string plugins = store.Meta("plugins");
  for (const DatabaseText::Plugin& plugin : text.plugins) {
    const std::string archive = plugin.name + std::string(kArchiveEnding);
    PutFile(store, {kForAllDatabases, archive, "ZvAr"_4, "ZvCl"_4, {}}, ReadWholeFile(plugin.path),
            date);
    PutSwitch(plugins, plugin);
  }
  // Comes after the loop because the index is read from the stored rows: it lists the new archives
  // and also earlier ones that the text doesn't name.
  PutFile(store, {kForAllDatabases, "Cache.xml", "TEXT"_4, "ZvCl"_4, {}}, IndexOfArchives(store),
          date);
  store.SetMeta("plugins", plugins);
}

}  // namespace zv::server
