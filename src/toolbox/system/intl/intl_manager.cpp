/*
 * Holds the root object of the language services and makes converters and code page data when they
 * are first asked for. InstallLanguages enters the steps that create the root, start its keyboard
 * and take it down; the free functions reach converters through the root and answer null or false
 * while there is none. The root keeps what it has made, so later requests share the same objects.
 * Its default converter has to exist before other dialects are asked for, because it stands in for
 * those without text resources.
 */
#include "toolbox/system/intl/intl_manager.h"

#include <algorithm>
#include <memory>

#include "platform/base/text_encodings.h"
#include "platform/files/script_manager.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

std::unique_ptr<VIntlManagerRoot> gRoot;

bool InitIntlManager() {
  gRoot = std::make_unique<VIntlManagerRoot>();
  gRoot->SetDefaultDialect(ForcedDialect());
  // Needs the root and its default converter, as GetIntlMgr looks for them there.
  SetDefaultConverter(Counted<StringConverter>::Share(GetIntlMgr().get()));
  return true;
}

void ShutdownIntlManager() {
  // Dropped before the root, from which it was taken at the start.
  SetDefaultConverter({});
  gRoot.reset();
}

bool StartKeyboard() {
  gRoot->StartKeyboard();
  return true;
}

Counted<StringConverter> ConverterOfDialect(int16_t dialect) {
  const Counted<VIntlMgr> converter = GetIntlMgr(dialect);
  // Without a root, the shared default converter is the answer, so callers get a converter even
  // outside the toolbox's run.
  return Counted<StringConverter>::Share(converter ? converter.get() : &DefaultConverter());
}

}  // namespace

void InstallLanguages() {
  AtToolboxStart(kStartLanguages, InitIntlManager, ShutdownIntlManager);
  AtToolboxStart(kStartKeyboard, StartKeyboard, nullptr);
  gConverterOfScript = ConverterOfDialect;
}

Counted<VIntlMgr> GetIntlMgr(int32_t dialect) {
  return gRoot ? gRoot->GetIntlMgrForDialect(dialect) : Counted<VIntlMgr>();
}

bool IsTwoByteScript(int32_t dialect) {
  const Counted<VIntlMgr> converter = GetIntlMgr(dialect);
  return converter && converter->GetConverterData().GetBytesPerChar() == 2;
}

bool IsComplexScript(int32_t dialect) {
  const Counted<VIntlMgr> converter = GetIntlMgr(dialect);
  return converter && converter->IsComplexScript();
}

bool GetIntlConverterFlag(int32_t dialect) {
  const Counted<VIntlMgr> converter = GetIntlMgr(dialect);
  return converter && converter->IsRightToLeft();
}

VIntlManagerRoot* VIntlManagerRoot::Get() { return gRoot.get(); }

void VIntlManagerRoot::SetDefaultDialect(int32_t forced) {
  if (forced > 0) VKeyboardManager::SelectScriptOf(forced);
  auto converter = MakeCounted<VIntlMgr>();
  // A dialect without text resources can't be the default, so American English is tried in its
  // place.
  if (converter->SetDialect(forced, *this) == kNoTextResources)
    converter->SetDialect(kAmericanEnglish, *this);
  fManagers[0] = std::move(converter);
}

Counted<VIntlMgr> VIntlManagerRoot::GetIntlMgrForDialect(int32_t dialect) {
  // Makes all negative codes share entry 0 with the default converter.
  if (dialect < 0) dialect = 0;
  if (auto known = FindIntlMgr(dialect)) return known;
  auto converter = MakeCounted<VIntlMgr>();
  // The default converter is also entered under this dialect, so the failed attempt isn't repeated
  // at the next request.
  if (converter->SetDialect(dialect, *this) == kNoTextResources) converter = fManagers[0];
  return fManagers[dialect] = std::move(converter);
}

Counted<VIntlMgr> VIntlManagerRoot::FindIntlMgr(int32_t dialect) const {
  const auto found = fManagers.find(std::max(dialect, 0));
  return found == fManagers.end() ? Counted<VIntlMgr>() : found->second;
}

bool VIntlManagerRoot::SetCurrentScript(int32_t dialect, bool force) {
  // The converter changes even when the keyboard doesn't; the answer speaks of the keyboard alone.
  fCurrent = GetIntlMgrForDialect(dialect);
  return fKeyboard.SelectKeyboardForScript(dialect, force);
}

void VIntlManagerRoot::StartKeyboard() {
  // Comes first, since SelectKeyboardForScript does nothing without settings.
  fKeyboard.LoadSettings();
  SetScriptManagerVariable(kEnableKeyboards, 1);
  SetCurrentScript(0);
}

Counted<VIntlConverterData> VIntlManagerRoot::GetConverterData(int32_t family) {
  if (family < 0 || family >= kCodePageFamilies) return {};
  // A reference to the slot itself, so that new data stays there for the next request.
  Counted<VIntlConverterData>& data = fFamilies[family];
  if (!data) data = MakeCounted<VIntlConverterData>(family);
  return data;
}

bool VIntlManagerRoot::CopyConverterTables(int32_t family, ConverterTables& tables) {
  const Counted<VIntlConverterData> data = GetConverterData(family);
  if (!data) return false;
  const CodePageTable &mac = data->Table(kMacCharSet), &windows = data->Table(kAnsiCharSet);
  // The pointers lead into tables that fFamilies keeps alive after the local reference is gone.
  tables = {.fromFile = data->IsFromFile(),
            .macToUnicode = mac.Characters().data(),
            .winToUnicode = windows.Characters().data(),
            .unicodeToMac = mac.Codes().data(),
            .unicodeToWin = windows.Codes().data()};
  return true;
}

size_t PrecomposeUnicode(std::span<UniChar> text) {
  const std::u16string composed = ComposeUnicode({text.data(), text.size()});
  // Only a shorter result is written back: e and U+0301 composed to one character give 1 instead
  // of 2. What lies beyond the new length keeps its old characters.
  return composed.size() < text.size() ? composed.copy(text.data(), text.size()) : text.size();
}

}  // namespace zv
