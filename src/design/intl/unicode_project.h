// The conversion files that the program reads for its code pages, as a developer makes them: built
// from what the system knows, looked through, and freed of characters that do harm.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "toolbox/core/string.h"
#include "toolbox/system/intl/conversion_file.h"

namespace zv {

class VFile;
class VFolder;
class VResourceFile;

// A code page by its codes, each with all characters that it stands for.
class CodePageModel {
 public:
  // Trash: pairs of a character and a code that are left out. As a text: "8364;128;402;131".
  CodePageModel(ConversionTables tables, const VString& trash);

  const std::vector<UniChar>& GetValues(uint16_t code) const;  // the first one is the code's own
  std::vector<uint16_t> GetNonUniqueCodes() const;             // with several characters
  int32_t CountNonUnique() const { return static_cast<int32_t>(GetNonUniqueCodes().size()); }

  void Trash(UniChar character, uint16_t code);
  void Restore(UniChar character, uint16_t code);  // as the code's last
  // The character becomes the code's own.
  void PutFirst(UniChar character, uint16_t code);
  VText GetTrashText() const;

  ConversionTables GetTables() const;  // without the trash

 private:
  void AddValue(UniChar character, uint16_t code);

  ConversionTables fTables;
  std::map<uint16_t, std::vector<UniChar>> fValues;
  std::set<std::pair<UniChar, uint16_t>> fTrash;
};

// What the project knows of one dialect.
struct DialectTables {
  DialectTables() = default;
  DialectTables(int32_t code, const char* name);  // with the code pages of its family

  void Build(std::string& log);  // see BuildConversionTables
  void SetTables(std::optional<ConversionTables> macTables,
                 std::optional<ConversionTables> windowsTables);

  int32_t dialectCode = -2;
  VText dialectName;
  TextEncoding macEncoding = 0, windowsEncoding = 0;  // 0: the family's own
  bool dropIrreversible = false, fixEuro = false;
  VText macTrash, windowsTrash;  // for the next tables
  std::optional<CodePageModel> mac, windows;
};

// "unicode.xml": the settings of each dialect, without tables.
bool SaveProject(VFile& file, const std::vector<const DialectTables*>& dialects);
std::vector<DialectTables> OpenProject(VFile& file);  // none: the file is damaged

// A conversion file for each family of which a dialect has tables; the first dialect counts.
// Answers how many were written.
int32_t SaveTableFiles(const VFolder& folder, const std::vector<const DialectTables*>& dialects);
// From resources 'MACU', 'UMAC', 'WINU' and 'UWIN' by family. Dialects of other families stay.
void OpenTableResources(VResourceFile& file, const std::vector<DialectTables*>& dialects);

}  // namespace zv
