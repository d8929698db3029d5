/*
 * Loads three sample modules the way a host would and drives each through its single entry point.
 * The plug-in gets numbered commands and calls back into a small host, the network module works on
 * blocks that it finishes later during idle calls, and the password module fills a block per call.
 * Results are compared with fixed texts and numbers.
 */
#include <cstring>

#include "platform/base/memory.h"
#include "platform/draw/draw_test.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"
#include "tests/modules/module_fixture.h"
#include "tests/support/test_places.h"
#include "zvnet.h"
#include "zvpassword.h"
#include "zvplugin.h"

namespace zv {
namespace {

// The main function of a module that is a single file.
template <class Entry>
Entry MainOf(const std::string& name) {
  // The path becomes a reference, then a file spec, and only from that can the fragment be loaded,
  // which yields the address of its main function.
  FSRef ref;
  FSSpec spec;
  FragmentConnection connection;
  void* main = nullptr;
  EXPECT_EQ(FSPathMakeRef(TestModuleFolder() + "/" + name, &ref), 0);
  EXPECT_EQ(FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec), 0);
  EXPECT_EQ(GetDiskFragment(spec, &connection, &main, nullptr), 0);
  EXPECT_EQ(CloseConnection(&connection), 0);  // the code stays
  return reinterpret_cast<Entry>(main);
}

TEST(SamplePlugIn, AnswersItsCommands) {
  const LoadedBundle bundle(TestModuleFolder() + "/SamplePlug.bundle");
  const ZvPluginEntry entry = bundle.Find<void(int32_t, void*, intptr_t*, void*)>("QuillPack");
  intptr_t data = 0;
  int32_t answer = -1;
  ZvInitBlock start = {};
  start.blockVersion = 2;
  start.host = [](int16_t selector, HostCallBlock* block) {
    if (selector == -9) block->long1 = 7;
    if (selector != -11) return;
    block->long1 = block->shortArg1 + block->long4;
    block->text[1] = 'A';
  };
  entry(kZvInitialise, &start, &data, &answer);
  EXPECT_EQ(answer, kZvWantsMemoryShort);
  EXPECT_EQ(start.interfaceVersion, 1616);

  int32_t a = 40, b = 2;
  void* numbers[] = {&a, &b};
  // Starts at 2 to show that the result is replaced and not added to: 40 + 2 is 42, not 44.
  int64_t sum = 2;
  entry(1, numbers, &data, &sum);
  EXPECT_EQ(sum, 42);

  ZvText text = {3, NewHandle(3)}, upper = {};
  std::memcpy(*text.characters, "abc", 3);
  void* texts[] = {&text};
  entry(2, texts, &data, &upper);
  EXPECT_EQ(std::string(*upper.characters, static_cast<size_t>(upper.length)), "ABC");
  DisposeHandle(text.characters);
  // The plug-in made this handle, but the caller has to dispose of it.
  DisposeHandle(upper.characters);

  // The plug-in turns the words into fields, calls the host and writes back those that changed: -2
  // + 900 = 898 in long1, and 'a b' becomes 'A b'. The word without a value is dropped. The
  // selector is given as 11 but reaches the host as -11.
  constexpr std::string_view kRequest = "shortArg1=-2 text='a b' long4=900 nonsense";
  int32_t selector = 11;
  ZvText request = {kRequest.size(), NewHandleOf(kRequest.data(), kRequest.size())}, changed = {};
  void* asked[] = {&selector, &request};
  entry(4, asked, &data, &changed);
  EXPECT_EQ(std::string(*changed.characters, static_cast<size_t>(changed.length)),
            "text='A b' long1=898");
  DisposeHandle(request.characters);
  DisposeHandle(changed.characters);

  // The process number travels in the pointer itself, so it must not be followed.
  entry(kZvProcessStarts, reinterpret_cast<void*>(intptr_t{5}), &data, &answer);
  EXPECT_STREQ(bundle.Find<const char*()>("SampleLog")(), "start 2\ntables 7\nprocess starts 5\n");
}

TEST(SampleNetwork, SendsEverythingBack) {
  const auto entry = MainOf<ZvNetEntry>("SampleNet.zvnet");
  // Sets the selector, runs the module and returns the result the block has at that moment, which
  // may still be pending.
  const auto call = [entry](int32_t selector, NetworkCallBlock* block) {
    block->selector = selector;
    entry(block);
    return block->result;
  };
  NetworkCallBlock idle = {}, connect = {}, send = {}, receive = {};
  EXPECT_EQ(call(kZvNetRegister, &idle), 0);
  EXPECT_EQ(idle.optionValue, 40);
  // The module keeps hold of the block and writes the result during a later idle call, so a block
  // must stay alive until it is no longer pending.
  EXPECT_EQ(call(kZvNetConnect, &connect), kZvNetPending);
  call(kZvNetIdle, &idle);
  ASSERT_EQ(connect.result, 0);

  char out[] = "hello", in[5];
  send.session = receive.session = connect.session;
  send.data = out;
  send.length = receive.length = 5;
  receive.data = in;
  // Receiving is asked for before anything is sent, so an idle call can't complete it. After the
  // send, two idle calls are enough to bring the five bytes back.
  call(kZvNetReceive, &receive);
  call(kZvNetIdle, &idle);
  EXPECT_EQ(receive.result, kZvNetPending);  // nothing was sent yet
  call(kZvNetSend, &send);
  call(kZvNetIdle, &idle);
  call(kZvNetIdle, &idle);
  ASSERT_EQ(receive.result, 0);
  EXPECT_EQ(std::string(in, 5), "hello");
  EXPECT_EQ(call(kZvNetCloseSession, &send), 0);
}

TEST(SamplePasswordModule, GivesThreeMessages) {
  const auto entry = MainOf<KeywardenEntry>("Keywarden.ppc");
  KeywardenBlock block = {};
  std::string messages;
  for (int16_t selector : {101, 103, 105, 105, 105}) {
    // The block is cleared before every call, so the module itself has to remember which message
    // comes next. Selector 105 is asked three times, and all output together must be "ABC".
    block = {};
    block.selector = selector;
    EXPECT_EQ(entry(&block), 0);
    EXPECT_EQ(block.version, selector == kKeywardenOpen ? 3 : 0);
    messages.append(static_cast<const char*>(block.outData), static_cast<size_t>(block.outLength));
  }
  EXPECT_EQ(messages, "ABC");
}

}  // namespace
}  // namespace zv
