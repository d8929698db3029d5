/*
 * Writes the pictures of a form and finds them and the buttons over them again. A picture under an
 * invisible button becomes an image input, another one a plain image. The links and names hold a
 * key, the position of the picture among the objects of the current page, counted from 1.
 * WebObjectKey makes it and FindWebPicture resolves it, so it holds just as long as the form stays
 * on that page with the same objects.
 */
#include "web/forms/html_pictures.h"

#include "data/assets/help_tips.h"
#include "platform/draw/draw_geometry.h"
#include "toolbox/core/indexed_strings.h"
#include "web/forms/input_names.h"

namespace zv {
namespace {

// Hidden buttons don't count, as a picture under them is no place to click. The kind must be
// tested before the cast.
bool IsInvisibleButton(const FormObjectRecord& object) {
  if (object.kind != kActiveObject || object.isHidden) return false;
  const DisplayType type = static_cast<const ActiveObjectRecord&>(object).displayType;
  return type == kInvisibleButtonDisplay || type == kHighlightButtonDisplay ||
         type == kBevelButtonDisplay || type == kButtonGridDisplay;
}

// Null: there is none.
const ActiveObjectRecord* FindButtonOver(const FormChain& objects, const Rect& picture) {
  // Any overlap is enough, and the first button in the chain wins. SectRect needs a place for the
  // common part, which isn't used.
  Rect common;
  for (const FormObjectRecord& object : objects)
    if (IsInvisibleButton(object) && SectRect(&object.bounds, &picture, &common))
      return static_cast<const ActiveObjectRecord*>(&object);
  return nullptr;
}

PStr<255> GetObjectTipText(const ControlRecord& object) {
  const HelpTipRef& tip = object.helpTip;
  // A string list goes before the tip; list 0 means that there is none.
  return tip.stringList != 0 ? GetIndexedString(tip.stringList, tip.stringItem)
                             : GetHelpTipText(tip.tip);
}

// At the corner of the form, and repeated.
bool IsWebBackgroundPicture(const FormObjectRecord& object) {
  // The cast in the last line relies on IsWebPicture having been asked first.
  return IsWebPicture(object) && !object.isHidden && object.bounds.left == 0 &&
         object.bounds.top == 0 &&
         static_cast<const PictureRecord&>(object).placement == PictureSettings::kTiled;
}

}  // namespace

bool IsWebPicture(const FormObjectRecord& object) {
  return object.kind == kPictureObject || object.kind == kLibraryPictureObject;
}

std::string WebObjectKey(const VFormContext& form, const FormObjectRecord& object) {
  return std::to_string(form.CurrentChain().IndexOf(&object) + 1);
}

const PictureRecord* FindWebPicture(const VFormContext& form, int32_t key) {
  const FormChain objects = form.CurrentChain();
  // Key 3 is the object at index 2. Keys below 1 or beyond the last object give null, and so does
  // the key of an object that isn't a picture.
  const FormObjectRecord* object =
      key >= 1 && key <= objects.Count() ? objects.At(key - 1) : nullptr;
  return object && IsWebPicture(*object) ? static_cast<const PictureRecord*>(object) : nullptr;
}

// Here a single point decides, not an overlap: with two buttons over one picture, the place of the
// click tells which was meant. It must be in the coordinates of the form, like the bounds.
const FormObjectRecord* FindButtonOverPicture(const FormChain& objects, Point place) {
  for (const FormObjectRecord& object : objects)
    if (IsInvisibleButton(object) && PtInRect(place, &object.bounds)) return &object;
  return nullptr;
}

bool IsButtonOverPicture(const FormChain& objects, const FormObjectRecord& object) {
  Rect common;
  if (!IsInvisibleButton(object)) return false;
  // Here hidden pictures are passed over.
  for (const FormObjectRecord& picture : objects)
    if (IsWebPicture(picture) && !picture.isHidden &&
        SectRect(&object.bounds, &picture.bounds, &common))
      return true;
  return false;
}

std::string LinkToFormPicture(const WebFormPage& page, const PictureRecord& picture) {
  // Library pictures go by their own number, so their link needs neither the session nor the page
  // of the form.
  if (picture.kind == kLibraryPictureObject)
    return "/Zvimg/Zvstatic/" + std::to_string(picture.libraryId) + '.' +
           std::to_string(NewWebImageId());
  return page.LinkTo("Zvimg/Zvlayout/" + WebObjectKey(page.form, picture) + "/" +
                     std::to_string(NewWebImageId()));
}

void WebWritePictureObject(const WebFormPage& page, const PictureRecord& picture,
                           HtmlWriter& html) {
  if (!picture.GetPicture()) return;
  const ActiveObjectRecord* const button = FindButtonOver(page.form.CurrentChain(), picture.bounds);
  const std::string link = LinkToFormPicture(page, picture);
  // Browsers send the place of the click with an image input and submit the form. Its name is the
  // key of the picture, not of the button.
  if (button)
    html.Open("INPUT").Attribute("Type", std::string_view("image")).Attribute("Src", link);
  else
    html.Open("IMG").Attribute("Src", link);
  if (button) html.Attribute("Name", WebObjectKey(page.form, picture)).Attribute("Border", 0);
  html.Attribute("Width", picture.bounds.right - picture.bounds.left);
  html.Attribute("Height", picture.bounds.bottom - picture.bounds.top);
  const PStr<255> tip = button ? GetObjectTipText(*button) : PStr<255>();
  // The tip of the button tells what a click does; without one, a general word stands there.
  html.Attribute("alt", tip.IsEmpty() ? std::string_view("Image") : PView(tip)).Close().Line("");
}

const PictureRecord* FindWebBackground(const FormChain& objects) {
  for (const FormObjectRecord& object : objects)
    if (IsWebBackgroundPicture(object)) return static_cast<const PictureRecord*>(&object);
  return nullptr;
}

}  // namespace zv
