// Pictures that belong to a form.
#pragma once

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

// Under an invisible button it is one to press.
void WebWritePictureObject(const WebFormPage& page, const PictureRecord& picture, HtmlWriter& html);

// Behind all objects; null: there is none.
const PictureRecord* FindWebBackground(const FormChain& objects);
std::string LinkToFormPicture(const WebFormPage& page, const PictureRecord& picture);

}  // namespace zv
