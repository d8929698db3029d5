// Text styles that a house uses in all of its databases: a document "Zv Marketry.Zxr" beside the
// program.
#pragma once

namespace zv {

// When a database opens: its styles become those of the document, if they differ, the user may
// design, and nobody edits them.
void TakeStyleKit();

}  // namespace zv
