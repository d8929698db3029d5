// What references in texts, and pictures that are tied to fields, show of the current record.
#pragma once

#include <string>

#include "chart/document/chart_document.h"
#include "lang/tokens/token_text.h"

namespace zv {

// A field by its name, "[Companies]Name", else a formula; a single name is a variable.
ChartReference MakeReference(std::string_view typed, Notation notation);
ChartReference MakeFieldReferenceTo(int16_t table, int16_t field);

// Its value, or its name between quotes, as users write it. What has no value shows as a blank.
// Formulas that users may not type aren't run: then there is nothing, and the text stays.
std::optional<std::string> ShownText(const ChartReference& reference, bool showsValues);

std::string NameOfReference(const ChartReference& reference);

// Brings all of them up to date. False: nothing has changed. The page doesn't count as changed.
bool RefreshReferences(ChartDocument& document);
// The same for a page that shows already, when another record may be current. While none of its
// tables has one, as after the record's form has closed, the page stays as it is.
bool FollowRecords(ChartDocument& document);
// The same for one object. False: it is as it was.
bool RefreshObject(ChartObject& object, bool showsValues);

// Another picture in an object, scaled as the user has scaled the one before. Null: none.
void ReplacePicture(ChartObject& object, std::shared_ptr<const OwnedHandle> picture);

}  // namespace zv
