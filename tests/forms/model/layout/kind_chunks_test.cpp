/*
 * Reads stored object chunks, singly and as a whole form, and checks what comes of complete,
 * shortened and damaged bytes. StoredKind supplies the bytes and the lengths at which a chunk may
 * stop. Read turns a single chunk into an object, while FormOfEveryKind packs the kinds into one
 * form that Run loads and shows. The damage test first runs the form unchanged, since a base that
 * didn't load would make its damaged copies meaningless.
 */
#include <random>

#include "forms/model/layout/form_reader.h"
#include "forms/model/layout/layout_object.h"
#include "tests/forms/model/layout/stored_kinds.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

class KindChunksTest : public ControlTest {
 protected:
  // Null: the chunk is too short.
  static std::unique_ptr<LayoutObject> Read(int32_t id, std::string_view data, std::endian order) {
    ObjectStreamReadState state;
    state.isSwapped = order == std::endian::little;
    state.isProgramForm = true;
    ByteReader chunk(data, order);
    auto object = NewObjectForChunk(id);
    object->ReadObjectChunk(chunk, state);
    return chunk.Ok() ? std::move(object) : nullptr;
  }

  // One chunk of each stored kind comes before the first EndPage, and after it a group with the
  // display types 0 to 31. Odd types are bound to "texts" and even ones to "value", so type 5
  // meets an array and type 6 a number once the test has set both. The bytes are copied into the
  // string because the handle is released on return.
  static std::string FormOfEveryKind() {
    TestFormWriter writer;
    const auto add = [&](const StoredKind& kind) {
      writer.Chunk(kind.id, [&](ByteWriter& w) { w.Bytes(kind.Whole()); });
    };
    for (const StoredKind& kind : StoredKind::All()) add(kind);
    writer.EndPage();
    writer.Group("group", StoredKind::kBounds);
    for (int32_t type = 0; type < 32; ++type) {
      StoredKind variable("VAR "_4, std::endian::big);
      variable.Variable(type, type % 2 ? "texts" : "value");
      add(variable);
    }
    writer.EndGroup();
    writer.EndPage();
    const OwnedHandle whole = writer.Finish();
    return {*whole, static_cast<size_t>(GetHandleSize(whole.get()))};
  }

  // False: it was refused.
  bool Run(const std::string& stored) {
    // The context of the previous run goes before the form that it was shown with is replaced.
    context.reset();
    form = ReadFormFromIFF(OwnedHandle(NewHandleOf(stored.data(), stored.size())).get(), false);
    if (!form) return false;
    Show();
    return true;
  }
};

TEST_F(KindChunksTest, BothOrdersOfBytesGiveTheSameObject) {
  for (std::endian order : {std::endian::big, std::endian::little}) {
    for (const StoredKind& kind : StoredKind::All(order)) {
      SCOPED_TRACE(kind.id);
      const auto object = Read(kind.id, kind.Whole(), order);
      ASSERT_TRUE(object);
      EXPECT_EQ(object->bounds, StoredKind::kBounds);
      EXPECT_EQ(object->name, "it");
      EXPECT_EQ(std::tuple(object->look, object->lookVariant, object->resizeFlags, object->layer),
                std::tuple(6, 2, 5, 3));
      EXPECT_TRUE(object->isUserEditable && !object->isHidden);

      if (auto* text = dynamic_cast<StaticTextObject*>(object.get())) {
        EXPECT_EQ(text->text, "words");
        EXPECT_EQ(text->textLook.backColour, 0x405060);
      } else if (auto* field = dynamic_cast<FieldObject*>(object.get())) {
        EXPECT_EQ(field->fieldNumber, 258);
        // Stored as the words 0x10 and 0x20, the lower one first.
        EXPECT_EQ(field->eventMask, 0x2000000010u);
        // The upper half of the stored 0x23280002: 0x2328 is 9000.
        EXPECT_EQ(field->helpTip.stringList, 9000);
        EXPECT_TRUE(field->drag.autoDrag && !field->drag.autoDrop);
      } else if (auto* variable = dynamic_cast<VarObject*>(object.get())) {
        EXPECT_EQ(variable->variable, "value");
        EXPECT_EQ(variable->shortcut.character, 0x1B);
        EXPECT_EQ(variable->shortcut.modifiers, 0x0100);
        EXPECT_TRUE(variable->hasThreeStates && variable->isInterprocess);
      }
    }
  }
}

TEST_F(KindChunksTest, EndOnlyWhereOlderOnesDid) {
  for (const StoredKind& kind : StoredKind::All()) {
    // Tries each length below the full one, which itself isn't among the ends.
    for (size_t size = 0; size < kind.Whole().size(); ++size) {
      const auto object = Read(kind.id, kind.Whole().substr(0, size), std::endian::big);
      EXPECT_EQ(object != nullptr, kind.ends.contains(size)) << kind.id << " at " << size;
      // The members that a shorter chunk leaves out must have defaults from which a record can
      // still be made.
      if (object) object->MakeRecord({});
    }
  }
}

// Under the sanitizers.
TEST_F(KindChunksTest, ADamagedFormIsRefusedOrRuns) {
  SetNumber("value", 2), SetTexts("texts", {"one", "two", "three"}, 1);
  const std::string whole = FormOfEveryKind();
  ASSERT_TRUE(Run(whole));

  constexpr int kRounds = 100;
  constexpr uint8_t kEdges[] = {0, 1, 0x7F, 0x80, 0xFF};
  const char* more = std::getenv("ZV_FUZZ_ROUNDS");
  const int rounds = more ? std::atoi(more) : kRounds;
  int running = 0;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    // The round's number is the seed, so a failing round can be repeated with the same damage.
    std::mt19937 random(round);
    std::string stored = whole;
    for (int changes = 0; changes < 8; ++changes) {
      // About half of the changes use an edge value, the others the low byte of a random number.
      const auto byte = random() % 2 ? kEdges[random() % std::size(kEdges)] : random();
      stored[random() % stored.size()] = static_cast<char>(byte);
    }
    running += Run(stored);
  }
  // With 100 rounds at least 6 forms must still run and at least one must be refused, so that both
  // outcomes are really exercised.
  EXPECT_GT(running, rounds / 20);
  EXPECT_LT(running, rounds);
}

}  // namespace
}  // namespace zv
