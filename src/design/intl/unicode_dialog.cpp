/*
 * Runs a single modeless window in which conversion tables between Unicode and code pages are
 * built for each language, looked through and tried. fDialects holds the settings and tables of
 * the languages. The selection in the list decides which of them the settings and Build apply to,
 * while the pop-up of built languages decides whose tables fill the character fields and the dump.
 * HandleHit and HandleDialogEvent pass the user's actions on to these methods. Because fMac and
 * fWindows are copies, code that changes tables must call ShowBuilt or ShowTables afterwards.
 */
#include "design/intl/unicode_dialog.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/structure/chooser_names.h"
#include "design/common/design_commands.h"
#include "design/common/design_document.h"
#include "design/common/font_names.h"
#include "design/intl/code_pages.h"
#include "design/intl/conversion_page.h"
#include "design/intl/double_codes.h"
#include "design/intl/numbered_rows.h"
#include "design/intl/unicode_project.h"
#include "design/toolkit/toolkit_window.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialog_class.h"
#include "shell/windows_menu.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/keyboard_manager.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// One character, as large as it fits.
class UnicodeDebugDialPluginArea final : public VPlugIn {
 public:
  explicit UnicodeDebugDialPluginArea(const AreaPlace& place) : VPlugIn(place) {}

  void Show(UniChar character, const VString& font) {
    fCharacter = character;
    fFont = font;
    Refresh(Redraw::kLater);
  }
  void Draw(VPainter& painter) override {
    painter.SetFillPattern(kPatternSolid);
    painter.SetFillColorIndex(kLookWhiteRole);
    painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());
    // Character 0 stands for none and leaves the area white. Without a font name the painter keeps
    // the font it has.
    if (fCharacter == 0) return;
    if (!fFont.IsEmpty()) painter.SetFontName(fFont);
    // Three quarters of the height, with the quarter rounded down: 100 gives 75, and 10 gives 8.
    painter.SetTextSize(GetHeight() - GetHeight() / 4);
    painter.SetTextColorIndex(kLookBlackRole);
    VText text;
    text.FromUniChar(fCharacter);
    painter.DrawTextBox(text, kAlignCenter, kAlignCenter, 0, 0, GetWidth(), GetHeight(), false);
  }

 private:
  UniChar fCharacter = 0;
  VText fFont;
};

class UnicodeDebugDial;
// Set while the dialog is open. The destructor clears it, so that OpenUnicodeDialog can make a new
// one later.
UnicodeDebugDial* gOpenDialog = nullptr;

constexpr char kLanguages[] = "vmainlist", kLog[] = "vOutputDiag", kBuilt[] = "vpopdialect",
               kArea[] = "plugdisplay", kFont[] = "UniFontList", kSystemPage[] = "vscriptpop",
               kDump[] = "t_dump", kDumped[] = "vDumped";
// In the order of the pages: the button at index n leads to page n + 1.
constexpr const char* kPageButtons[] = {"uddPage1", "uddPage2", "uddPage3", "uddPage4", "uddPage5"};
constexpr int16_t kSpeedPage = 5;
// These are the values of the variable t_dump. Their order counts, since ShowDump takes everything
// up to kWindowsByCharacter as listed by character and the rest as listed by code.
enum Dump : int32_t { kMacByCharacter = 1, kWindowsByCharacter, kMacByCode, kWindowsByCode };

// A dialog that is a document too, so that it answers the close command itself. IsChanged is
// always false and Close asks nothing: tables and settings that were not written to a file go with
// the dialog.
class UnicodeDebugDial final : public ADialZv, public DesignDocument {
 public:
  UnicodeDebugDial() : ADialZv("Unicode DebugDial"), DesignDocument("CPag"_4, 1) {
    SetWindowType(kZoomableDocument);
    // Of several rows with the same code the first one counts, and codes of 0 or less are left
    // out. The vector grows only here, so pointers into it from Find and Selected hold as long as
    // the dialog does.
    for (const DefaultKeyboard& row : GetDefaultKeyboardTable())
      if (row.dialectCode > 0 && !Find(row.dialectCode))
        fDialects.emplace_back(row.dialectCode, row.dialectName);
  }
  ~UnicodeDebugDial() override {
    // The body of the destructor runs before the members and base classes are destroyed, so the
    // areas end while the dialog's context still exists.
    EndDialogAreas(Context());
    gOpenDialog = nullptr;
  }

  WindowRef GetWindow() override { return Context().form ? Context().form->GetWindow() : nullptr; }
  bool IsChanged() override { return false; }
  bool Save() override { return true; }
  bool Close(bool) override {
    CloseAlone();
    return true;
  }
  std::optional<CommandState> GetCommandState(int32_t command) override {
    return command == kCloseCommand ? std::optional(CommandState{}) : std::nullopt;
  }
  bool DoCommand(int32_t command) override { return command == kCloseCommand && Close(true); }
  // An area of any name becomes a UnicodeDebugDialPluginArea. The static_cast in ShowLarge relies
  // on this.
  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new UnicodeDebugDialPluginArea(place);
  }

 private:
  static constexpr int16_t kZoomableDocument = 8;

  DialectTables* Find(int32_t code) {
    const auto found = std::ranges::find(fDialects, code, &DialectTables::dialectCode);
    return found == fDialects.end() ? nullptr : &*found;
  }
  std::vector<DialectTables*> Selected() {
    std::vector<DialectTables*> selected;
    // The rows have dialect codes as their ids, given by ShowLanguages, so Find has an entry for
    // each selected row.
    for (const HListItem* item : GetDialogListSelections(Context(), kLanguages))
      selected.push_back(Find(item->id));
    return selected;
  }

  void SetText(const char* variable, const std::string& text) {
    SetDialogTextVariable(Context(), variable, text);
  }
  std::string GetText(const char* variable) {
    return std::string(GetDialogTextVariable(Context(), variable).View());
  }

  void InitObjects() override {
    SetDialogNumVariable(Context(), kPageButtons[0], 1);
    NameChoice pages;
    // The menus keep the order of kCodePages. ItemOf and EncodingOf need this, because they turn a
    // place in the table into a menu item and back.
    for (const CodePageName& page : kCodePages)
      pages.Add(page.name, static_cast<int16_t>(page.encoding));
    pages.Select(1);
    // DefineDialogVariable is given its value by move, so each of the three menus needs a copy of
    // the names.
    for (const char* menu : {kSystemPage, "udd_mac_cp", "udd_win_cp"}) {
      OwnedValue names;
      DuplicateValue(pages.names, names);
      DefineDialogVariable(Context(), menu, std::move(names), true);
    }
    ShowCombo(Context(), kFont, {}, InstalledFontNames());
    VText encoding;
    GetSystemEncodingName(encoding);
    PStr<255> name;
    encoding.ToPString(name);
    SetText("vSysScript", std::to_string(GetSystemScriptCode()));
    SetText("vSysLang", std::to_string(GetSystemLanguage()));
    SetText("vSysLangText", std::string(name.View()));
    // Must come before ShowBuilt, which goes through ShowTables to ShowDump, where this choice is
    // read.
    SetDialogNumVariable(Context(), kDump, kMacByCharacter);
    ShowLanguages();
    ShowBuilt();
  }

  // --- Tables ---

  void ShowLanguages() {
    fLanguages.Clear();
    for (const DialectTables& dialect : fDialects) {
      PStr<255> name;
      dialect.dialectName.ToPString(name);
      std::string row = std::string(name.View()) + "  " + std::to_string(dialect.dialectCode);
      // With both tables built, the row ends with the number of ambiguous codes in each, Mac
      // first, such as "  (3, 12)".
      if (dialect.mac && dialect.windows)
        row += "  (" + std::to_string(dialect.mac->CountNonUnique()) + ", " +
               std::to_string(dialect.windows->CountNonUnique()) + ")";
      fLanguages.Add(dialect.dialectCode, row);
    }
    fLanguages.Show();
  }

  // Menu items count from 1: the encoding at index 4 is item 5, and 0 means that kCodePages lacks
  // it. EncodingOf is the reverse and gives 0 for an item out of range.
  static int32_t ItemOf(TextEncoding encoding) {
    const auto* found = std::ranges::find(kCodePages, encoding, &CodePageName::encoding);
    return found == std::end(kCodePages) ? 0 : static_cast<int32_t>(found - kCodePages) + 1;
  }
  TextEncoding EncodingOf(const char* menu) {
    const int32_t item = GetDialogNumVariable(Context(), menu);
    return item < 1 || item > std::ssize(kCodePages) ? 0 : kCodePages[item - 1].encoding;
  }

  // If several languages are selected, the controls show the settings of the first. With none
  // selected they stay as they are.
  void ShowSettings() {
    const std::vector<DialectTables*> selected = Selected();
    if (selected.empty()) return;
    const DialectTables& first = *selected.front();
    const CodePageFamily* family = GetFamilyInfo(first.dialectCode);
    // An encoding of 0 counts as not chosen, and the menu then shows the usual one of the
    // language's family. Without a family there is nothing to fall back on, so the language's own
    // value is shown even if it is 0.
    const auto page = [&](TextEncoding own, TextEncoding usual) {
      return ItemOf(own != 0 || !family ? own : usual);
    };
    SetDialogNumVariable(Context(), "udd_mac_cp",
                         page(first.macEncoding, family ? family->mac : 0));
    SetDialogNumVariable(Context(), "udd_win_cp",
                         page(first.windowsEncoding, family ? family->windows : 0));
    SetDialogNumVariable(Context(), "udd_dca_autocheck", first.dropIrreversible);
    SetDialogNumVariable(Context(), "udd_euro", first.fixEuro);
  }
  // Whichever control was changed, all four are written to each selected language. Languages that
  // differed before the change therefore have the same encodings and options after it.
  void TakeSettings() {
    for (DialectTables* dialect : Selected()) {
      dialect->macEncoding = EncodingOf("udd_mac_cp");
      dialect->windowsEncoding = EncodingOf("udd_win_cp");
      dialect->dropIrreversible = GetDialogNumVariable(Context(), "udd_dca_autocheck") != 0;
      dialect->fixEuro = GetDialogNumVariable(Context(), "udd_euro") != 0;
    }
  }

  void Build() {
    for (DialectTables* dialect : Selected()) {
      PStr<255> name;
      dialect->dialectName.ToPString(name);
      std::string log;
      dialect->Build(log);
      fLog += std::string(name.View()) + "\r" + log + "\r";
    }
    // fLog grows from one Build to the next, and the form gets the whole of it each time, with the
    // newest part at the end.
    SetDialogTextHandle(Context(), kLog, OwnedHandle(NewHandleOf(fLog.data(), fLog.size())));
    // A build changes the counts in the rows and can add languages to the pop-up, so both are
    // filled again. ShowBuilt also renews the copies in fMac and fWindows.
    ShowLanguages();
    ShowBuilt();
  }

  std::vector<const DialectTables*> All() const {
    std::vector<const DialectTables*> all;
    for (const DialectTables& dialect : fDialects) all.push_back(&dialect);
    return all;
  }
  void SaveTables() {
    VGetFolderDialogFilter filter;
    const std::unique_ptr<VFolder> folder = VSystem::ChooseFolderDialog(filter);
    // Cancelling does nothing. The beep means that not a single file was written, for instance
    // because no language has both of its tables.
    if (folder && SaveTableFiles(*folder, All()) == 0) SysBeep(1);
  }
  void OpenTables() {
    const auto chosen = SelectDocumentToOpen({.setDocument = false});
    if (!chosen) return;
    VFile document(chosen->file);
    VMacResFile resources(document, false);
    std::vector<DialectTables*> all;
    for (DialectTables& dialect : fDialects) all.push_back(&dialect);
    if (resources.IsOpen()) OpenTableResources(resources, all);
    ShowLanguages();
    ShowBuilt();
  }
  void SaveSettings() {
    const auto chosen = SelectDocumentToSave(
        {.defaultName = "unicode.xml", .type = "XML1"_4, .setDocument = false});
    if (!chosen) return;
    VFile document(chosen->file);
    if (!SaveProject(document, All())) SysBeep(1);
  }
  void OpenSettings() {
    const auto chosen = SelectDocumentToOpen({.kind = "XML1"_4, .setDocument = false});
    if (!chosen) return;
    VFile document(chosen->file);
    std::vector<DialectTables> opened = OpenProject(document);
    // OpenProject gives an empty vector both for a file that can't be loaded and for one without
    // languages.
    if (opened.empty()) return SysBeep(1);
    // Languages that fDialects lacks are passed over. For the others the whole entry is replaced,
    // and as a project holds settings but no tables, such a language drops out of the pop-up until
    // it is built or its tables are opened again.
    for (DialectTables& dialect : opened)
      if (DialectTables* own = Find(dialect.dialectCode)) *own = std::move(dialect);
    ShowLanguages();
    ShowBuilt();
  }

  // --- The language whose tables are looked at ---

  void ShowBuilt() {
    NameChoice built;
    for (const DialectTables& dialect : fDialects) {
      PStr<255> name;
      dialect.dialectName.ToPString(name);
      if (dialect.mac) built.Add(name, static_cast<int16_t>(dialect.dialectCode));
    }
    // Holds the dialect codes in the order of the pop-up, so that Current finds item 1 at
    // fBuilt[0]. Each refill chooses the first language again, or item 0 if none is built.
    fBuilt = built.numbers;
    built.Select(fBuilt.empty() ? 0 : 1);
    DefineDialogVariable(Context(), kBuilt, std::move(built.names), true);
    ShowTables();
  }
  DialectTables* Current() {
    const int32_t item = GetDialogNumVariable(Context(), kBuilt);
    return item < 1 || item > std::ssize(fBuilt) ? nullptr
                                                 : Find(fBuilt[static_cast<size_t>(item) - 1]);
  }
  void ShowTables() {
    DialectTables* const current = Current();
    // GetTables works out new tables without the trashed pairs, so these copies don't follow later
    // changes to the model. With no language chosen, default tables take the place of the former
    // ones.
    fMac = current && current->mac ? current->mac->GetTables() : ConversionTables();
    fWindows = current && current->windows ? current->windows->GetTables() : ConversionTables();
    fMacDoubles.Show(current && current->mac ? &*current->mac : nullptr);
    fWindowsDoubles.Show(current && current->windows ? &*current->windows : nullptr);
    ShowDump();
  }

  // --- Characters ---

  void ShowCharacter(UniChar character) {
    // A character past the end of the table has no code and shows as "0x0".
    const auto codeIn = [character](const ConversionTables& tables) {
      return character < tables.codes.size() ? tables.codes[character] : uint16_t{0};
    };
    SetText("udd_uni", ToHex(character));
    SetText("udd_mac", ToHex(codeIn(fMac)));
    SetText("udd_win", ToHex(codeIn(fWindows)));
    SetText("udd_char", InProgramSet(character));
    ShowLarge(character);
  }
  void ShowLarge(UniChar character) {
    // Kept so that a change of font alone can draw the same character again.
    fShown = character;
    VText font;
    font.FromPString(PStr<255>(TextOfCombo(Context(), kFont)));
    if (auto* area = static_cast<UnicodeDebugDialPluginArea*>(GetArea(kArea)))
      area->Show(character, font);
  }
  static UniChar CharacterIn(const ConversionTables& tables, uint32_t code) {
    return code < tables.characters.size() ? tables.characters[code] : UniChar{0};
  }

  // The field that was edited decides the character, and ShowCharacter then rewrites all the
  // fields from it. A typed Mac or Windows code is first turned into its character and then back
  // into a code, so if two codes read as one character, the field can end up with the other code.
  void TakeCharacter(PView object) {
    if (DialogNameEquals(object, "udd_uni"))
      ShowCharacter(static_cast<UniChar>(NumberOf(GetText("udd_uni"))));
    if (DialogNameEquals(object, "udd_mac"))
      ShowCharacter(CharacterIn(fMac, NumberOf(GetText("udd_mac"))));
    if (DialogNameEquals(object, "udd_win"))
      ShowCharacter(CharacterIn(fWindows, NumberOf(GetText("udd_win"))));
    if (DialogNameEquals(object, "udd_char")) {
      VText text;
      text.FromPString(PStr<255>(GetText("udd_char")));
      // Positions in a VText count from 1. Just the first character typed is used, and an empty
      // field gives 0.
      ShowCharacter(text.GetLength() > 0 ? text.GetCharAt(1) : UniChar{0});
    }
    if (DialogNameEquals(object, kFont)) ShowLarge(fShown);
  }

  // As the system converts.
  void TakeSystemCode(PView object) {
    // Uses the system's converter and not fMac or fWindows, so its answers can be compared with
    // the tables that were built.
    const TextEncoding encoding = EncodingOf(kSystemPage);
    if (DialogNameEquals(object, "udd_sys_uni") || DialogNameEquals(object, kSystemPage)) {
      const auto character = static_cast<char16_t>(NumberOf(GetText("udd_sys_uni")));
      std::string bytes;
      uint32_t code = 0;
      // The first byte ends up highest: the bytes 0x82 and 0xA0 give 0x82A0. If the conversion
      // fails, code stays 0.
      if (TextFromUnicode({&character, 1}, encoding, bytes))
        for (const char byte : bytes) code = code << 8 | static_cast<uint8_t>(byte);
      SetText("udd_sys_mac", ToHex(code));
    } else if (DialogNameEquals(object, "udd_sys_mac")) {
      const uint32_t code = NumberOf(GetText("udd_sys_mac"));
      std::string bytes(1, static_cast<char>(code));
      // Splits the code the same way: 0x82A0 becomes the bytes 0x82 and 0xA0, while 0x41 stays a
      // single byte. Bits above the lowest 16 are lost. Of the characters that come back only the
      // first is shown.
      if (code > UINT8_MAX) bytes.insert(0, 1, static_cast<char>(code >> 8));
      std::u16string characters;
      const bool isKnown = TextToUnicode(bytes, encoding, characters) && !characters.empty();
      SetText("udd_sys_uni", ToHex(isKnown ? characters[0] : 0));
    }
  }

  // --- All codes ---

  void ShowDump() {
    const int32_t kind = GetDialogNumVariable(Context(), kDump);
    const bool isMac = kind == kMacByCharacter || kind == kMacByCode;
    const ConversionTables& tables = isMac ? fMac : fWindows;
    // Listed by character, n runs through codes and is the character itself. Listed by code, n
    // runs through characters and is the code. The first column is n in both cases.
    const bool byCharacter = kind <= kWindowsByCharacter;
    const size_t count = byCharacter ? tables.codes.size() : tables.characters.size();
    fDump.Clear();
    int32_t shown = 0;
    for (size_t n = 0; n < count; ++n) {
      const auto character = byCharacter ? static_cast<UniChar>(n) : tables.characters[n];
      const auto code = byCharacter ? tables.codes[n] : static_cast<uint16_t>(n);
      // A 0 on the other side means that the entry has no counterpart, so it gets no row. Entry 0
      // is the exception, since 0 is a proper value there.
      if ((byCharacter ? code : character) == 0 && n != 0) continue;
      const std::string first = ToHex(byCharacter ? character : code),
                        second = ToHex(byCharacter ? code : character);
      // The row's number is the character in both orders, so in a list by code several rows can
      // have the same number.
      fDump.Add(character, first + "   " + second + "   " + InProgramSet(character));
      ++shown;
    }
    fDump.Show();
    SetText("nbentry", std::to_string(shown));
  }

  // --- What the user does ---

  void DoCommand(int16_t menu, int16_t item, uint16_t) override {
    DesignMenuCommand(MenuCommand(menu, item));
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (hit.ended) return 0;
    constexpr struct {
      const char* button;
      void (UnicodeDebugDial::*run)();
    } kButtons[] = {{"bBuild", &UnicodeDebugDial::Build},
                    {"bSaveRessource", &UnicodeDebugDial::SaveTables},
                    {"bOpen", &UnicodeDebugDial::OpenTables},
                    {"bSaveProject", &UnicodeDebugDial::SaveSettings},
                    {"bOpenProject", &UnicodeDebugDial::OpenSettings},
                    {kBuilt, &UnicodeDebugDial::ShowTables},
                    {kDump, &UnicodeDebugDial::ShowDump},
                    {kLanguages, &UnicodeDebugDial::ShowSettings}};
    for (const auto& [button, run] : kButtons)
      if (IsHitObject(button)) (this->*run)();
    if (IsHitObject("bSelectAll")) {
      HList& languages = fLanguages.GetList();
      const StPort port(GetWindowPort(GetWindow()));  // they show at once
      HListSetMultiSelect(languages, true);           // forms say it of list boxes alone
      HListSelectNothing(languages);
      HListDeselectOthers(languages, true);
      HListSelectAll(languages);
      ShowSettings();
    }
    for (const char* setting : {"udd_mac_cp", "udd_win_cp", "udd_dca_autocheck", "udd_euro"})
      if (IsHitObject(setting)) TakeSettings();
    // On true, fMac, fWindows and the dump are made again from the changed model.
    for (DoubleCodes* doubles : {&fMacDoubles, &fWindowsDoubles})
      if (doubles->TakeHit(hit.object)) ShowTables();
    for (int16_t page = 0; page < std::ssize(kPageButtons); ++page)
      if (IsHitObject(kPageButtons[page])) {
        GotoDialogPage(Context(), static_cast<int16_t>(page + 1));
        if (page + 1 == kSpeedPage) fSpeed.Show();
      }
    fSpeed.TakeHit(hit.object);
    TakeCharacter(hit.object);
    TakeSystemCode(hit.object);
    return 0;
  }
  void HandleDialogEvent(PView object, int32_t event) override {
    // The timer renews the speed page only while that page is in front. Choosing the page fills it
    // at once, so the user need not wait for the timer.
    if (event == kEventTimer && object.empty() && Context().form->GetPage() == kSpeedPage) {
      BeginDialogUpdate(Context());
      fSpeed.Show();
      EndDialogUpdate(Context());
    }
    if (event != kEventSelectionChange) return;
    if (DialogNameEquals(object, kLanguages)) ShowSettings();
    for (DoubleCodes* doubles : {&fMacDoubles, &fWindowsDoubles}) doubles->SelectionChanged(object);
  }

  std::vector<DialectTables> fDialects;
  NumberedRows fLanguages{Context(), kLanguages}, fDump{Context(), kDumped};
  std::vector<int16_t> fBuilt;      // dialects that the pop-up offers
  ConversionTables fMac, fWindows;  // of the one that is chosen there
  UniChar fShown = 0;
  std::string fLog;
  DoubleCodes fMacDoubles{
      Context(), {"tDupMac", "tDupUniMac", "tTrashMac", "bDelMac", "bDelTrashMac", "bUpdateMac"}},
      fWindowsDoubles{
          Context(),
          {"tDupWin", "tDupUniWin", "tTrashWin", "bDelWin", "bDelTrashWin", "bUpdateWin"}};
  ConversionPage fSpeed{Context()};
};

}  // namespace

void OpenUnicodeDialog() {
  // There is one dialog at a time: a second call selects the window that is open already.
  if (gOpenDialog) return SelectWindowEntry(gOpenDialog->GetWindow());
  auto dialog = std::make_unique<UnicodeDebugDial>();
  // If opening fails, the unique_ptr deletes the dialog and gOpenDialog stays null. Ownership is
  // given up only after the window has opened.
  if (!dialog->OpenModeless()) return;
  gOpenDialog = dialog.release();  // deletes itself
  RebuildWindowsMenu();
}

void InstallUnicodeDialog() { gToolKitHost.OpenCodePages = OpenUnicodeDialog; }

}  // namespace zv
