#pragma once

// The program's own forms: a folder with
//
//   styles.def              text styles, see ParseFontStyles
//   ids.def                 the ids of each folder of forms: alerts 3000..3099 3200..3499
//   contract/*.contract     what the program expects of its forms, see FormContracts
//   <folder>/*.form         the forms, see form_parser.h; their pictures lie beside the folders
//
// Headers of their list boxes don't sort: the code of a dialog knows by its row what each line
// stands for.

#include "tools/formcomp/compiled_forms.h"

namespace zv {

// Throws SourceError or std::runtime_error. Methods need OpenLanguage.
CompiledForms CompileDialogs(const std::string& folder);

}  // namespace zv
