/*
 * Writes the docks of a resource file back as source text, and keeps a text only if compiling it
 * gives the same resources again. DockText does its work in the constructor: it loads the names
 * and keys of commands, then writes bar after bar. Each name or key is removed from its map once
 * written, so it appears once, and names left over become "command" lines. Tells then compiles the
 * text and compares; a dock that fails is left out, and its resources aren't marked as told.
 */
#include <algorithm>
#include <map>
#include <optional>

#include "tools/rescomp/bar_records.h"
#include "tools/rescomp/bars.h"
#include "tools/rescomp/compiler.h"
#include "tools/rescomp/dump.h"

namespace zv {
namespace {

class DockText {
 public:
  DockText(const ResFile& file, const Resource& dock) : fFile(file) {
    // Has to come before the first bar, whose controls look their names and keys up in these maps.
    ReadCommands(dock.id);
    fText = "dock " + std::to_string(dock.id) + " {\n";
    ByteReader bars(dock.data);
    const int16_t menus = bars.S16(), status = bars.S16();
    // The compiler numbers controls in the order of the text, so the order of bars written here
    // decides which ids come out when the text is checked.
    if (menus != 0) AddBar("menus", "XMBA"_4, menus);
    // Ok() ends the loop if the count promises more than the data holds.
    for (int count = bars.S16(); count > 0 && bars.Ok(); --count)
      AddBar("bar", "XBAR"_4, bars.S16());
    if (status != 0) AddBar("status", "XBAR"_4, status);
    // Ends because AddCommand removes the name it writes. The number is then taken from
    // fLastCommand, as the entry is gone.
    while (!fNames.empty()) {
      fText += "  command";
      AddCommand(fNames.begin()->first);
      AddKey(fLastCommand);
      fText += '\n';
    }
    fText += "}\n";
  }
  const std::string& Get() const { return fText; }

 private:
  void ReadCommands(int16_t dock) {
    if (const Resource* commands = fFile.Find("XCOM"_4, dock)) {
      ByteReader reader(commands->data);
      for (int count = reader.S16(); count > 0 && reader.Ok(); --count) {
        const int32_t command = reader.S32();
        fNames[command] = reader.PStringSlot(kNameSlot);
      }
    }
    if (const Resource* keys = fFile.Find("XKEY"_4, dock)) {
      ByteReader reader(keys->data);
      for (int count = reader.S16(); count > 0 && reader.Ok(); --count) {
        const int32_t command = reader.S32();
        // Braces evaluate from left to right, so the key is read before its flags.
        fKeys[command] = {reader.U8(), reader.U8()};
      }
    }
  }

  void AddNumber(int64_t number) { fText += ' ' + std::to_string(number); }
  void AddWord(std::string_view word) { (fText += ' ') += word; }

  void AddBar(std::string_view word, ResType type, int16_t id) {
    const Resource* bar = fFile.Find(type, id);
    if (!bar) return;
    const bool hasMenus = type == "XMBA"_4;
    ByteReader reader(bar->data);
    const BarHead head = BarHead::Read(reader, hasMenus);
    (fText += "  ") += word;
    AddNumber(id);
    if (word != "status") {
      fText += ' ' + Quoted(head.name);
      // A side beyond the table is written as the last one, "bottom"; the comparison in Tells then
      // finds the difference.
      AddWord(kBarSides[std::min<size_t>(head.side, std::size(kBarSides) - 1)]);
    }
    if (head.along != BarHead::kNoPlace) {
      AddWord("at");
      AddNumber(head.along);
      AddNumber(head.across);
    }
    // Turns "shown" into "hidden": 0xA0 becomes 0x20, which writes "grip" only.
    const uint8_t flags = head.flags ^ kBarShown;
    for (const BarFlag& flag : kBarFlags) {
      // Both words have bit 0x10. A bar with menus skips "wide" and the others skip "close", so
      // one word at most is written for it.
      const bool isOther = flag.word == (hasMenus ? "wide" : "close");
      if ((flags & flag.bit) && !isOther) AddWord(flag.word);
    }
    fText += " {\n";
    for (int count = reader.S16(); count > 0 && reader.Ok(); --count) {
      // Read in a statement of its own, because the arguments of a call have no fixed order.
      const ResType kind = reader.U32();
      AddItem(kind, reader.S16());
    }
    // A group may last to the end of the bar, where no further item closes it.
    EndGroup();
    fText += "  }\n";
  }

  void EndGroup() {
    if (fIsInGroup) fText += "    }\n";
    fIsInGroup = false;
  }

  void AddItem(ResType kind, int16_t id) {
    // The items don't say where a group ends: it lasts as long as buttons follow, and any other
    // kind closes its brace first.
    if (kind != "XBUT"_4) EndGroup();
    fText += "   ";
    const auto plain = std::ranges::find(kPlainItems, kind, &PlainItem::kind);
    const auto form = std::ranges::find(kControls, kind, &ControlForm::kind);
    if (plain != std::end(kPlainItems)) {
      AddWord(plain->word);
    } else if (kind == "XGRP"_4) {
      AddWord("group");
      // The id of a group's item is its command.
      AddCommand(id);
      AddWord("{");
      fIsInGroup = true;
    } else if (form != kControls.end()) {
      if (const Resource* control = fFile.Find(form->type, id)) AddControl(*form, control->data);
    } else {
      AddWord("custom");
      std::string code;
      // Takes the high byte first, which gives the four characters in their usual order.
      for (int shift = 24; shift >= 0; shift -= 8) code += char(kind >> shift);
      AddWord(Quoted(code, '\''));
      AddNumber(id);
    }
    fText += '\n';
  }

  // With the name and the key, where it stands first.
  void AddCommand(int32_t command) {
    AddNumber(command);
    fLastCommand = command;
    const auto name = fNames.find(command);
    // Later uses of the command find no name and write the number only.
    if (name == fNames.end()) return;
    AddWord(Quoted(name->second));
    fNames.erase(name);
  }

  void AddKey(int32_t command) {
    const auto found = fKeys.find(command);
    if (found == fKeys.end()) return;
    const BarKey key = found->second;
    fKeys.erase(found);
    AddWord("key ");
    // Follows the order of the table, which TakeKey demands. Other bits of the flags aren't
    // written: the compiler sets kAllModifiersCount itself and finds kKeyToggles from the button.
    for (const BarModifier& modifier : kBarModifiers)
      if (key.flags & modifier.bit) (fText += modifier.word) += '+';
    // The reverse of TakeKey: 162 - 158 + 1 gives F5.
    if (key.key >= kFirstFunctionKey)
      fText += 'F' + std::to_string(key.key - kFirstFunctionKey + 1);
    else
      fText += char(key.key);
  }

  void AddControl(const ControlForm& form, std::string_view data) {
    AddWord(form.word);
    const auto command = int32_t(GetNumber(data, 0, 4));
    if (!form.isLight) AddCommand(command);
    // The title of a light isn't among its options, so it is written here, where the compiler
    // expects it.
    if (form.isLight) AddWord(Quoted(GetText(data, form.titleAt)));
    for (const ControlOption& option : form.options) AddOption(form, option, data);
    if (!form.isLight) AddKey(command);
    // Entries begin where the fixed part ends. They are read to the end of the data and not by the
    // stored count; the compiler counts them anew.
    if (form.entries == Entries::kNone || data.size() <= form.size) return;
    AddWord("{");
    ByteReader entries(data.substr(form.size));
    while (entries.Ok() && entries.Left() > 0) {
      if (form.entries == Entries::kTexts) {
        AddWord(Quoted(entries.PStringSlot(kChoiceSlot)));
      } else {
        AddNumber(entries.S16());
        AddNumber(entries.S16());
      }
    }
    AddWord("}");
  }

  void AddOption(const ControlForm& form, const ControlOption& option, std::string_view data) {
    const int64_t value = GetNumber(data, option.at, option.size);
    if (option.how == ControlOption::kText) {
      if (const std::string_view text = GetText(data, option.at); !text.empty()) {
        AddWord(option.word);
        AddWord(Quoted(text));
      }
    } else if (option.how == ControlOption::kNumber) {
      // What the compiler fills in by itself is left out: the form's usual height, and 0
      // elsewhere.
      const int64_t usual = option.at == kHeightAt ? form.height : 0;
      if (value == usual) return;
      AddWord(option.word);
      AddNumber(value);
    } else {
      // Words of one byte are flags that share it, so their bit is tested. Wider ones are whole
      // values: a bit test would find "integer" in 0xFFFE as well. A menu of kind "TEXT" matches
      // no word, and the compiler puts that kind in when none is given.
      const bool isSet = option.size == 1 ? (value & option.value) != 0 : value == option.value;
      if (isSet) AddWord(option.word);
    }
  }

  const ResFile& fFile;
  std::string fText;
  std::map<int32_t, std::string> fNames;
  std::map<int32_t, BarKey> fKeys;
  int32_t fLastCommand = 0;
  bool fIsInGroup = false;
};

// A text that makes other resources than there are would be a lie.
bool Tells(const std::string& text, const ResFile& file, std::set<const Resource*>& told) {
  Compiler compiler;
  try {
    compiler.AddSource("dock", text);
  } catch (const SourceError&) {
    return false;
  }
  // Collected apart from `told`, so that a dock that fails halfway leaves no mark there.
  std::set<const Resource*> same;
  for (const Resource& made : compiler.FinishProgram().resources) {
    const Resource* resource = file.Find(made.type, made.id);
    // The compiler gives these resources no name and no attributes, so a resource that has either
    // couldn't be made again from the text. One that an earlier dock has told already is refused
    // too.
    const bool isSame = resource && resource->data == made.data && resource->name.empty() &&
                        resource->attributes == 0 && !told.contains(resource);
    if (!isSame) return false;
    same.insert(resource);
  }
  told.merge(same);
  return true;
}

}  // namespace

std::string DumpDocks(const ResFile& file, std::set<const Resource*>& told) {
  std::string text;
  for (const Resource& resource : file.resources) {
    if (resource.type != "XDOK"_4) continue;
    const std::string dock = DockText(file, resource).Get();
    if (Tells(dock, file, told)) text += dock;
  }
  return text;
}

}  // namespace zv
