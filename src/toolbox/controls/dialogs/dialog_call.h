// The services of the application that run dialogs, and a call of one about a dialog or one of its
// variables or objects. For the sources of the dialogs and those that serve them.
#pragma once

#include <algorithm>
#include <string_view>

#include "toolbox/controls/bridge/host_call.h"

namespace zv {

enum DialogSelector : int16_t {
  kNewOwnContext = 200,
  kOpenForm = 201,
  kDisposeContext = 202,
  kRunPass = 203,
  kEnableVariable = 204,
  kGetLong = 207,
  kSetLong = 208,
  kGetReal = 209,
  kSetReal = 210,
  kGetText = 211,
  kSetText = 212,
  kSetPicture = 213,
  kGetElementText = 218,
  kGetElementLong = 219,
  kGetObjectRect = 222,
  kFillFromResource = 223,
  kBeginUpdates = 226,
  kEndUpdates = 227,
  kResetStringArray = 228,
  kSetElementText = 229,
  kShowVariable = 232,
  kGotoPage = 233,
  kGetPage = 234,
  kDisposeList = 236,
  kDescribeDrag = 237,
  kResetLongArray = 239,
  kSetElementLong = 240,
  kGetArraySize = 242,
  kDeleteElements = 243,
  kRedrawObject = 244,
  kEnableObject = 251,
  kSetKey = 258,
  kGetKey = 259,
  kGetWindow = 262,
  kSetTextHandle = 308,
  kGetTextHandle = 309,
  kSetObjectFormat = 330,
  kResetTextArray = 331,
  kSetElementHandle = 332,
  kGetElementHandle = 333,
  kShowObject = 337,
  kSetObjectTitle = 340,
  kLinkModeless = 358,
  kSaveAndClose = 359,
  kCloseForm = 363,
  kHandleEvent = 385,
  kResizeDialog = 397,
  kFindNumber = 398,
  kGetFormName = 405,
  kExchangeWindowKey = 408,
  kSetTimer = 409,
  kGotoObject = 416,
  kEndForm = 425,
  kSelectText = 428,
  kIsVariableEnabled = 447,
  kCloseModeless = 448,
  kNewSharedContext = 449,
  kGetEditedText = 515,
  kFindText = 516,
  kSortArrays = 553,
  kResetBooleanArray = 589,
  kSetElementBoolean = 590,
  kGetElementBoolean = 594,
};

constexpr intptr_t kNativeCode = "MACH"_4;

struct DialogCall : HostCall {
  explicit DialogCall(intptr_t context, std::string_view objectOrVariable = {}) {
    long1 = context;
    constexpr size_t kLongestName = 80;
    std::copy_n(objectOrVariable.data(), std::min(objectOrVariable.size(), kLongestName), name);
  }
};

}  // namespace zv
