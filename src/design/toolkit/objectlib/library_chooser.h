// The objects of a library as a grid of small pictures with their names. They are dragged out of
// it, and those of forms into it.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "design/toolkit/objectlib/library_document.h"
#include "toolbox/controls/menus/chooser.h"
#include "toolbox/graphics/painter/picture_shape.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

enum LibraryMessage : int32_t { kLibrarySelectMessage = 1000, kLibraryOpenMessage = 1001 };

class CObjectLibChooser final : public VChooser {
 public:
  CObjectLibChooser(VView* parent, std::unique_ptr<CObjectLibDoc>& library,
                    std::function<void()> showMenu);

  void ShowObjects(int32_t selected);        // after a change; 0: none
  const LibraryObject* GetSelected() const;  // null: none

 private:
  void DrawCell(VPainter& painter, int32_t item, bool isSelected) override;
  void PressItem(VClic& click) override;
  void ShowContextMenu(VClic&) override { fShowMenu(); }
  const VPicture& PreviewOf(const LibraryObject& object);

  std::unique_ptr<CObjectLibDoc>& fLibrary;
  const std::function<void()> fShowMenu;
  std::map<int16_t, VPicture> fPreviews;  // each is drawn when it first shows
};

// What the window's area holds.
class CObjectLibPlugIn final : public VPlugIn {
 public:
  class Host {
   public:
    virtual void TakeParcel(const ObjectParcel& parcel) = 0;
    virtual void DeleteSelected() = 0;
    virtual void ShowMenu() = 0;

   protected:
    ~Host() = default;
  };
  CObjectLibPlugIn(const AreaPlace& place, MessageTarget& dialog, Host& host,
                   std::unique_ptr<CObjectLibDoc>& library);
  ~CObjectLibPlugIn() override;

  CObjectLibChooser& GetChooser() const { return *fChooser; }
  // "3" is the third object.
  bool FindPart(PView name, PView row, Rect& inWindow) override;

 private:
  class Drops;

  DropTarget* GetDropTarget(const DataDrag& drag) override;
  KeyResult HandleKey(VKeySwitch& key) override;

  Host& fHost;
  std::unique_ptr<CObjectLibDoc>& fLibrary;
  CObjectLibChooser* const fChooser;
  std::unique_ptr<Drops> fDrops;
};

}  // namespace zv
