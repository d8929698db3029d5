/*
 * Drives dialogs through their whole life with a host that is played by PlayHost. A test queues
 * passes, and each run of the dialog loop takes one from gForms and hears from it which object was
 * hit and whether the dialog ended. Probe logs the calls it gets into the same text as the host
 * logs its own, so one comparison checks the order of both. The fixture empties gForms before each
 * test, since contexts, variables and log are shared.
 */
#include "toolbox/controls/dialogs/dialog.h"

#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <map>
#include <string>

#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/core/array_kinds.h"

namespace zv {
namespace {

// Plays the application's forms: a dialog has variables, and each pass ends as the test says.
struct Pass {
  std::string hit;
  bool ended = false, cancelled = false;
  // runs inside the pass, before its result is filled in
  std::function<void()> during;
};
struct {
  std::string log;
  std::map<intptr_t, intptr_t> keys;  // by context
  std::map<std::string, int32_t> numbers;
  std::deque<Pass> passes;
  bool canOpen = true;
  ModelessEventCallback modeless = nullptr;
  FormEventCallback events = nullptr;
  std::vector<ZvCriterion> sorted;
} gForms;

// Plays one turn of the dialog loop. The callback for form events is noted first, so that during
// can already send events through it.
void PlayPass(HostCallBlock& call) {
  gForms.events = reinterpret_cast<FormEventCallback>(call.long2);
  if (gForms.passes.empty()) {
    // With no passes left the dialog is ended as cancelled, so a test that queues too few can't
    // loop for ever.
    call.flag2 = call.flag1 = 1;
    return;
  }
  const Pass pass = gForms.passes.front();
  // Taken out of the queue before during runs, on a copy that stays valid whatever happens to the
  // queue.
  gForms.passes.pop_front();
  if (pass.during) pass.during();
  PBuffer(call.name, 81).Assign(pass.hit);
  call.flag2 = pass.ended;
  call.flag1 = pass.cancelled;
  call.shortArg3 = !pass.hit.empty();
  call.long5 = 1;
}

void PlayHost(int16_t selector, HostCallBlock* block) {
  HostCallBlock& call = *block;
  call.error = 0;
  const std::string name(reinterpret_cast<const char*>(call.name));
  switch (selector < 0 ? -selector : selector) {
    case kZvNewDialog:
    // Contexts are numbered by the keys stored so far. The first dialog of a test gets 100, the
    // number that the tests hand to the callbacks.
    case kZvNewProcessDialog: call.long1 = 100 + std::ssize(gForms.keys); break;
    case kZvSetDialogKey: gForms.keys[call.long1] = call.long2; break;
    case kZvDialogKey: call.long2 = gForms.keys[call.long1]; break;
    case kZvOpenDialog:
      gForms.log += "open:" + std::string(reinterpret_cast<const char*>(call.text)) + " ";
      // A context of 0 tells the dialog that its form couldn't be opened.
      if (!gForms.canOpen) call.long1 = 0;
      break;
    case kZvRunDialog:
    case kZvDialogEvent: PlayPass(call); break;
    case kZvDialogPage: call.long2 = 1; break;
    case kZvCloseDialog:
    case kZvSaveAndCloseDialog: gForms.log += "close "; break;
    case kZvDisposeDialog: gForms.log += "dispose "; break;
    case kZvDisposeList: gForms.log += "list:" + name + " "; break;
    case kZvHoldUpdates: gForms.log += "{ "; break;
    case kZvShowUpdates: gForms.log += "} "; break;
    case kZvMakeModeless:
      gForms.modeless = reinterpret_cast<ModelessEventCallback>(call.long2);
      break;
    case kZvSetLong: gForms.numbers[name] = static_cast<int32_t>(call.long5); break;
    case kZvGetLong: call.long5 = gForms.numbers[name]; break;
    case kZvSortDialogArrays: {
      const auto& criteria = reinterpret_cast<ZvCriteriaBlock&>(call);
      // Copied, because the criteria can only be relied on during the call.
      gForms.sorted.assign(criteria.criteria, criteria.criteria + criteria.count);
      break;
    }
    default: break;
  }
}

class Probe final : public VDialZv {
 public:
  // The flag belongs to the test and outlives the dialog, which can't be asked any more once it
  // has deleted itself.
  explicit Probe(bool* isAlive = nullptr) : VDialZv(nullptr, "probe"), fIsAlive(isAlive) {
    if (fIsAlive) *fIsAlive = true;
  }
  ~Probe() override {
    if (fIsAlive) *fIsAlive = false;
  }
  bool inits = true, loads = true, takesAccept = true;
  std::function<void()> onHit;

 private:
  static void Log(const std::string& what) { gForms.log += what + " "; }
  static std::string Bytes(const VString& text) {
    return std::string(ByteView(text).operator std::string_view());
  }
  bool Init() override { return inits; }
  bool Loaded() override { return loads; }
  void Closing() override { Log("closing"); }
  void Accepted() override { Log("accepted"); }
  bool DoAccept(const VString&, int16_t) override { return takesAccept; }
  void ObjectHit(const VString& object, int16_t) override {
    Log((IsDataChange() ? "data:" : "hit:") + Bytes(object));
    // Two changes in one hit must share a single "{ }" in the log. The brace comes behind the
    // "hit:" entry, so updates are held from the first change on.
    SetLongByName("a", 1);
    SetLongByName("b", 2);
    if (onHit) onHit();
  }
  void EditCommandSelected(EditCommand command) override { Log("edit" + std::to_string(command)); }
  void MenuItemSelected(int16_t menu, int16_t item) override {
    Log("menu" + std::to_string(menu) + "," + std::to_string(item));
  }
  bool* fIsAlive;
};

class DialogTest : public testing::Test {
 protected:
  void SetUp() override {
    gForms = {};
    ToolboxInit(PlayHost);
  }
  void TearDown() override { ToolboxShutdown(); }
};

TEST_F(DialogTest, RunsUntilItEnds) {
  Probe dialog;
  // "+++" is a hit that the dialog keeps to itself, which is why the log has no entry for it. Only
  // an end without cancelling leads to Accepted and to true.
  gForms.passes = {{"bList"}, {"+++"}, {"bOK", true, false}};
  EXPECT_TRUE(dialog.Open());
  EXPECT_EQ(gForms.log, "open:probe hit:bList { } hit:bOK { } accepted closing close ");
  EXPECT_FALSE(dialog.IsOpen());

  gForms.log.clear();
  gForms.passes = {{"bCancel", true, true}};
  EXPECT_FALSE(dialog.Open());
  EXPECT_EQ(gForms.log, "open:probe hit:bCancel { } closing close ");
}

TEST_F(DialogTest, EndsByItself) {
  Probe dialog;
  dialog.takesAccept = false;
  int hits = 0;
  dialog.onHit = [&] {
    // DoAccept refuses the first bOK, so the dialog goes on although the pass had ended it.
    // Accept, called during the second hit, ends it in spite of that and Open returns true. The
    // third pass stays in the queue.
    if (++hits == 2) dialog.Accept();
  };
  gForms.passes = {{"bOK", true, false}, {"bOK", true, false}, {"never"}};
  EXPECT_TRUE(dialog.Open());
  EXPECT_EQ(gForms.passes.size(), 1u);
}

TEST_F(DialogTest, DoesNotOpenWhenItMayNot) {
  Probe dialog;
  dialog.inits = false;
  EXPECT_FALSE(dialog.Open());
  // The log shows how far each attempt got. If Init refuses, no form is opened; if Loaded refuses,
  // the open form is closed again; if the form can't open, there is nothing to close. Closing is
  // called in all three.
  EXPECT_EQ(gForms.log, "closing ");
  gForms.log.clear();
  dialog.inits = true;
  dialog.loads = false;
  EXPECT_FALSE(dialog.Open());
  EXPECT_EQ(gForms.log, "open:probe closing close ");
  gForms.log.clear();
  gForms.canOpen = false;
  EXPECT_FALSE(dialog.Open());
  EXPECT_EQ(gForms.log, "open:probe closing ");

  gForms.log.clear();
  dialog.AddOwnedList("hNames");
  // After this failure the list is disposed of at once and Closing isn't called. The dialog isn't
  // deleted either, as it lives on the stack here.
  EXPECT_FALSE(dialog.OpenModeless());
  EXPECT_EQ(gForms.log, "open:probe list:hNames ");
}

TEST_F(DialogTest, ModelessDialogsDeleteThemselves) {
  bool isAlive = false;
  // Must come from new, because an open modeless dialog deletes itself when it ends. The pointer
  // is of no use after that.
  auto* dialog = new Probe(&isAlive);
  ASSERT_TRUE(dialog->OpenModeless());
  const EventRecord event;
  gForms.passes = {{"bApply"}, {"bClose", true, true}};
  // Each event given to the callback plays one pass. The first leaves the dialog open, the second
  // ends and deletes it, and the third finds no dialog for context 100 and reports the event as
  // not handled.
  EXPECT_TRUE(gForms.modeless(100, &event));
  EXPECT_TRUE(isAlive);
  EXPECT_TRUE(gForms.modeless(100, &event));
  EXPECT_FALSE(isAlive);
  EXPECT_FALSE(gForms.modeless(100, &event));
}

TEST_F(DialogTest, HearsFormEvents) {
  Probe dialog;
  const auto send = [](int32_t code, intptr_t message = 0) {
    EventRecord event;
    event.message = message;
    gForms.events(100, &event, "vName"_p, code);
  };
  gForms.passes = {{"", false, false,
                    [&] {
                      // Drops the entry for opening, so that the log starts with the events.
                      gForms.log.clear();
                      // Code 20 reports a change of data and reaches ObjectHit with IsDataChange
                      // set. Code 18 carries a menu and an item packed into the message: item 4 of
                      // menu 262 arrives as an edit command, its item 2 leads to no call, and
                      // other menus go to MenuItemSelected. Code 99 is ignored.
                      send(20);
                      send(18, PackPair(262, 4));
                      send(18, PackPair(262, 2));
                      send(18, PackPair(500, 2));
                      send(99);
                    }},
                   {"", true, true}};
  dialog.Open();
  EXPECT_EQ(gForms.log, "data:vName { } edit4 menu500,2 closing close ");
}

TEST_F(DialogTest, SortsArraysTogether) {
  Probe dialog;
  dialog.SortArraysByName(true, {"tNames", "a name of more than thirty-one characters", "tPorts"});
  ASSERT_EQ(gForms.sorted.size(), 3u);
  // Only the first array carries the order to sort by; the others have 0 and are moved along with
  // it.
  EXPECT_EQ(gForms.sorted[0].op, 5);
  EXPECT_EQ(gForms.sorted[1].op, 0);
  // Names are cut to 31 characters, which here ends with the space behind "thirty-one".
  EXPECT_EQ(PView(gForms.sorted[1].value), "a name of more than thirty-one ");
  EXPECT_EQ(PView(gForms.sorted[2].value), "tPorts");
}

}  // namespace
}  // namespace zv
