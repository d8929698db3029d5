// The ways out of a form that has no buttons for them. In the program a palette and keys do.
#pragma once

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

// Return in an input presses the first button of a form, wherever that leads. Written in front of
// all others, this one is pressed: the form's default button, or nothing.
void WriteReturnButton(const WebFormPage& page, HtmlWriter& html);

// Behind all objects: "OK" and "Cancel" where nothing else ends the form, and links to the pages
// that nothing else leads to.
void WriteMissingExits(const WebFormPage& page, HtmlWriter& html);

}  // namespace zv
