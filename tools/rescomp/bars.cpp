/*
 * Compiles the text of one dock into resources. Controls are added as they are met, each bar
 * behind its controls, and the dock's own record last, with the names and keys of commands that
 * were gathered on the way. A control's record starts as zeros and is filled by the options in its
 * form's table. The item list belongs to one bar at a time, while commands, keys and the count of
 * controls run through the whole dock.
 */
#include "tools/rescomp/bars.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <vector>

#include "platform/base/bytes.h"
#include "tools/rescomp/bar_records.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

// What the lines of all bars of a dock make beside their controls.
class DockCompiler {
 public:
  DockCompiler(Source& source, Collection& collection)
      : fSource(source), fCollection(collection), fPlace(source.Place()) {
    fId = int16_t(source.TakeInteger(1, INT16_MAX));
  }

  void Compile() {
    int16_t menus = 0, status = 0;
    std::vector<int16_t> bars;
    fSource.Expect("{");
    while (!fSource.TakeIf("}")) {
      if (fSource.TakeIf("command")) {  // that no control stands for
        const int32_t command = TakeCommand();
        if (fSource.TakeIf("key")) fKeys[command] = TakeKey();
        continue;
      }
      // The position in this list picks the kind of bar, here and in the tests below.
      const int word = fSource.TakeWordOf({"menus", "bar", "status"});
      const int16_t bar = TakeBar(word == 0   ? BarKind::kMenus
                                  : word == 1 ? BarKind::kTools
                                              : BarKind::kStatus);
      // Bar ids start at 1, so 0 is free to mean that there is no such bar yet.
      if (word == 1)
        bars.push_back(bar);
      else if ((word == 0 ? menus : status) != 0)
        fSource.Fail("there is one such bar already");
      else
        (word == 0 ? menus : status) = bar;
    }
    // The menu bar and the status bar come first, 0 for none, then the count and ids of the other
    // bars in the order of the text.
    ByteWriter dock;
    dock.U16(uint16_t(menus));
    dock.U16(uint16_t(status));
    dock.U16(uint16_t(bars.size()));
    for (const int16_t bar : bars) dock.U16(uint16_t(bar));
    Add("XDOK"_4, fId, dock);
    AddCommands();
    AddKeys();
  }

 private:
  enum class BarKind { kMenus, kTools, kStatus };

  void Add(ResType type, int16_t id, const ByteWriter& data) {
    fCollection.Add({type, 0, 0, {}, std::string(data.View())}, id, fPlace);
  }
  void AddCommands() {
    if (fCommands.empty()) return;
    ByteWriter list;
    list.U16(uint16_t(fCommands.size()));
    // The map sorts by command number, so the order of the text doesn't show in the resource.
    for (const auto& [command, name] : fCommands) {
      list.U32(uint32_t(command));
      list.PStringSlot(name, kNameSlot);
    }
    Add("XCOM"_4, fId, list);
  }
  void AddKeys() {
    if (fKeys.empty()) return;
    ByteWriter list;
    list.U16(uint16_t(fKeys.size()));
    for (const auto& [command, key] : fKeys) {
      list.U32(uint32_t(command));
      list.U8(key.key);
      list.U8(key.flags);
    }
    Add("XKEY"_4, fId, list);
  }

  int16_t TakeBar(BarKind kind) {
    BarHead head;
    const auto id = int16_t(fSource.TakeInteger(1, INT16_MAX));
    if (kind != BarKind::kStatus) {
      if (!fSource.AtText()) fSource.Fail("a bar needs a name, by which users find it");
      head.name = fSource.TakeText(31);
      head.side = uint8_t(fSource.TakeWordOf({"floating", "left", "top", "right", "bottom"}));
    }
    while (!fSource.At("{")) {
      if (fSource.TakeIf("at")) {
        head.along = int32_t(fSource.TakeInteger(0, INT16_MAX));
        head.across = int32_t(fSource.TakeInteger(0, INT16_MAX));
      } else {
        // The words must stand in the order of kBarFlags, since the position of the word is the
        // index of the flag.
        head.flags |= kBarFlags[fSource.TakeWordOf({"hidden", "grip", "wide", "close"})].bit;
      }
    }
    // The record says "shown", the text "hidden": "grip" alone is 0x20 and becomes 0xA0, "hidden
    // grip" is 0xA0 and becomes 0x20.
    head.flags ^= kBarShown;  // "hidden" has set it
    // Items gather in members, so each bar has to start them afresh.
    fItems = ByteWriter();
    fItemCount = 0;
    fSource.Expect("{");
    while (!fSource.TakeIf("}")) TakeItem();
    // The count stands in front of the items, so the bar is put together only after its last item.
    ByteWriter bar;
    head.Write(bar, kind == BarKind::kMenus);
    bar.U16(uint16_t(fItemCount));
    bar.Bytes(fItems.View());
    Add(kind == BarKind::kMenus ? "XMBA"_4 : "XBAR"_4, id, bar);
    return id;
  }

  void AddItem(ResType kind, int16_t id) {
    fItems.U32(kind);
    fItems.U16(uint16_t(id));
    ++fItemCount;
    // Any item ends the state after a group, so a button may follow again once something else
    // stands between.
    fWasGroup = false;
  }

  void TakeItem() {
    // Words are tried in turn: plain items, which have id 0, then custom ones, groups and the
    // controls of the table.
    for (const PlainItem& plain : kPlainItems)
      if (fSource.TakeIf(plain.word)) return AddItem(plain.kind, 0);
    if (fSource.TakeIf("custom")) {
      const ResType kind = fSource.TakeCode();
      return AddItem(kind, int16_t(fSource.TakeInteger(0, INT16_MAX)));
    }
    if (fSource.TakeIf("group")) return TakeGroup();
    for (const ControlForm& form : kControls)
      if (fSource.TakeIf(form.word)) return TakeControl(form);
    fSource.Fail("there is no such control: " + fSource.Peek().text);
  }

  // Buttons that exclude each other.
  void TakeGroup() {
    const int32_t command = TakeCommand();
    // A group has no record: its item carries the command where others carry an id.
    AddItem("XGRP"_4, int16_t(command));
    fSource.Expect("{");
    while (!fSource.TakeIf("}")) {
      fSource.Expect("button");
      TakeControl(kControls[0]);
    }
    // Set only after the buttons, as AddItem clears it for each of them.
    fWasGroup = true;
  }

  // With its name, if it gets one here.
  int32_t TakeCommand() {
    const auto command = int32_t(fSource.TakeInteger(0, INT16_MAX));
    // The name is kept for the whole dock; a later one for the same command replaces it.
    if (fSource.AtText()) fCommands[command] = fSource.TakeText(31);
    return command;
  }

  // cmd+shift+B
  BarKey TakeKey() {
    // Modifiers are taken in the order of the table only. In "shift+cmd+B" the loop has passed
    // "cmd" by then, so "cmd" is taken for the key and fails.
    BarKey key{.flags = kAllModifiersCount};
    for (const BarModifier& modifier : kBarModifiers)
      if (fSource.TakeIf(modifier.word)) {
        key.flags |= modifier.bit;
        fSource.Expect("+");
      }
    const Token token = fSource.Take();
    // A single F is the letter; F5 gives 5 and is stored as 158 - 1 + 5 = 162.
    const int number = token.text.size() > 1 && token.text[0] == 'F' ? atoi(&token.text[1]) : 0;
    if (token.text.size() == 1)
      key.key = uint8_t(token.text[0]);
    else if (number >= 1 && number <= kFunctionKeys)
      key.key = uint8_t(kFirstFunctionKey - 1 + number);
    else
      fSource.Fail("there is no such key: " + token.text);
    return key;
  }

  void TakeControl(const ControlForm& form) {
    // The record marks no end of a group, so a button right behind one couldn't be told from its
    // members.
    if (fWasGroup && form.type == "XBUT"_4)
      fSource.Fail("this button would join the group: put a gap before it");
    std::string data(form.size, '\0');
    const int32_t command = form.isLight ? 0 : TakeCommand();
    // A light takes no command from the text but has a fixed one, and its title follows the word
    // directly.
    SetNumber(data, 0, 4, form.isLight ? kCapsLock : command);
    // Stands before the options, so that "height" can replace the usual value.
    SetNumber(data, kHeightAt, 4, form.height);
    if (form.isLight) SetText(data, form.titleAt, fSource.TakeText(31));
    std::optional<BarKey> key;
    for (;;) {
      // The predicate takes the word from the source when it matches, and the search stops there,
      // so each round takes one option at most.
      const auto option = std::ranges::find_if(
          form.options, [this](const ControlOption& each) { return fSource.TakeIf(each.word); });
      if (option != form.options.end())
        TakeOption(*option, data);
      else if (fSource.TakeIf("key"))
        key = TakeKey();
      else
        break;
    }
    // Waits until all options are read, since "toggles" may stand behind "key".
    if (key) {
      const bool toggles = form.type == "XBUT"_4 && (data[kButtonFlagsAt] & kButtonToggles);
      if (toggles) key->flags |= kKeyToggles;
      fKeys[command] = *key;
    }
    // None of the words for a kind was given.
    if (form.type == "XMBU"_4 && GetNumber(data, kMenuKindAt, 4) == 0)
      SetNumber(data, kMenuKindAt, 4, "TEXT"_4);
    if (form.entries != Entries::kNone && fSource.TakeIf("{")) TakeEntries(form, data);
    // Ids count up from the dock's own in the order of the text, across all bars and types: in
    // dock 14900 the first control gets 14900, the next 14901. Moving a control therefore
    // renumbers those behind it.
    const int16_t id = int16_t(fId + fControls++);
    fCollection.Add({form.type, 0, 0, {}, data}, id, fPlace);
    AddItem(form.kind, id);
  }

  void TakeOption(const ControlOption& option, std::string& data) {
    switch (option.how) {
      // A field of one byte takes up to 255, a wider one up to 32767.
      case ControlOption::kNumber:
        SetNumber(data, option.at, option.size,
                  fSource.TakeInteger(0, option.size == 1 ? UINT8_MAX : INT16_MAX));
        break;
      case ControlOption::kWord:
        // Keeps what earlier words have set in the same field: "toggles small" gives 0x40 | 0x20 =
        // 0x60.
        SetNumber(data, option.at, option.size,
                  GetNumber(data, option.at, option.size) | option.value);
        break;
      case ControlOption::kText: SetText(data, option.at, fSource.TakeText(31)); break;
    }
  }

  void TakeEntries(const ControlForm& form, std::string& data) {
    int count = 0;
    ByteWriter entries;
    for (; !fSource.TakeIf("}"); ++count) {
      if (form.entries == Entries::kTexts) {
        entries.PStringSlot(TakeChoice(), kChoiceSlot);
      } else {
        entries.U16(uint16_t(fSource.TakeInt16()));
        entries.U16(uint16_t(fSource.TakeInt16()));
      }
    }
    // The count lies inside the fixed part of the record, the entries behind it; empty braces give
    // 0.
    SetNumber(data, form.countAt, 2, count);
    data += entries.View();
  }

  // Here texts that follow each other are choices of their own.
  std::string TakeChoice() {
    if (!fSource.AtText()) fSource.Fail("expected a text in double quotes");
    std::string choice = fSource.Take().text;
    // The slot holds the length byte too, which leaves 65 characters.
    if (choice.size() >= kChoiceSlot)
      fSource.Fail("the text is longer than " + std::to_string(kChoiceSlot - 1));
    return choice;
  }

  Source& fSource;
  Collection& fCollection;
  const SourcePlace fPlace;
  int16_t fId;
  int fControls = 0, fItemCount = 0;
  bool fWasGroup = false;
  ByteWriter fItems;
  std::map<int32_t, std::string> fCommands;
  std::map<int32_t, BarKey> fKeys;
};

}  // namespace

void CompileDock(Source& source, Collection& collection) {
  DockCompiler(source, collection).Compile();
}

}  // namespace zv
