#include "toolbox/system/host/input_document.h"

namespace zv {

VTSMTEDoc::VTSMTEDoc(bool useInputWindow) : fUseInputWindow(useInputWindow) {
  NewTSMDocument("udoc"_4, &fDocument);
}

VTSMTEDoc::~VTSMTEDoc() {
  if (fDocument) DeleteTSMDocument(fDocument);
}

void VTSMTEDoc::Activate() {
  if (ActivateTSMDocument(fDocument) == 0) UseInputWindow(fDocument, fUseInputWindow);
}

void VTSMTEDoc::Deactivate() {
  FixTSMDocument(fDocument);
  DeactivateTSMDocument(fDocument);
}

void VTSMTEDoc::SetUseInputWindow(bool use, bool applyNow) {
  fUseInputWindow = use;
  if (applyNow) UseInputWindow(fDocument, use);
}

bool VTSMTEDoc::IsActive() const { return fDocument && TSMGetActiveDocument() == fDocument; }

bool VTSMTEDoc::AnyDocumentActive() { return TSMGetActiveDocument() != nullptr; }

}  // namespace zv
