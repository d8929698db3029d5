/*
 * Keeps three lists of a dialog in step with a code page model. Show takes the model and fills all
 * of them; until then a hit changes nothing. TakeHit changes the model and notes the code in
 * fChanged, and its caller has to call Show again, which selects that code and forgets it. Another
 * selection among the codes renews only the characters.
 */
#include "design/intl/double_codes.h"

#include <algorithm>
#include <utility>

namespace zv {

DoubleCodes::DoubleCodes(DialogContext& dialog, const Objects& objects)
    : fDialog(dialog),
      fObjects(objects),
      fCodes(dialog, objects.codes),
      fCharacters(dialog, objects.characters),
      fTrash(dialog, objects.trash) {}

void DoubleCodes::Show(CodePageModel* model) {
  fModel = model;
  fCodes.Clear();
  if (model)
    for (const uint16_t code : model->GetNonUniqueCodes()) fCodes.Add(code, ToHex(code));
  // The exchange empties fChanged; otherwise TakeHit would report a change after each later click.
  if (const std::optional<int32_t> code = std::exchange(fChanged, {})) fCodes.Select(*code);
  fCodes.Show();
  ShowTrash();
  // Comes after the codes, whose selection it reads.
  ShowCharacters();
}

void DoubleCodes::ShowTrash() {
  fTrash.Clear();
  const std::string pairs = fModel ? std::string(ByteView(fModel->GetTrashText())) : std::string();
  // The text is a row of numbers with semicolons between them, taken in twos: A;B;C;D gives the
  // pairs A, B and C, D. The last one needs no semicolon.
  for (std::string_view rest = pairs; !rest.empty();) {
    const auto next = [&rest] {
      const size_t end = std::min(rest.find(';'), rest.size());
      const uint32_t number = NumberOf(rest.substr(0, end));
      rest.remove_prefix(std::min(end + 1, rest.size()));
      return number;
    };
    // The first number is the character and the second the code; the declaration calls next in
    // this order.
    const uint32_t character = next(), code = next();
    // The row's number holds both: character 20AC and code 80 (hex) make 20AC0080. TakeHit takes
    // it apart again.
    fTrash.Add(static_cast<int32_t>(character << 16 | code),
               ToHex(character) + "  " + InProgramSet(static_cast<UniChar>(character)) + "  " +
                   ToHex(code));
  }
  fTrash.Show();
}

void DoubleCodes::ShowCharacters() {
  const std::optional<int32_t> code = fCodes.Selected();
  fCharacters.Clear();
  size_t count = 0;
  if (fModel && code)
    for (const UniChar character : fModel->GetValues(static_cast<uint16_t>(*code))) {
      fCharacters.Add(character, ToHex(character) + "  " + InProgramSet(character));
      ++count;
    }
  fCharacters.Show();
  // A code with a single character has nothing to put first, and mustn't lose its only one.
  for (const char* button : {fObjects.throwButton, fObjects.firstButton})
    EnableDialogVariableObjects(fDialog, button, count > 1);
}

void DoubleCodes::SelectionChanged(PView list) {
  if (DialogNameEquals(list, fObjects.codes)) ShowCharacters();
}

bool DoubleCodes::TakeHit(PView object) {
  const auto code = fCodes.Selected(), character = fCharacters.Selected(), pair = fTrash.Selected();
  if (!fModel) return false;
  if (DialogNameEquals(object, fObjects.throwButton) && code && character) {
    fModel->Trash(static_cast<UniChar>(*character), static_cast<uint16_t>(*code));
    fChanged = code;
  } else if (DialogNameEquals(object, fObjects.firstButton) && code && character) {
    fModel->PutFirst(static_cast<UniChar>(*character), static_cast<uint16_t>(*code));
    fChanged = code;
  } else if (DialogNameEquals(object, fObjects.takeButton) && pair) {
    // Unsigned, because characters from 8000 (hex) on make the row's number negative. The upper
    // half is the character, the lower one the code.
    const auto both = static_cast<uint32_t>(*pair);
    fModel->Restore(static_cast<UniChar>(both >> 16), static_cast<uint16_t>(both));
    fChanged = static_cast<uint16_t>(both);
  }
  return fChanged.has_value();
}

}  // namespace zv
