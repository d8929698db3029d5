#include "forms/runtime/userenv/character_map.h"

#include <algorithm>
#include <memory>
#include <string>

#include "forms/model/runtime/form_events.h"
#include "resources/forms/records/queries.h"
#include "shell/app_window.h"
#include "shell/dialog_class.h"
#include "shell/user_documents.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kList[] = "listeASCII", kCode[] = "Code";
constexpr UserDocument kMapDocument{.type = "FILT"_4, .readError = 33, .writeError = 35};

struct MapTexts {
  const char* form;
  TextId title, heading, columns;
};
constexpr MapTexts kTextsOfUse[] = {
    {"ExportASCIIMap", kExportCharactersText, kDocumentsGetText, kMapColumnsText},
    {"InputASCIIMap", kImportCharactersText, kDocumentsHaveText, kMapColumnsText},
    {"ExportASCIIMap", kWebOutputCharactersText, kPagesGetText, kWebMapColumnsText},
    {"InputASCIIMap", kWebInputCharactersText, kVisitorsSendText, kWebMapColumnsText}};

// What can be seen of a character.
std::string Shown(uint8_t character) {
  constexpr uint8_t kDelete = 127;
  return character <= ' ' || character == kDelete ? std::string()
                                                  : std::string(1, static_cast<char>(character));
}

// The reference points at the map, and the item's id is the character.
void DrawAsciiMapRow(const HListRowDrawing& drawing) {
  DrawRowGround(drawing.textArea, drawing.isSelected ? RowState::kSelected : RowState::kPlain);
  const auto draw = [&](const std::string& characters, int left, int right, bool atRight) {
    Rect area = drawing.textArea;
    area.right = static_cast<int16_t>(area.left + right);
    area.left = static_cast<int16_t>(area.left + left);
    VStr<255> text;
    text.SetChars(characters, kMacCharSet);
    HListDrawRowText(text, area, drawing.list, atRight);
  };
  const auto& map = *reinterpret_cast<const CharacterMap*>(drawing.item.reference);
  const auto character = static_cast<uint8_t>(drawing.item.id - 1);
  constexpr int kSecondColumn = 100;
  for (const auto& [shown, left] : {std::pair{character, 0}, {map[character], kSecondColumn}}) {
    draw(Shown(shown), left + 4, left + 30, false);
    draw(std::to_string(shown), left + 30, left + 66, true);
  }
}

class AsciiMapDialog final : public ADialZv {
 public:
  AsciiMapDialog(const MapTexts& texts, CharacterMap& map)
      : ADialZv(texts.form), fTexts(texts), fMap(map) {
    for (int32_t character = 0; character < std::ssize(map); ++character)
      HListAppendNewItem(*fList,
                         {.reference = reinterpret_cast<intptr_t>(&fMap), .draw = DrawAsciiMapRow})
          ->id = character + 1;
    HListRebuildRows(*fList);
    HListSelectItem(*fList, *HListFindItemByID(*fList, 'A' + 1));
  }

 private:
  void BeforeOpen() override {
    SetDialogNumVariable(Context(), kList, AddrToRef(fList.get()));
    SetDialogTextVariable(Context(), "filter_gb", GetIndexedString(fTexts.heading));
    SetDialogTextVariable(Context(), "filter_tab", GetIndexedString(fTexts.columns));
    ShowCode();
  }
  void InitObjects() override {
    SetWindowTitleText(Context().form->GetWindow(), GetIndexedString(fTexts.title));
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    if (IsHitObject("bLoad")) Load();
    if (IsHitObject("bSave")) Save();
    if (!hit.ended) ShowCode();
    return 1;
  }

  // While the row that it is for is still the selected one.
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event == kEventDataChange && DialogNameEquals(object, kCode)) TakeCode();
  }

  uint8_t* Selected() {  // null: no row is selected
    const HListItem* item = HListGetSelectedItem(*fList);
    return item ? &fMap[static_cast<size_t>(item->id - 1)] : nullptr;
  }
  void ShowCode() {
    if (const uint8_t* code = Selected()) SetDialogNumVariable(Context(), kCode, *code);
  }
  void TakeCode() {
    uint8_t* const code = Selected();
    if (code) *code = static_cast<uint8_t>(GetDialogNumVariable(Context(), kCode));
    HListSetDirty(*fList);
  }

  void Load() {
    const auto take = [this](std::string_view bytes) {
      if (bytes.size() < fMap.size()) return false;
      std::copy_n(bytes.begin(), fMap.size(), fMap.begin());
      return true;
    };
    if (ReadUserDocument(kMapDocument, take)) HListSetDirty(*fList);
  }
  void Save() {
    WriteUserDocument(kMapDocument, fDocumentName,
                      {reinterpret_cast<const char*>(fMap.data()), fMap.size()});
  }

  const MapTexts& fTexts;
  CharacterMap& fMap;
  const std::unique_ptr<HList> fList = std::make_unique<HList>();
  PStr<63> fDocumentName = GetIndexedString(fTexts.title);
};

}  // namespace

bool RunAsciiMapDialog(MapUse use, CharacterMap& map) {
  CharacterMap changed = map;
  if (!AsciiMapDialog(kTextsOfUse[static_cast<size_t>(use)], changed).DoModal()) return false;
  map = changed;
  return true;
}

}  // namespace zv
