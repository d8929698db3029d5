// Where the comment of what the Explorer shows is read and written. It is stored when the designer
// goes on.
#pragma once

#include <optional>
#include <string>

#include "data/assets/object_comments.h"
#include "design/explorer/explorer_search.h"
#include "net/link/kept_work.h"
#include "toolbox/controls/text/styled_text_editor.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class CommentArea final : public VPlugIn {
 public:
  explicit CommentArea(const AreaPlace& place);

  // What is being typed about the same one stays.
  void Show(const FoundObject& object, PView name);
  void Store();
  void Keep();  // what isn't stored when the window has to go: it comes back with its object
  std::string Unsaved();
  [[nodiscard]] static bool MayLoseRefused();  // asks before the program ends

 protected:
  void ActivateArea() override;
  void DeactivateArea() override;
  void CloseArea() override;

 private:
  // What it is about; id 0: this has none.
  struct Subject {
    CommentOf kind = CommentOf::kMethod;
    int16_t id = 0;
    bool operator==(const Subject&) const = default;
  };
  // What the server refused comes back when its object is shown again, and is then tried anew.
  struct Refused {
    Subject subject;
    PStr<255> name;
    StyledMacText text;
  };
  static inline KeptWork<Refused> gRefused;
  static std::optional<StyledMacText> TakeRefused(const Subject& subject);
  static Subject SubjectOf(const FoundObject& object);
  static bool Exists(const Subject& subject);

  VTeTextEditor* const fEditor;
  Subject fSubject;
  PStr<255> fName;  // of that
  StyledMacText fStored;
  std::string fRead;  // the same without styles, as the database had it
};

}  // namespace zv
