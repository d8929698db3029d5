// Plays the user. What is asked for here joins a script, whose steps are fed to the program
// whenever it waits for input and the screen is at rest; so tests ask first, then run the code
// under test.
#pragma once

#include <string>
#include <string_view>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

// A headless screen under a virtual clock; windows, menus and the script of earlier tests are gone.
void UiTestStart(int16_t width = 800, int16_t height = 600);

// Points are global.
void UiClick(Point at, uint16_t modifiers = 0, int clicks = 1, int button = 1);
void UiClick(WindowRef window, Point local, uint16_t modifiers = 0, int clicks = 1, int button = 1);
void UiMove(Point to);
void UiDrag(Point from, Point to, uint16_t modifiers = 0, int steps = 4);
void UiWheel(int lines, bool horizontal = false);
void UiKey(std::string_view key, int repeats = 0);  // "a", "return", "cmd+shift+c"
void UiType(std::string_view text);  // UTF-8
void UiMenu(std::string_view title, std::string_view item);
void UiPopup(std::string_view item);  // answers the menu that is open; empty: none
void UiIdle(int ticks);

// Plays the script in a file, as ZV_UISCRIPT asks for. A failure ends the program, and leaves a
// picture of the screen, "failed.png".
void UiStartScript(const std::string& path);

// Adds steps written as a script, one a line (see ui_test.cpp for the words). False: a line that
// makes no sense, told on stderr.
bool UiRun(std::string_view script);

// Waits until all steps are played, giving events to nobody. Empty, or what went wrong.
std::string UiFinish();
std::string UiFailure();

// Answers the next platform dialog of this kind, which then shows no window. Kinds: "alert" (number
// of the button), "file", "color", "image", "page", "print" ("cancel" or "").
void UiAnswer(std::string_view kind, std::string_view text);
// Used by those dialogs: false when nothing was prepared.
bool UiTakeAnswer(std::string_view kind, std::string& text);

// Writes the screen, or a window with its frame, as a PNG file.
bool UiShot(const std::string& path, WindowRef window = nullptr);
// Windows, menus, controls and cursor as text.
std::string UiTree();

// Finds form objects for "click obj"; answers their global rectangle. `row`: the text or the number
// of one of its rows, whose rectangle is wanted; empty: none.
using UiResolver = bool (*)(std::string_view name, std::string_view row, Rect* global);
void UiSetResolver(UiResolver resolver);
// Names those that the front window has, for steps that didn't find theirs.
using UiObjectNames = std::string (*)();
void UiSetObjectNames(UiObjectNames names);
// Says whether the program has more to do before the next step.
using UiBusyProbe = bool (*)();
void UiSetBusyProbe(UiBusyProbe probe);

}  // namespace zv
