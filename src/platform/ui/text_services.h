#pragma once

// Documents through which an input method composes text where it will stand. There is no input
// method yet: keys reach the text as finished characters, and documents only keep who is active.

#include "platform/base/types.h"

namespace zv {

struct TSMDocument;  // below 2 GB: the reference fits a 32-bit place

constexpr OSStatus kTextServicesError = -50;  // no such document, or none of that type

// 'udoc' alone. 'tmTE', composing inside a TextEdit record, comes when Gestalt 'tmTE' says so.
OSStatus NewTSMDocument(OSType type, TSMDocument** document);
OSStatus DeleteTSMDocument(TSMDocument* document);

// One document is active at most.
OSStatus ActivateTSMDocument(TSMDocument* document);
OSStatus DeactivateTSMDocument(TSMDocument* document);
TSMDocument* TSMGetActiveDocument();

OSStatus FixTSMDocument(TSMDocument* document);  // takes the composed text as it is now
// Whether text is composed in a window of the input method; null: in all documents made later.
OSStatus UseInputWindow(TSMDocument* document, Boolean use);

}  // namespace zv
