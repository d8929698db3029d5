/*
 * Keeps the keyboard settings in KeyboardMapping.xml in the extensions folder. AnswerKeyboardCall
 * takes the calls of the host: it reads the settings into an object that the caller holds by a
 * handle, writes them back, or deletes them. VXmlKeyboardMapping translates one mapping to and
 * from named fields, for reading and writing alike. LoadMappingFile goes its own way and looks
 * only for a dialect that is to be forced.
 */
#include "design/intl/keyboard_mapping_file.h"

#include <xercesc/dom/DOM.hpp>

#include <algorithm>
#include <charconv>
#include <memory>
#include <string>

#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

// The order has to follow the enum, as the mode is the index, both for reading and for writing.
constexpr const char* kModeNames[] = {"None", "By Name", "By ID"};  // by KeyboardMappingMode

// Any other text, also an empty one, means no keyboard.
int16_t ModeNamed(const VString& name) {
  for (const int16_t mode : {kKeyboardByName, kKeyboardByID})
    if (name.CompareNoWildcard(VText(kModeNames[mode])) == 0) return mode;
  return kNoKeyboard;
}

// A number may have anything behind it.
int32_t LeadingNumber(const VString& text) {
  // std::from_chars takes neither blanks nor a plus sign, so both are removed first. " +12abc"
  // gives 12; text without a number, or with one too large for 32 bits, gives 0.
  const ByteView bytes(text);
  std::string_view digits = bytes;
  digits.remove_prefix(std::min(digits.find_first_not_of(" \t\r\n"), digits.size()));
  if (digits.starts_with('+')) digits.remove_prefix(1);
  int32_t number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

// Serves in two ways: an empty one is the pattern from which the reader makes its records, a
// filled one is a record to be written.
class VXmlKeyboardMapping final : public VXmlComplexNode {
 public:
  explicit VXmlKeyboardMapping(VKeyboardInfo mapping = {})
      : VXmlComplexNode("Keyboard", std::size(kFields)), info(std::move(mapping)) {}

  std::unique_ptr<VXmlComplexNode> NewNode() const override {
    return std::make_unique<VXmlKeyboardMapping>();
  }
  bool GetFieldName(int32_t field, VString& name) const override {
    if (!HasField(field)) return false;
    // Fields count from 1, the names from 0: field 3 is kFields[2], "MappingMode".
    name.FromCString(kFields[field - 1]);
    return true;
  }
  bool GetFieldValue(int32_t field, VString& value) const override {
    switch (field) {
      case kDialectCode: value.FromLong(info.dialectCode); return true;
      case kDialectName: value = info.dialectName; return true;
      // A mode out of range is written as empty text, which is read back as no keyboard. The check
      // also keeps the index within kModeNames.
      case kMappingMode:
        value.Empty();
        if (info.mappingMode >= kNoKeyboard && info.mappingMode <= kKeyboardByID)
          value.FromCString(kModeNames[info.mappingMode]);
        return true;
      case kKeyboardID: value.FromLong(info.keyboardID); return true;
      case kKeyboardName: value = info.keyboardName; return true;
      default: return false;
    }
  }
  bool SetFieldValue(int32_t field, const VString& value) override {
    switch (field) {
      // Whatever stands behind the number is ignored, as the file may have been edited by hand.
      case kDialectCode: info.dialectCode = LeadingNumber(value); return true;
      case kDialectName: info.dialectName = value; return true;
      case kMappingMode: info.mappingMode = ModeNamed(value); return true;
      case kKeyboardID: info.keyboardID = LeadingNumber(value); return true;
      case kKeyboardName: info.keyboardName = value; return true;
      default: return false;
    }
  }

  VKeyboardInfo info;

 private:
  // In the order of kFields. A new field needs its place in both, and a case in the two methods
  // above; HasField has to know the last one.
  enum Field { kDialectCode = 1, kDialectName, kMappingMode, kKeyboardID, kKeyboardName };
  static constexpr const char* kFields[] = {"DialectCode", "DialectName", "MappingMode",
                                            "KeyboardID", "KeyboardName"};
  static bool HasField(int32_t field) { return field >= kDialectCode && field <= kKeyboardName; }
};

std::unique_ptr<VFile> MappingFile() {
  const auto folder = GetSpecialLocation(kExtensionsFolder, false);
  // Without the folder there is no file, and callers fall back to defaults or do nothing.
  if (!folder) return nullptr;
  return std::make_unique<VFile>(*folder, VText("KeyboardMapping.xml"), "ZXML"_4);
}

// For those who edit the file by hand.
VText ListOfDialects() {
  VText list;
  for (const DefaultKeyboard& row : GetDefaultKeyboardTable()) {
    list.AppendCString(row.dialectName);
    list.AppendCString(" = ");
    list.AppendLong(row.dialectCode);
    list.AppendCString("\r\n");
  }
  return list;
}

// The first ForceDialect that has text decides. If its number is 0 or less, the default is
// returned and no later one is looked at. Elements without text are passed over.
int32_t ForcedDialectIn(const xercesc::DOMElement& root) {
  for (const auto* child = root.getFirstElementChild(); child;
       child = child->getNextElementSibling()) {
    // A child without contents gives null here, and so does one that begins with something other
    // than text.
    const auto* value = dynamic_cast<const xercesc::DOMText*>(child->getFirstChild());
    const VText name{std::u16string_view(child->getTagName())};
    if (!value || name.CompareNoWildcard(VText("ForceDialect")) != 0) continue;
    const int32_t dialect = LeadingNumber(VText{std::u16string_view(value->getNodeValue())});
    return dialect > 0 ? dialect : kDefaultDialect;
  }
  return kDefaultDialect;
}

}  // namespace

int32_t LoadMappingFile() {
  const auto file = MappingFile();
  // Each failure means the default dialect, so the caller needs no error of its own.
  if (!file || !file->Exists()) return kDefaultDialect;
  VXmlPrefsFile document(*file);
  if (!document.Load() || !document.GetDocument()) return kDefaultDialect;
  return ForcedDialectIn(*document.GetDocument()->getDocumentElement());
}

VKeyboardSettings ReadMappings() {
  // The version stays at this value if there is no file, if it can't be loaded or if it names no
  // version.
  VKeyboardSettings settings{.version = kNoKeyboardFile};
  const auto file = MappingFile();
  if (!file) return settings;
  VXmlPrefsFile document(*file);
  if (!document.Load()) return settings;

  XmlRecords records;
  document.ReadComplexNodes("/KeyboardMapping/Mapping", VXmlKeyboardMapping(), records);
  // The cast holds because the records come from NewNode of the pattern passed above.
  for (const auto& record : records)
    settings.entries.push_back(static_cast<VXmlKeyboardMapping&>(*record).info);

  // A setting that the file doesn't have keeps its default.
  const auto read = [&](const char* path, int32_t& setting) {
    int32_t value;
    if (document.GetLong(path, value)) setting = value;
  };
  read("/KeyboardMapping/Version", settings.version);
  read("/KeyboardMapping/Enable_Keyboard_Switching", settings.enableSwitching);
  read("/KeyboardMapping/KeyBoardSync", settings.keyboardSync);
  return settings;
}

void WriteMappingFile(const VKeyboardSettings& settings) {
  const auto file = MappingFile();
  if (!file) return;
  VXmlPrefsFile document(*file);
  // Loaded before anything is set, since the file can hold more than these settings, such as
  // ForceDialect. If that fails, nothing is written.
  if (!document.Load()) return;
  // The list of dialect numbers goes into the file as a comment.
  document.SetComment("/KeyboardMapping", ListOfDialects());
  document.SetLong("/KeyboardMapping/Version", settings.version);
  document.SetLong("/KeyboardMapping/Enable_Keyboard_Switching", settings.enableSwitching);
  document.SetLong("/KeyboardMapping/KeyBoardSync", settings.keyboardSync);

  XmlRecords records;
  // Each record has a copy of its mapping, so the settings stay as they are.
  for (const VKeyboardInfo& info : settings.entries)
    records.push_back(std::make_unique<VXmlKeyboardMapping>(info));
  document.WriteComplexNodes("/KeyboardMapping/Mapping", records);
  document.Save();
}

// True means that the selector is one of these, not that the file could be read or written.
bool AnswerKeyboardCall(int16_t selector, HostCallBlock& call) {
  auto* settings = reinterpret_cast<VKeyboardSettings*>(call.handle);
  switch (selector) {
    case kSaveKeyboardSettings:
      if (settings) WriteMappingFile(*settings);
      return true;
    case kGetKeyboardSettings:
      // The caller owns the new settings and has to give them back with kDisposeKeyboardSettings.
      // What the handle held before is overwritten.
      call.handle = reinterpret_cast<intptr_t>(new VKeyboardSettings(ReadMappings()));
      return true;
    case kDisposeKeyboardSettings:
      // Deleting null does nothing, and the handle is cleared, so a second call with the same
      // block does no harm.
      delete settings;
      call.handle = 0;
      return true;
    default: return false;
  }
}

}  // namespace zv
