// Small dialogs of the platform itself: alerts and dialogs from resources; help tags and notices.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/text_edit.h"
#include "platform/ui/ui_types.h"

namespace zv {

enum AlertKind : int16_t { kStopAlert = 0, kNoteAlert = 1, kCautionAlert = 2, kPlainAlert = 3 };
enum AlertButton : int16_t { kAlertDefault = 1, kAlertCancel = 2, kAlertOther = 3 };

// Sees each event first. True: it is done with, as a hit of `item`.
using ModalFilterUPP = Boolean (*)(DialogRef dialog, EventRecord* event, int16_t* item);

inline const ConstStr255Param kDefaultAlertText = reinterpret_cast<ConstStr255Param>(intptr_t{-1});
struct AlertStdAlertParamRec {
  Boolean movable = false;
  Boolean helpButton = false;
  ModalFilterUPP filterProc = nullptr;
  ConstStr255Param defaultText = kDefaultAlertText;  // "OK"
  ConstStr255Param cancelText = nullptr;             // null: no such button
  ConstStr255Param otherText = nullptr;
  int16_t defaultButton = kAlertDefault;  // chosen by Return
  int16_t cancelButton = 0;               // chosen by Escape
  uint16_t position = 0;
};
// Runs its own loop until a button is chosen. `explanation` and `options` may be null.
OSErr StandardAlert(int16_t kind, ConstStr255Param message, ConstStr255Param explanation,
                    const AlertStdAlertParamRec* options, int16_t* button);
// 'ALRT' with its 'DITL'. The number of the item that was hit.
int16_t Alert(int16_t id, ModalFilterUPP filter);

// Dialogs from 'DLOG' and 'DITL' resources. Items count from 1.
DialogRef GetNewDialog(int16_t id, void* storage, WindowRef behind);
void DisposeDialog(DialogRef dialog);
WindowRef GetDialogWindow(DialogRef dialog);
DialogRef GetDialogFromWindow(WindowRef window);  // null when it is no dialog

// Serves the front dialog until the user hits an item that isn't disabled. Of the keys that the
// filter leaves, Return hits the default item and Escape the cancel item.
void ModalDialog(ModalFilterUPP filter, int16_t* item);
// One event of a loop of the program's own: whether a dialog wants it, and what it does with it.
// True: an item was hit. Only windows of kind 2 count as dialogs.
Boolean IsDialogEvent(const EventRecord* event);
Boolean DialogSelect(const EventRecord* event, DialogRef* dialog, int16_t* item);
void DrawDialog(DialogRef dialog);
void UpdateDialog(DialogRef dialog, RgnHandle local);

enum DialogItemType : int16_t {
  kUserItem = 0,
  kButtonItem = 4,
  kCheckBoxItem = 5,
  kRadioButtonItem = 6,
  kStaticTextItem = 8,
  kEditTextItem = 16,
  kIconItem = 32,
  kPictureItem = 64,
  kItemDisabledBit = 128,
};
using UserItemUPP = void (*)(DialogRef dialog, int16_t item);

// What an item is made of: a ControlRef, a UserItemUPP, or a text to be given to the text calls.
using DialogItemRef = void*;
int16_t CountDITL(DialogRef dialog);
void GetDialogItem(DialogRef dialog, int16_t item, int16_t* type, DialogItemRef* content,
                   Rect* bounds);
void SetDialogItem(DialogRef dialog, int16_t item, int16_t type, DialogItemRef content,
                   const Rect* bounds);
void GetDialogItemText(DialogItemRef content, StringPtr text);
void SetDialogItemText(DialogItemRef content, ConstStr255Param text);
// Gives it the keys, too. Item 0: no text has them.
void SelectDialogItemText(DialogRef dialog, int16_t item, int16_t start, int16_t end);
void HideDialogItem(DialogRef dialog, int16_t item);
int16_t FindDialogItem(DialogRef dialog, Point local);  // from 0; -1: none
OSErr SetDialogDefaultItem(DialogRef dialog, int16_t item);
OSErr SetDialogCancelItem(DialogRef dialog, int16_t item);
// Stand for ^0 to ^3 in texts.
void ParamText(ConstStr255Param t0, ConstStr255Param t1, ConstStr255Param t2, ConstStr255Param t3);

// Help tags: shown when the mouse rests, gone when it leaves the hot rectangle.
enum HelpRequest : int16_t { kHelpContent = 0, kHelpDispose = 1 };
enum HelpAnswer : int16_t { kHelpGiven = 0, kHelpNone = 1, kHelpNoneStop = 2 };
struct HMHelpContent {
  uint32_t contentType = 0;  // "pstr"_4: a length-prefixed string; 0: none
  Str255 text{};
};
struct HMHelpContentRec {
  Rect absHotRect{};               // global
  bool staysWithoutMouse = false;  // only for HMDisplayTag
  HMHelpContent minimum, maximum;  // the maximum is shown while Command is down
};
using HMWindowContentUPP = OSStatus (*)(WindowRef window, Point global, int16_t request,
                                        int16_t* answer, HMHelpContentRec* content);
inline HMWindowContentUPP NewHMWindowContentUPP(HMWindowContentUPP function) { return function; }
OSStatus HMInstallWindowContentCallback(WindowRef window, HMWindowContentUPP function);

// At once, for at most 5 seconds. The same tag doesn't come again before the mouse has left.
OSStatus HMDisplayTag(const HMHelpContentRec* content);
OSStatus HMHideTag();

// A notice at the top right of the screen, and on stderr, until it is removed or clicked.
struct NMRec {
  ConstStr255Param nmStr = nullptr;
  int16_t nmSound = 0;  // -1: the alert sound
  // Runs from a wait once the user saw the notice: it was clicked, or stood for a while.
  void (*nmResp)(NMRec* notice) = nullptr;
};
OSErr NMInstall(NMRec* notice);  // the record stays the caller's, and in use until removed
OSErr NMRemove(NMRec* notice);

}  // namespace zv
