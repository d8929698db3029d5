/*
 * Keeps for each language the conversion tables between Unicode and its Mac and Windows code
 * pages, with the settings they are built from. DialectTables::Build and OpenTableResources supply
 * the raw tables. CodePageModel gathers from them the characters that share a code and keeps a
 * trash of unwanted pairs, which GetTables takes out when the tables are asked for. SaveProject
 * and OpenProject store settings and trash as XML through UnicodeProject, but not the tables;
 * SaveTableFiles writes those, one file for a family of languages.
 */
#include "design/intl/unicode_project.h"

#include <algorithm>
#include <charconv>
#include <memory>

#include "shell/base/xml_prefs.h"
#include "toolbox/core/file_stream.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/resource_file.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/table_builder.h"

namespace zv {
namespace {

constexpr const char* kNodes = "/Converter";

// Reads what GetTrashText writes: "8364;219;960;185" gives the pairs (8364, 219) and (960, 185). A
// part that isn't a 16-bit number counts as 0, and a last number without a partner is dropped.
std::set<std::pair<UniChar, uint16_t>> PairsOf(const VString& text) {
  const ByteView bytes(text);
  std::vector<uint16_t> numbers;
  for (std::string_view rest = bytes; !rest.empty();) {
    // After the last ';' find gives npos, so the minimum makes the rest of the text the last
    // number. The minimum two lines below keeps remove_prefix within the text.
    const size_t end = std::min(rest.find(';'), rest.size());
    std::from_chars(rest.data(), rest.data() + end, numbers.emplace_back());
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  std::set<std::pair<UniChar, uint16_t>> pairs;
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) pairs.insert({numbers[i], numbers[i + 1]});
  return pairs;
}

// One language's settings as an XML node with fields numbered from 1. NewNode makes empty nodes of
// the same class.
class UnicodeProject final : public VXmlComplexNode {
 public:
  explicit UnicodeProject(DialectTables tables = {})
      : VXmlComplexNode("UNICODE_SETTING", std::size(kFields)), dialect(std::move(tables)) {}

  std::unique_ptr<VXmlComplexNode> NewNode() const override {
    return std::make_unique<UnicodeProject>();
  }
  bool GetFieldName(int32_t field, VString& name) const override {
    if (field < 1 || field > GetFieldCount()) return false;
    name.FromCString(kFields[field - 1]);
    return true;
  }
  bool GetFieldValue(int32_t field, VString& value) const override;
  bool SetFieldValue(int32_t field, const VString& value) override;

  DialectTables dialect;

 private:
  // Must keep the order of kFields, because field n has its name at kFields[n - 1].
  enum Field {
    kPlatform = 1,
    kDialectCode,
    kDialectName,
    kMacCodePage,
    kWinCodePage,
    kMacTrash,
    kWinTrash,
    kAutoCheck,
    kPatchEuro
  };
  static constexpr const char* kFields[] = {"Platform",    "DialectCode", "DialectName",
                                            "MacCodePage", "WinCodePage", "UMacTrash",
                                            "UWinTrash",   "AutoCheck",   "PatchEuro"};
};

bool UnicodeProject::GetFieldValue(int32_t field, VString& value) const {
  switch (field) {
    case kPlatform: value.FromCString("MAC"); return true;
    case kDialectCode: value.FromLong(dialect.dialectCode); return true;
    case kDialectName: value = dialect.dialectName; return true;
    case kMacCodePage: value.FromLong(static_cast<int32_t>(dialect.macEncoding)); return true;
    case kWinCodePage: value.FromLong(static_cast<int32_t>(dialect.windowsEncoding)); return true;
    // Once tables exist, their model holds the current trash. Before that, the text read from a
    // project is written back as it came, so saving without a build loses nothing.
    case kMacTrash:
      value = dialect.mac ? dialect.mac->GetTrashText() : dialect.macTrash;
      return true;
    case kWinTrash:
      value = dialect.windows ? dialect.windows->GetTrashText() : dialect.windowsTrash;
      return true;
    case kAutoCheck: value.FromLong(dialect.dropIrreversible); return true;
    case kPatchEuro: value.FromLong(dialect.fixEuro); return true;
    default: return false;
  }
}

bool UnicodeProject::SetFieldValue(int32_t field, const VString& value) {
  switch (field) {
    case kPlatform: return true;  // always this one
    case kDialectCode: dialect.dialectCode = value.GetLong(); return true;
    case kDialectName: dialect.dialectName = value; return true;
    case kMacCodePage:
      dialect.macEncoding = static_cast<TextEncoding>(value.GetLong());
      return true;
    case kWinCodePage:
      dialect.windowsEncoding = static_cast<TextEncoding>(value.GetLong());
      return true;
    case kMacTrash: dialect.macTrash = value; return true;
    case kWinTrash: dialect.windowsTrash = value; return true;
    case kAutoCheck: dialect.dropIrreversible = value.GetLong() != 0; return true;
    case kPatchEuro: dialect.fixEuro = value.GetLong() != 0; return true;
    default: return false;
  }
}

}  // namespace

CodePageModel::CodePageModel(ConversionTables tables, const VString& trash)
    : fTables(std::move(tables)), fTrash(PairsOf(trash)) {
  // The character that a code reads back as goes in first and so heads the code's values.
  // Character 0 means that a code has none, except for code 0 itself.
  for (size_t code = 0; code < fTables.characters.size(); ++code) {
    if (const UniChar own = fTables.characters[code]; own != 0 || code == 0)
      AddValue(own, static_cast<uint16_t>(code));
  }
  // Then come characters that convert to a code which reads back as another character. With
  // characters[0x5C] = 0x5C and codes[0xFF3C] = 0x5C, code 0x5C gets the values 0x5C and 0xFF3C.
  for (size_t character = 1; character < fTables.codes.size(); ++character) {
    const uint16_t code = fTables.codes[character];
    const bool isOwn = code < fTables.characters.size() && fTables.characters[code] == character;
    if (code != 0 && !isOwn) AddValue(static_cast<UniChar>(character), code);
  }
}

void CodePageModel::AddValue(UniChar character, uint16_t code) {
  if (!fTrash.contains({character, code})) fValues[code].push_back(character);
}

const std::vector<UniChar>& CodePageModel::GetValues(uint16_t code) const {
  static const std::vector<UniChar> none;
  const auto found = fValues.find(code);
  return found == fValues.end() ? none : found->second;
}

std::vector<uint16_t> CodePageModel::GetNonUniqueCodes() const {
  std::vector<uint16_t> codes;
  for (const auto& [code, characters] : fValues)
    if (characters.size() > 1) codes.push_back(code);
  return codes;
}

// fTables keeps the pair; only GetTables leaves it out, in its copy. That is why Restore needs
// nothing but the pair.
void CodePageModel::Trash(UniChar character, uint16_t code) {
  fTrash.insert({character, code});
  std::erase(fValues[code], character);
}

void CodePageModel::Restore(UniChar character, uint16_t code) {
  // The pair must leave fTrash first, since AddValue refuses trashed pairs. One that wasn't in the
  // trash changes nothing, so no value is entered twice.
  if (fTrash.erase({character, code}) > 0) AddValue(character, code);
}

void CodePageModel::PutFirst(UniChar character, uint16_t code) {
  std::vector<UniChar>& values = fValues[code];
  const auto found = std::ranges::find(values, character);
  if (found == values.end() || code >= fTables.characters.size()) return;
  // Moves the character to the front and keeps the order of the others: A, B, C becomes C, A, B.
  // Only the reading of the code changes, as fTables.codes is left alone.
  std::rotate(values.begin(), found, found + 1);
  fTables.characters[code] = character;
}

VText CodePageModel::GetTrashText() const {
  std::string text;
  for (const auto& [character, code] : fTrash) {
    if (!text.empty()) text += ';';
    text += std::to_string(character) + ';' + std::to_string(code);
  }
  return VText(text);
}

// A code whose own character is gone stands for the next one.
ConversionTables CodePageModel::GetTables() const {
  ConversionTables tables = fTables;
  for (const auto& [character, code] : fTrash) {
    // Must be asked before Remove changes the tables. If code 0x5C reads as 0x5C and has 0xFF3C as
    // its other value, trashing the pair of 0x5C makes the code read as 0xFF3C.
    const bool wasOwn = code < tables.characters.size() && tables.characters[code] == character;
    tables.Remove(character, code);
    if (wasOwn && !GetValues(code).empty()) tables.characters[code] = GetValues(code).front();
  }
  return tables;
}

DialectTables::DialectTables(int32_t code, const char* name)
    : dialectCode(code), dialectName(name) {
  const CodePageFamily* family = GetFamilyInfo(code);
  // A language outside the known families gets no encodings here but has the euro option switched
  // on.
  fixEuro = !family;
  if (!family) return;
  macEncoding = family->mac;
  windowsEncoding = family->windows;
}

void DialectTables::Build(std::string& log) {
  // One request serves both runs, so everything but platform and encoding is the same for them,
  // and both write to the same log, Windows first.
  TableRequest request{.dialect = dialectCode,
                       .forMac = false,
                       .encoding = windowsEncoding,
                       .dropIrreversible = dropIrreversible,
                       .fixEuro = fixEuro};
  auto windowsTables = BuildConversionTables(request, log);
  request.forMac = true;
  request.encoding = macEncoding;
  SetTables(BuildConversionTables(request, log), std::move(windowsTables));
}

void DialectTables::SetTables(std::optional<ConversionTables> macTables,
                              std::optional<ConversionTables> windowsTables) {
  // Both old models go first, so a table that is missing leaves its model empty instead of keeping
  // the former one.
  mac.reset();
  windows.reset();
  if (macTables) mac.emplace(std::move(*macTables), macTrash);
  if (windowsTables) windows.emplace(std::move(*windowsTables), windowsTrash);
}

bool SaveProject(VFile& file, const std::vector<const DialectTables*>& dialects) {
  XmlRecords nodes;
  for (const DialectTables* dialect : dialects)
    nodes.push_back(std::make_unique<UnicodeProject>(*dialect));
  VXmlPrefsFile document(file);  // not loaded: it takes the place of an older one
  document.WriteComplexNodes(kNodes, nodes);
  return document.Save();
}

std::vector<DialectTables> OpenProject(VFile& file) {
  std::vector<DialectTables> dialects;
  VXmlPrefsFile document(file, "/reserved/2004/UnicodeTable");
  XmlRecords nodes;
  if (!document.Load()) return dialects;
  document.ReadComplexNodes(kNodes, UnicodeProject(), nodes);
  // ReadComplexNodes was given a UnicodeProject as its pattern, which is what the cast relies on.
  for (const auto& node : nodes)
    dialects.push_back(std::move(static_cast<UnicodeProject&>(*node).dialect));
  return dialects;
}

int32_t SaveTableFiles(const VFolder& folder, const std::vector<const DialectTables*>& dialects) {
  std::set<int32_t> written;
  for (const DialectTables* dialect : dialects) {
    const int32_t family = DialectToFamily(dialect->dialectCode);
    // Languages of one family share a file, and the first that has both tables and can be written
    // provides it. A family is noted only after its file was written, so after a failure the next
    // language of that family gets a try.
    if (family < 0 || written.contains(family) || !dialect->mac || !dialect->windows) continue;
    VText name{PView(GetFamilyInfo(dialect->dialectCode)->name)};
    name.AppendCString(".uni");
    VFile file(folder, name);
    const std::string bytes =
        WriteConversionFile({family, dialect->mac->GetTables(), dialect->windows->GetTables()});
    if (file.ReplaceData(bytes) == 0) written.insert(family);
  }
  return static_cast<int32_t>(written.size());
}

void OpenTableResources(VResourceFile& file, const std::vector<DialectTables*>& dialects) {
  // The views point into the resource's own memory and are no copies, so the resource must stay
  // loaded while the tables are read. A missing resource gives an empty view.
  const auto bytesOf = [&](ResType type, int16_t id) {
    const Handle resource = file.GetResource(type, id);
    return resource ? std::string_view(*resource, GetHandleSize(resource)) : std::string_view();
  };
  for (DialectTables* dialect : dialects) {
    const auto family = static_cast<int16_t>(DialectToFamily(dialect->dialectCode));
    // The "MACU" resource alone decides whether the file has this family. A language without it
    // keeps the tables it has.
    if (family < 0 || !file.Exists("MACU"_4, family)) continue;
    dialect->SetTables(
        ReadConversionTables(bytesOf("MACU"_4, family), bytesOf("UMAC"_4, family), kMacTables),
        ReadConversionTables(bytesOf("WINU"_4, family), bytesOf("UWIN"_4, family), kWindowsTables));
  }
}

}  // namespace zv
