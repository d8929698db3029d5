// The host's window without a screen: its events are pushed, what becomes of them is taken.
#include "platform/ui/ui_display.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/ui/key_codes.h"
#include "platform/ui/keyboard_layouts.h"

namespace zv {
namespace {

// Opens a display of 400 by 300 pixels at scale 2 on SDL's dummy driver. Tests push SDL events,
// and Take has the display translate them into the host's input queue and then empties it.
class DisplayTest : public testing::Test {
 protected:
  void SetUp() override {
    // Must come before the display is opened, because SDL reads the variable when its video part
    // starts.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    HostStart({.width = 400, .height = 300, .headless = true});
    fDisplay = OpenHostDisplay({.width = 400, .height = 300, .scale = 2});
    ASSERT_NE(fDisplay, nullptr);
    const std::vector<uint32_t> pixels(400 * 300);
    fDisplay->Show(pixels.data(), 400, 300, {});
    // Drops whatever opening the window produced, so that tests can count inputs exactly.
    Take();
  }
  // SDL keeps the modifier state for the whole process, so it would otherwise carry over into the
  // next test.
  void TearDown() override { SDL_SetModState(KMOD_NONE); }

  std::vector<HostInput> Take() {
    fDisplay->Pump();
    std::vector<HostInput> inputs;
    while (HostPeekInput()) inputs.push_back(HostTakeInput());
    return inputs;
  }

  // The modifiers are written into the event alone. Pushing an event does not change the state
  // that SDL itself keeps for the keyboard.
  static void PushKey(SDL_Scancode code, SDL_Keycode symbol, uint32_t type = SDL_KEYDOWN,
                      int modifiers = KMOD_NONE) {
    SDL_Event event{};
    event.type = type;
    event.key.keysym.scancode = code;
    event.key.keysym.sym = symbol;
    event.key.keysym.mod = static_cast<uint16_t>(modifiers);
    SDL_PushEvent(&event);
  }
  static void PushText(const char* text, uint32_t type = SDL_TEXTINPUT) {
    SDL_Event event{};
    event.type = type;
    // Both SDL text buffers hold 32 bytes with the closing zero, so longer text would be cut.
    SDL_strlcpy(type == SDL_TEXTINPUT ? event.text.text : event.edit.text, text, 32);
    SDL_PushEvent(&event);
  }

  std::unique_ptr<HostDisplay> fDisplay;
};

TEST_F(DisplayTest, KeyWaitsForItsText) {
  // The scancode names the place of the key and the keycode what is printed on it. Three events
  // make two inputs, since the text joins the press.
  PushKey(SDL_SCANCODE_A, SDLK_q);  // a French keyboard
  PushText("q");
  PushKey(SDL_SCANCODE_A, SDLK_q, SDL_KEYUP);
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 2u);
  EXPECT_EQ(inputs[0].kind, HostInputKind::kKeyDown);
  EXPECT_EQ(inputs[0].keyCode, 0);
  EXPECT_EQ(inputs[0].text, u"q");
  uint32_t state = 0;
  EXPECT_EQ(KeyTranslate(KeyTableOfLayout(0), 0, &state), 'q') << "the layout has learnt it";
  EXPECT_EQ(inputs[1].kind, HostInputKind::kKeyUp);
}

TEST_F(DisplayTest, ControlKeyIsCommandAndTypesNothing) {
  PushKey(SDL_SCANCODE_C, SDLK_c, SDL_KEYDOWN, KMOD_LCTRL | KMOD_LSHIFT);
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 3u) << "the modifiers are up again when the key is looked at";
  EXPECT_EQ(inputs[0].kind, HostInputKind::kModifiers);
  // No text event was pushed, so the letter is worked out from the key and its shift.
  EXPECT_EQ(inputs[1].text, u"C");
  EXPECT_EQ(inputs[1].modifiers, kCommandModifier | kShiftModifier);
}

TEST_F(DisplayTest, ShortcutsGoByThePlaceOnKeyboardsOfOtherScripts) {
  // The first two symbols are not Latin, so the letter comes from the place of the key; q is Latin
  // and wins over the place, which would have given a.
  struct {
    SDL_Keycode symbol;
    int modifiers;
    const char16_t* text;
  } const cases[] = {{0x444, KMOD_LCTRL, u"a"},                // Russian
                     {0x3B1, KMOD_LCTRL | KMOD_LSHIFT, u"A"},  // Greek
                     {SDLK_q, KMOD_LCTRL, u"q"}};              // French
  for (const auto& [symbol, modifiers, text] : cases) {
    PushKey(SDL_SCANCODE_A, symbol, SDL_KEYDOWN, modifiers);
    const std::vector<HostInput> inputs = Take();
    // Searched for, because a change of modifiers is reported before the key.
    const auto key = std::ranges::find(inputs, HostInputKind::kKeyDown, &HostInput::kind);
    ASSERT_NE(key, inputs.end());
    EXPECT_EQ(key->text, text);
  }
}

TEST_F(DisplayTest, AccentComesAsTextWithoutAKey) {
  PushKey(SDL_SCANCODE_GRAVE, SDLK_BACKQUOTE);
  // A key without text is held back, not reported. The accented letter that follows then stands
  // alone and is not joined to it.
  EXPECT_TRUE(Take().empty());
  PushText("\xC3\xA0");
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 1u);
  EXPECT_EQ(inputs[0].kind, HostInputKind::kText);
  EXPECT_EQ(inputs[0].text, u"à");
}

TEST_F(DisplayTest, WordsOfAnInputMethodComeCharacterByCharacter) {
  // Thirteen bytes of UTF-8 make five inputs. The last character takes two UTF-16 units and must
  // stay in one piece.
  PushText("\xE6\x97\xA5\xE6\x9C\xAC \xC3\xA9\xF0\x9F\x98\x80");
  std::vector<std::u16string> texts;
  for (const HostInput& input : Take()) {
    EXPECT_EQ(input.kind, HostInputKind::kText);
    texts.push_back(input.text);
  }
  EXPECT_EQ(texts, (std::vector<std::u16string>{u"日", u"本", u" ", u"é", u"😀"}));
}

// A record would close, as with Escape.
TEST_F(DisplayTest, KeysThatOnlySwitchTheKeyboardDoNothing) {
  for (const SDL_Scancode code : {SDL_SCANCODE_NUMLOCKCLEAR, SDL_SCANCODE_SCROLLLOCK,
                                  SDL_SCANCODE_PRINTSCREEN, SDL_SCANCODE_PAUSE, SDL_SCANCODE_MENU})
    PushKey(code, SDL_SCANCODE_TO_KEYCODE(code));
  EXPECT_TRUE(Take().empty());
  // Escape types no text either but must get through, which shows that the keys above were sorted
  // out by what they are.
  PushKey(SDL_SCANCODE_ESCAPE, SDLK_ESCAPE);
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 1u);
  EXPECT_EQ(inputs[0].keyCode, kKeyEscape);
}

TEST_F(DisplayTest, TheKeyForMenusIsShiftF10) {
  PushKey(SDL_SCANCODE_APPLICATION, SDLK_APPLICATION);
  const std::vector<HostInput> inputs = Take();
  // The one key is told as a chord, so Shift is reported down before F10 and up again after it.
  const auto key = std::ranges::find(inputs, HostInputKind::kKeyDown, &HostInput::kind);
  ASSERT_NE(key, inputs.end());
  EXPECT_EQ(key->keyCode, kKeyF10);
  EXPECT_EQ(key->modifiers, kShiftModifier);
  EXPECT_EQ(inputs.back().modifiers, 0) << "the other keys are as they were";
}

TEST_F(DisplayTest, CompositionIsToldOpenThenConfirmed) {
  // The unfinished "ni" only opens the composition and is not delivered as text. The final text
  // closes it first and then arrives itself.
  PushText("ni", SDL_TEXTEDITING);
  PushText("\xE6\x97\xA5");
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 3u);
  EXPECT_EQ(inputs[0].kind, HostInputKind::kComposing);
  EXPECT_EQ(inputs[1].kind, HostInputKind::kComposed);
  EXPECT_EQ(inputs[2].kind, HostInputKind::kText);
  EXPECT_EQ(inputs[2].text, u"日");
}

TEST_F(DisplayTest, MouseIsToldInPointsOfTheScaledScreen) {
  SDL_Event event{};
  event.type = SDL_MOUSEBUTTONDOWN;
  event.button.button = SDL_BUTTON_RIGHT;
  event.button.x = 200;
  event.button.y = 100;
  SDL_PushEvent(&event);
  const std::vector<HostInput> inputs = Take();
  ASSERT_EQ(inputs.size(), 1u);
  // Halved by the scale, and a Point has its vertical part first: x 200 and y 100 become {50,
  // 100}.
  EXPECT_EQ(inputs[0].where, (Point{50, 100}));
  EXPECT_EQ(inputs[0].button, 2);
}

TEST_F(DisplayTest, ASmallWindowShowsAPartOfTheScreenThatDialogsNeed) {
  SDL_Event event{};
  event.type = SDL_WINDOWEVENT;
  event.window.event = SDL_WINDOWEVENT_SIZE_CHANGED;
  SDL_PushEvent(&event);  // its 200 x 150 points
  Take();
  // The screen keeps 600 by 800 points, height first, although the window has room for far fewer.
  EXPECT_EQ(HostScreenBounds(), (Rect{0, 0, 600, 800}));
}

}  // namespace
}  // namespace zv
