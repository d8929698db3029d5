#pragma once

// The forms and methods of a database that is written as text (see server/database_text.h). Of that
// text this reads, one statement on a line:
//
//   table 1 "Companies"
//   field 1 "ID" longint                     their names
//   form 1 "List" output from forms/companies-list.form     table, name, use: input, output or none
//   form 2.6 "List" output from forms/phones-list.form      of the subtable in field 6 of table 2
//   method "Report" noweb from methods/report.txt           noweb: visitors of the web server can't
//   call it
//   comment "The phone of a firm"            on the table, form or method before it
//   picture 128 "Logo" from pictures/logo.png               in the library: number and name
//   method 3 from methods/visit.txt          the database's own: 1 start, 2 exit, 3 web connection,
//   4 web authentication

#include "tools/formcomp/compiled_forms.h"

namespace zv {

// By which a database knows the text styles and help tips of its text, in the order of the text.
// None: by their places.
struct NumbersInDatabase {
  std::vector<int16_t> styles, tips;
};

// For the builder of databases. Throws SourceError or std::runtime_error. Methods need
// OpenLanguage. `before` holds the resources of a database that gets them: its forms and methods
// stay, under their numbers, unless the text says something new of them.
CompiledForms CompileDatabase(const std::string& path, const ResFile& before = {},
                              const NumbersInDatabase& numbers = {});

}  // namespace zv
