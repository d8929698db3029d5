/*
 * Compiles a folder of form descriptions into resources and gathers warnings on the way. All forms
 * are parsed before the first is compiled, since a form may inherit from one that sorts behind it.
 * The checks look at a copy joined with its ancestors, while the form itself, without their items,
 * is what gets written. Methods are numbered first, because both the check of the id ranges and
 * the written form need their ids.
 */
#include "tools/formcomp/dialogs.h"

#include <algorithm>
#include <filesystem>

#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "tools/formcomp/form_checks.h"
#include "tools/formcomp/form_measures.h"
#include "tools/formcomp/form_parser.h"
#include "tools/formcomp/form_writer.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/rescomp/bodies.h"
#include "tools/rescomp/collection.h"

namespace zv {
namespace {

constexpr int kIdsOfStyleTable = 3000;

// In one order on every machine.
std::vector<std::string> FilesBelow(const std::string& folder, std::string_view ending) {
  std::vector<std::string> paths;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.path().string().ends_with(ending)) paths.push_back(entry.path().string());
  std::ranges::sort(paths);
  return paths;
}

// Which ids the forms of each folder may have.
class IdRanges {
 public:
  // The line "alerts 3000..3099 3200..3499" gives the folder alerts two ranges, and a second line
  // for alerts would add to them. A folder named without a range is known, but no form fits in it.
  IdRanges(const std::string& path, std::string_view text) {
    LineReader lines(path, text);
    while (lines.Peek()) {
      SourceLine line = lines.Take();
      auto& ranges = fRanges[line.TakeWord()];
      while (!line.AtEnd()) ranges.push_back(line.TakePair("..", 1, INT16_MAX));
    }
  }

  // The form and its methods must lie together in a single range. With alerts 3000..3099, form
  // 3098 with two object methods ends at 3100 and is refused. Only the name of the innermost
  // folder counts, not the path to it.
  void Check(const FormDescription& form, int lastId) const {
    const std::string folder =
        std::filesystem::path(form.place.file).parent_path().filename().string();
    const auto ranges = fRanges.find(folder);
    if (ranges == fRanges.end()) throw SourceError(form.place, "the folder has no ids");
    const bool fits = std::ranges::any_of(ranges->second, [&](const auto& range) {
      return range.first <= form.id && lastId <= range.second;
    });
    if (!fits) throw SourceError(form.place, "the ids lie outside those of " + folder);
  }

 private:
  std::map<std::string, std::vector<std::pair<int, int>>> fRanges;
};

using FormsByName = std::map<std::string, FormDescription>;

// Names must be unique across all folders, because forms inherit from each other by name. The map
// also sets the order in which forms are compiled: by name, not by path.
FormsByName ParseForms(const std::string& folder, const FormSettings& settings) {
  FormsByName forms;
  for (const std::string& path : FilesBelow(folder, ".form")) {
    const FormDescription form = ParseForm(path, ReadWholeFile(path), settings);
    if (!forms.emplace(form.name, form).second)
      throw SourceError(form.place, "there is another form of this name");
  }
  return forms;
}

// As the user will see it: with what it inherits on every page.
FormDescription WithInheritedItems(FormDescription form, const FormsByName& forms) {
  // Among n forms, a chain without a loop has at most n - 1 ancestors, so the nth step proves a
  // loop. If A and B inherit each other, the second step from A reaches 2 >= 2 and throws.
  size_t generations = 0;
  for (std::string name = form.inheritedForm; !name.empty();) {
    const auto base = forms.find(name);
    if (base == forms.end()) throw SourceError(form.place, "there is no form " + name);
    if (++generations >= forms.size()) throw SourceError(form.place, "a form inherits itself");
    // Each insertion goes to the front, so page 1 is put in before page 0 to end up behind it.
    // Older ancestors land further in front, and the form's own items stay last.
    for (const size_t page : {1, 0}) {
      const std::vector<FormItem>& items = base->second.pages[page];
      form.pages[0].insert(form.pages[0].begin(), items.begin(), items.end());
    }
    name = base->second.inheritedForm;
  }
  return form;
}

void KeepRowsInOrder(FormDescription& form) {
  for (std::vector<FormItem>& items : form.pages)
    ForEachItem(items, [](FormItem& item) { item.keepsOrder = true; });
}

// Gives each method the next id behind the form's, and the objects the ids of theirs.
void AddMethods(FormDescription& form, int& lastId, Collection& collection) {
  // The form's own method, which names no object, shares the id of the form. Form 3010 with such a
  // method and two object methods yields 3010, 3011 and 3012, and leaves lastId at 3012.
  for (const FormMethod& method : form.methods) {
    const auto id = static_cast<int16_t>(method.object.empty() ? form.id : ++lastId);
    if (!method.object.empty() && !GiveMethod(form, method.object, id))
      throw SourceError(method.place, "the form has no object " + FromProgramText(method.object));
    collection.Add({.type = kCodeType,
                    .id = id,
                    .name = method.object.empty() ? form.name : method.object,
                    .data = CompileMethod(method)},
                   id, method.place);
  }
}

void AddStyleTable(int16_t formId, Collection& collection) {
  // The division drops the remainder: form 3205 gives 1 * 3000, so all forms from 3000 to 5999
  // share table 3000. The first of them adds it, and the others find it there.
  const auto id = static_cast<int16_t>(formId / kIdsOfStyleTable * kIdsOfStyleTable);
  if (collection.Has(kStylesType, id)) return;
  constexpr uint16_t kVersion = 376;
  ByteWriter table;
  table.U16(0);
  table.U16(kVersion);
  collection.Add({.type = kStylesType, .id = id, .data = std::string(table.View())}, id, {"", 0});
}

}  // namespace

CompiledForms CompileDialogs(const std::string& folder) {
  const auto read = [&](const char* name, auto parse) {
    const std::string path = folder + "/" + name;
    return parse(path, ReadWholeFile(path));
  };
  const FormSettings settings{.styles = read("styles.def", ParseFontStyles),
                              .pictureFolder = folder};
  const IdRanges ids =
      read("ids.def", [](const auto& path, const auto& text) { return IdRanges(path, text); });
  FormContracts contracts;
  for (const std::string& path : FilesBelow(folder, ".contract"))
    contracts.Add(path, ReadWholeFile(path));

  CompiledForms result;
  Collection collection;
  FormsByName forms = ParseForms(folder, settings);
  for (auto& [name, form] : forms) {
    // A separate copy, made before the form is changed: inherited items must count for contracts
    // and overlaps, yet must not be written into each heir.
    const FormDescription whole = WithInheritedItems(form, forms);
    contracts.Check(whole);
    std::ranges::move(CheckForm(whole), std::back_inserter(result.warnings));
    std::ranges::move(CheckMeasures(whole), std::back_inserter(result.warnings));
    KeepRowsInOrder(form);
    int lastId = form.id;
    AddMethods(form, lastId, collection);
    ids.Check(form, lastId);
    AddStyleTable(form.id, collection);
    collection.Add({.type = kFormType, .id = form.id, .name = name, .data = WriteForm(form)},
                   form.id, form.place);
  }
  // The methods that forms call by name: none.
  collection.Add({.type = kMethodsType, .id = 0, .data = std::string(2, '\0')}, 0, {folder, 0});
  result.resources = collection.Finish();
  return result;
}

}  // namespace zv
