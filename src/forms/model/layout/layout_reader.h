// Reads the documents made of chunks in which forms and copied objects are stored.
#pragma once

#include "forms/model/layout/form_layout.h"

namespace zv {

FormError ReadStoredForm(Handle stored, FormLayout& form);
FormError ReadStoredObjects(Handle stored, StoredObjects& objects);

}  // namespace zv
