// Pictures that belong to a form.
#pragma once

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

bool IsWebPicture(const FormObjectRecord& object);
// By which links and what browsers post name it.
std::string WebObjectKey(const VFormContext& form, const FormObjectRecord& object);
const PictureRecord* FindWebPicture(const VFormContext& form, int32_t key);  // null: there is none

// The invisible button that is pressed there; null: there is none.
const FormObjectRecord* FindButtonOverPicture(const FormChain& objects, Point place);

bool IsButtonOverPicture(const FormChain& objects, const FormObjectRecord& object);

// Under an invisible button it is one to press.
void WebWritePictureObject(const WebFormPage& page, const PictureRecord& picture, HtmlWriter& html);

// Behind all objects; null: there is none.
const PictureRecord* FindWebBackground(const FormChain& objects);
std::string LinkToFormPicture(const WebFormPage& page, const PictureRecord& picture);

}  // namespace zv
