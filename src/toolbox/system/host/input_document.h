// Lets input methods compose text in place.
#pragma once

#include "platform/ui/text_services.h"
#include "toolbox/core/object.h"

namespace zv {

class VTSMTEDoc final : public VObject {
 public:
  explicit VTSMTEDoc(bool useInputWindow);  // compose in a window of the input method instead
  ~VTSMTEDoc() override;
  VTSMTEDoc(const VTSMTEDoc&) = delete;
  VTSMTEDoc& operator=(const VTSMTEDoc&) = delete;

  void Activate();
  void Deactivate();  // what is being composed is taken as it is
  void SetUseInputWindow(bool use, bool applyNow);

  bool IsActive() const;
  static bool AnyDocumentActive();

 private:
  TSMDocument* fDocument = nullptr;
  bool fUseInputWindow;
};

}  // namespace zv
