#include "web/forms/html_pictures.h"

#include "platform/draw/draw_types.h"
#include "web/forms/input_names.h"

namespace zv {
namespace {

bool IsInvisibleButton(const FormObjectRecord& object) {
  if (object.kind != kActiveObject || object.isHidden) return false;
  const DisplayType type = static_cast<const ActiveObjectRecord&>(object).displayType;
  return type == kInvisibleButtonDisplay || type == kHighlightButtonDisplay ||
         type == kBevelButtonDisplay || type == kButtonGridDisplay;
}

// Null: there is none.
const FormObjectRecord* FindButtonOverPicture(const FormChain& objects, const Rect& picture) {
  for (const FormObjectRecord& object : objects) {
    const Rect& own = object.bounds;
    if (IsInvisibleButton(object) && own.left < picture.right && picture.left < own.right &&
        own.top < picture.bottom && picture.top < own.bottom)
      return &object;
  }
  return nullptr;
}

// At the corner of the form, and repeated.
bool IsWebBackgroundPicture(const FormObjectRecord& object) {
  return object.kind == kPictureObject && !object.isHidden && object.bounds.left == 0 &&
         object.bounds.top == 0 &&
         static_cast<const PictureRecord&>(object).placement == PictureSettings::kTiled;
}

// By its place among the objects of the page.
std::string KeyOf(const WebFormPage& page, const PictureRecord& picture) {
  return std::to_string(page.form.CurrentChain().IndexOf(&picture) + 1);
}

}  // namespace

std::string LinkToFormPicture(const WebFormPage& page, const PictureRecord& picture) {
  return page.LinkTo("Zvimg/Zvlayout/" + KeyOf(page, picture) + "/" +
                     std::to_string(NewWebImageId()));
}

void WebWritePictureObject(const WebFormPage& page, const PictureRecord& picture,
                           HtmlWriter& html) {
  if (!picture.picture) return;
  const bool isPressed = FindButtonOverPicture(page.form.CurrentChain(), picture.bounds) != nullptr;
  const std::string link = LinkToFormPicture(page, picture);
  if (isPressed)
    html.Open("INPUT").Attribute("Type", std::string_view("image")).Attribute("Src", link);
  else
    html.Open("IMG").Attribute("Src", link);
  if (isPressed) html.Attribute("Name", KeyOf(page, picture)).Attribute("Border", 0);
  html.Attribute("Width", picture.bounds.right - picture.bounds.left);
  html.Attribute("Height", picture.bounds.bottom - picture.bounds.top);
  html.Attribute("alt", std::string_view("Image")).Close().Line("");
}

const PictureRecord* FindWebBackground(const FormChain& objects) {
  for (const FormObjectRecord& object : objects)
    if (IsWebBackgroundPicture(object)) return static_cast<const PictureRecord*>(&object);
  return nullptr;
}

}  // namespace zv
