/*
 * Hands out empty documents that serve as handles and remembers in gActive which one is active.
 * Calls check that a document is still live before they report success.
 */
#include "platform/ui/text_services.h"

#include "platform/base/memory.h"

namespace zv {

struct TSMDocument {};

namespace {

TSMDocument* gActive = nullptr;

OSStatus Check(const TSMDocument* document) { return LowIsLive(document) ? 0 : kTextServicesError; }

}  // namespace

OSStatus NewTSMDocument(OSType type, TSMDocument** document) {
  *document = type == "udoc"_4 ? LowMake<TSMDocument>() : nullptr;
  return *document ? 0 : kTextServicesError;
}

OSStatus DeleteTSMDocument(TSMDocument* document) {
  // Clears gActive before the memory goes, so it can't point to a deleted document. A document
  // that is no longer live stops here and isn't deleted twice.
  if (const OSStatus error = DeactivateTSMDocument(document)) return error;
  LowDelete(document);
  return 0;
}

OSStatus ActivateTSMDocument(TSMDocument* document) {
  const OSStatus error = Check(document);
  if (!error) gActive = document;
  return error;
}

OSStatus DeactivateTSMDocument(TSMDocument* document) {
  if (gActive == document) gActive = nullptr;
  return Check(document);
}

TSMDocument* TSMGetActiveDocument() { return gActive; }

OSStatus FixTSMDocument(TSMDocument* document) { return Check(document); }

OSStatus UseInputWindow(TSMDocument* document, Boolean) { return document ? Check(document) : 0; }

}  // namespace zv
