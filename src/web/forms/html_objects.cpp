/*
 * Turns one object of a form into HTML. WriteObjectAsHtml chooses by the kind of the record;
 * ObjectWriter writes texts, fields and active objects, and pictures and subforms go to functions
 * of their own. A value that the visitor may change becomes an input, another one styled text. For
 * inputs, the value of the form is noted in `taken` of the page, and then what the visitor has
 * left in `left` takes its place on the screen. So `taken` tells what the form holds, even where
 * the page shows something else.
 */
#include "web/forms/html_objects.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/model/runtime/text_entry.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "web/forms/entry_checks.h"
#include "web/forms/html_pictures.h"
#include "web/forms/input_labels.h"
#include "web/forms/input_names.h"
#include "web/forms/row_table.h"
#include "web/pages/page_links.h"
#include "web/pages/tag_values.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

constexpr int32_t kLongestText = 32700, kLongestNumber = 80, kLongestAlpha = 20;
constexpr std::string_view kLabel = "<LABEL>", kLabelEnd = "</LABEL>";  // a click on it counts
constexpr uint8_t kBold = 1, kItalic = 2, kUnderline = 4;

// The length of the field counts for alpha values alone. Numbers, dates and times share one limit,
// as they are typed as text.
int32_t MaximumLength(uint8_t type, int32_t alphaLength) {
  switch (type) {
    case kZvAlpha: return alphaLength;
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvDate:
    case kZvTime: return kLongestNumber;
    default: return kLongestText;
  }
}

// A wide and a narrow letter are measured in the font of the object; if they are equal,
// WriteStyled adds TT. With another character set nothing is measured.
bool HasOneWidth(const TextLook& text) {
  if (gWebSettings.characterSet != 0) return false;
  const FontSaver saver;
  UseFontOf(text);
  return CharWidth('M') == CharWidth('i');
}

int32_t ColumnsIn(int32_t width) {
  // Measured at the first call and kept for all later ones. If the font gives no width, 7 pixels
  // stand in, so that the division below can't fail: a width of 140 then gives 20 columns.
  static const int32_t column = [] {
    const FontSaver saver;
    UseFontOf({.size = 12});
    const int32_t average = (CharWidth('M') + CharWidth('i')) / 2;
    return average > 0 ? average : 7;
  }();
  return std::max(width / column, 1);
}

// The colour of what is written while it lives.
class ColourScope {
 public:
  // A colour of 0 or below writes no tag, and the destructor then writes no end either. Scopes end
  // in reverse order, which keeps the tags nested.
  ColourScope(int32_t colour, HtmlWriter& html) : fHtml(html), fIsSet(colour > 0) {
    if (!fIsSet) return;
    char text[8];
    // Padded to six digits: 255 becomes #0000FF. The mask keeps the text at seven characters,
    // which with the closing zero just fill the buffer.
    std::snprintf(text, sizeof text, "#%06X", static_cast<uint32_t>(colour) & 0xFFFFFF);
    html.Open("FONT").Attribute("color", std::string_view(text)).Close();
  }
  ~ColourScope() {
    if (fIsSet) fHtml.Raw("</FONT>");
  }
  ColourScope(const ColourScope&) = delete;
  ColourScope& operator=(const ColourScope&) = delete;

 private:
  HtmlWriter& fHtml;
  const bool fIsSet;
};

// Holds references to the page and the output, so both must outlive it. It keeps nothing from one
// object to the next.
class ObjectWriter {
 public:
  ObjectWriter(const WebFormPage& page, HtmlWriter& html) : fPage(page), fHtml(html) {}

  // "{page.htm}" stands for that page where the designer has written it, and not in a value.
  void WebWriteTextObject(const TextRecord& record, const VFormObject* object) {
    // The text as designed comes from the running object. Without one, or if it has none, the
    // characters of the record must do.
    std::string_view written = object ? object->GetSourceText() : std::string_view();
    if (written.empty()) written = record.characters;
    // The source decides, but the characters are shown. So a value that begins with a brace
    // remains text if the source doesn't begin with one.
    if (!written.starts_with('{')) return WriteStyled(record.text, record.characters);
    const std::string_view name = written.substr(1);
    std::string included;
    // The name ends at the closing brace, and what follows that is dropped. If there is no closing
    // brace, the whole rest is the name. A row of dashes shows that the page wasn't found.
    const bool isThere = IncludePage(name.substr(0, name.find('}')), {}, included);
    fHtml.Raw(isThere ? std::string_view(included) : "------------------------");
  }

  void WebWriteFieldObject(VFormObject& object, const FieldObjectRecord& record) {
    const VFormObject::FieldInfo info = object.GetFieldInfo();
    // Table 0 in the record means the table of the form.
    const int16_t table = record.table != 0 ? record.table : fPage.form.GetTableNumber();
    const TableDefinition owner = info ? FindOwningTable(info.definition) : TableDefinition();
    // Without a field behind the object, or without the right to load records of its table, not
    // even an empty place is written.
    if (!owner || !MayAccessRecords(owner->number, RecordAccess::kLoad)) return;
    const FieldRecord& field = info.definition.Field(info.field);
    const std::string name = WebInputNameOf(object);
    const TableState* state = StateOfTable(owner->number);
    // Entry into a new record needs the right to create records, into an existing one the right to
    // modify them.
    const bool isNew = state && state->record == kNewRecord;
    const auto needed = isNew ? RecordAccess::kCreate : RecordAccess::kModify;
    // The second case keeps an input open for what the visitor has already entered while others
    // hold the record. The right to change records is needed in both.
    const bool mayEnter = MayAccessRecords(owner->number, needed) &&
                          (MayEnter(object) || WaitsForOthers(table, name));
    switch (field.type) {
      case kSubtableField: return;
      case kPictureField:
        // Pictures go by table and field, not by the name that inputs have.
        if (HasPicture(object)) WriteImage(record, WebFieldInputName(table, record.field));
        return;
      case kBooleanField:
        return WebWriteBooleanFieldInput(record, name, object.GetBoolValue(), mayEnter);
      case kTextField: return WriteValue(object, record, name, field.type, 0, mayEnter);
      default: return WriteValue(object, record, name, field.type, field.length, mayEnter);
    }
  }

  void WebWriteActiveObject(VFormObject& object, const ActiveObjectRecord& record) {
    // Two names: that of the variable serves links to pictures, tabs and plug-in areas, the other
    // one serves inputs.
    const std::string variable = WebVariableInputName(record.variable, record.isInterprocess);
    const std::string name = WebInputNameOf(object);
    switch (record.displayType) {
      case kEntryDisplay:
      case kShownTextDisplay:
        // The value decides here, not the display type: a variable that holds a picture can't be
        // entered as text.
        if (HasPicture(object)) return WriteImage(record, variable);
        return WriteValue(object, record, name, object.GetValueType(), kLongestAlpha,
                          record.displayType == kEntryDisplay && MayEnter(object));
      case kButtonDisplay:
      case kDefaultButtonDisplay: {
        const ColourScope colour(record.text.foreColour, fHtml);
        fHtml.Open("INPUT").Attribute("Type", std::string_view("submit")).Attribute("Name", name);
        // The title is also the value that browsers send for the button pressed.
        fHtml.Attribute("Value", object.GetFormatText().View());
        fHtml.Mark("disabled", object.IsDisabled()).Close().Line("");
        return;
      }
      case kRadioButtonDisplay:
        // Radio buttons of a group share a name, so the value must tell them apart: it is the
        // variable of the button. A check box has a name of its own and sends "on".
        return WriteSwitch(object, record, "radio", name, record.variable.View());
      case kCheckBoxDisplay: return WriteSwitch(object, record, "checkbox", name, "on");
      case kPopupDisplay5:
      case kArrayDisplay:
      case kPopupListDisplay:
      case kComboBoxDisplay:
      case kDropDownListDisplay: return WriteList(object, record, name);
      case kTabControlDisplay: return WriteTabs(object, record, variable);
      case kAreaDisplay:
      case kPluginAreaDisplay: return WebWritePluginArea(object, variable);
      // Invisible buttons end here too. They come into the page with the picture that lies under
      // them.
      default: return;
    }
  }

  // The plug-in writes it, or shows a picture.
  void WebWritePluginArea(VFormObject& object, const std::string& name) {
    auto* area = dynamic_cast<VFormObject_Plugin*>(&object);
    if (!area) return;
    const ZvEvent answer = area->SendFromBrowser({.what = kZvAreaHtml});
    // For HTML, `message` is the address of the text and `when` its length. The plug-in gets both
    // back in a second event, which must come after the text has been written.
    if (answer.modifiers == kZvWebHtml && answer.message != 0) {
      fHtml.Raw({reinterpret_cast<const char*>(answer.message), answer.when});
      area->SendFromBrowser(
          {.what = kZvAreaHtmlUsed, .message = answer.message, .when = answer.when});
    }
    const bool isMap = answer.modifiers == kZvWebImageMap;
    // An answer with HTML ends here too, as does one of an unknown kind.
    if (!isMap && answer.modifiers != kZvWebPicture) return;
    // Taken once, so that the map and its picture have the same number in their links.
    const std::string place = name + "/" + std::to_string(NewWebImageId());
    // Browsers send the place of a click on an ISMAP picture only if a link surrounds it; they add
    // it to the address of that link.
    if (isMap) fHtml.Open("A").Attribute("HREF", fPage.LinkTo("Zvmap/" + place)).Close();
    fHtml.Open("IMG").Mark("ISMAP", isMap).Attribute("Src", fPage.LinkTo("Zvimg/" + place));
    fHtml.Attribute("alt", std::string_view("Image Field")).Close();
    fHtml.Line(isMap ? "</A>" : "");
  }

 private:
  // Lists show their rows for reading alone. Objects that aren't made for text entry give a null
  // pointer here and refuse too.
  bool MayEnter(VFormObject& object) const {
    auto* entry = dynamic_cast<VFormObject_TextEntry*>(&object);
    return !fPage.form.IsListForm() && entry && entry->MayChangeValue();
  }

  // The visitor has changed a field of a related record before others came to work on that, and
  // sends it again when they are done.
  bool WaitsForOthers(int16_t table, const std::string& name) const {
    // `table` may have no state, hence the test before its members are read. If the record is
    // gone, there is nothing to wait for.
    const TableState* state = StateOfTable(table);
    return LeftValue(name) && state && state->isReleased && state->lockedByOther &&
           WhoLockedRecord(table, state->record) != kRecordIsGone;
  }

  static bool HasPicture(VFormObject& object) {
    TypedValue value;
    object.GetValue(value);
    // A value of the picture type without data counts as no picture.
    return value.type == kZvPicture && value.bytes.data;
  }

  void WriteImage(const FormObjectRecord& object, const std::string& name) {
    const TableState* state = StateOfTable(fPage.form.GetTableNumber());
    // Rows of a list show the same field, so the link needs the record too: for record 12, "*12"
    // follows the name. Variables get no such addition.
    const std::string record =  // of a row
        fPage.form.IsListForm() && state && object.kind == kFieldObject
            ? "*" + std::to_string(state->record)
            : std::string();
    const std::string place = "Zvimg/" + name + record + "/" + std::to_string(NewWebImageId());
    fHtml.Open("IMG").Attribute("Src", fPage.LinkTo(place));
    // Without a height, browsers keep the proportions of the picture.
    fHtml.Attribute("Width", object.bounds.right - object.bounds.left);
    fHtml.Attribute("alt", std::string_view("Image Field")).Close().Line("");
  }

  void WriteStyled(const TextLook& look, std::string_view text) {
    const ColourScope colour(look.foreColour, fHtml);
    // The marks open in this order and close in reverse, so bold italic text becomes
    // <B><I>text</I></B>.
    const struct {
      bool isOn;
      const char *begin, *end;
    } marks[] = {{(look.face & kBold) != 0, "<B>", "</B>"},
                 {(look.face & kItalic) != 0, "<I>", "</I>"},
                 {(look.face & kUnderline) != 0, "<U>", "</U>"},
                 {HasOneWidth(look), "<TT>", "</TT>"}};
    for (const auto& mark : marks)
      if (mark.isOn) fHtml.Raw(mark.begin);
    fHtml.Text(text);
    for (auto mark = std::rbegin(marks); mark != std::rend(marks); ++mark)
      if (mark->isOn) fHtml.Raw(mark->end);
  }

  void WriteValue(VFormObject& object, const ControlRecord& record, const std::string& name,
                  uint8_t type, int32_t alphaLength, bool mayEnter) {
    VMacText text;
    // Text for reading has the format of the object. An input gets the plain value instead, as the
    // visitor edits it and it comes back.
    if (!mayEnter) {
      object.FormatValueText(text);
      return WriteStyled(record.text, text.GetView());
    }
    object.GetValueText(text);
    // As it comes back.
    NoteTaken(name, WithOwnLineEnds(TextFromOutside(std::string(text.GetView()))));
    // An entry that the form hasn't taken goes back into the input, so the visitor needn't type it
    // again. This must follow NoteTaken, which is to get the value of the form.
    if (const std::optional<std::string>* left = LeftValue(name); left && *left)
      text = VMacText(WithOwnLineEnds(**left));
    const Rect& bounds = record.bounds;
    // An object 50 pixels high with lines of 16 has 3 rows. One lower than a line still has 1.
    const int32_t rows = std::max((bounds.bottom - bounds.top) / LineHeight(record.text), 1);
    const int32_t columns = ColumnsIn(bounds.right - bounds.left);
    const ColourScope colour(record.text.foreColour, fHtml);
    // Browsers drop the line ends of an input, and would send the text back without them.
    const bool hasLines = text.GetView().find_first_of("\r\n") != PView::npos;
    // Height alone isn't enough: a date in a place three lines high stays a one-line input.
    if (hasLines || (rows > 1 && (type == kZvText || type == kZvUndefined))) {
      fHtml.Open("TEXTAREA").Attribute("Name", name);
      fHtml.Attribute("rows", rows).Attribute("cols", columns);
      WebWriteRangeCheckAttribute(object, record, type, fHtml);
      Describe(object);
      // Browsers drop a line end behind the tag.
      fHtml.Close().Line("").Text(text.GetView(), HtmlWriter::Lines::kAsTheyAre);
      fHtml.Line("</TEXTAREA>");
      return;
    }
    fHtml.Open("INPUT").Attribute("Type", std::string_view("text")).Attribute("Name", name);
    fHtml.Attribute("Value", text.GetView()).Attribute("Size", columns);
    fHtml.Attribute("Maxlength", MaximumLength(type, alphaLength));
    WebWriteRangeCheckAttribute(object, record, type, fHtml);
    Describe(object);
    fHtml.Close().Line("");
  }

  // In the tag of its input.
  void Describe(VFormObject& object) {
    fHtml.Attribute("Aria-label", WebLabelOf(fPage.form.CurrentChain(), object.GetRecord()));
    EntryHost* entry = fPage.form.GetInputContext();
    // At most the object that has the entry in the form gets the mark, so the cursor of the
    // browser starts there. A form may have no entry host.
    fHtml.Mark("autofocus", entry && entry->GetCurrentObject() == &object);
  }

  // None: it is off. The buttons of a group have one name.
  void NoteTaken(const std::string& name, std::optional<std::string> value) {
    // Two buttons of a group, in either order: the one that is on overwrites the none of the
    // other, and a none that comes later changes nothing. So the group keeps the value of its
    // chosen button.
    if (fPage.taken && value)
      fPage.taken->insert_or_assign(name, std::move(value));
    else if (fPage.taken)
      fPage.taken->try_emplace(name);
  }

  // Null: the form has taken it.
  const std::optional<std::string>* LeftValue(const std::string& name) const {
    // Three answers: null if nothing was left, a pointer to none if a switch was left off, and a
    // pointer to the text otherwise. Callers must test both levels.
    const auto found = fPage.left.find(name);
    return found == fPage.left.end() ? nullptr : &found->second;
  }

  // Of two titles, each has a radio button.
  void WebWriteBooleanFieldInput(const ControlRecord& record, const std::string& name, bool isOn,
                                 bool mayEnter) {
    // The format holds the titles: "Yes;No" gives two radio buttons, while "Paid" gives one check
    // box with that title.
    const std::string_view format = record.format.View();
    const size_t end = format.find(';');
    const bool sendsOff = end != format.npos;
    // Noted as browsers send it: a check box that is off sends nothing, so it gets none, but the
    // second radio button sends "off".
    if (mayEnter && (isOn || sendsOff))
      NoteTaken(name, isOn ? "on" : "off");
    else if (mayEnter)
      NoteTaken(name, {});
    // A check box left off is none and a radio button left off is "off"; both count as off.
    if (const auto* left = LeftValue(name)) isOn = *left && **left != "off";
    const auto write = [&](std::string_view type, std::string_view value, bool isChecked,
                           std::string_view title) {
      fHtml.Raw(kLabel).Open("INPUT").Attribute("Type", type).Attribute("Name", name);
      // Browsers send "on" for a checked box without a value, which is what was noted above.
      if (!value.empty()) fHtml.Attribute("Value", value);
      fHtml.Mark("checked", isChecked).Mark("disabled", !mayEnter).Close().Text(title);
      fHtml.Line(kLabelEnd);
    };
    if (end == format.npos) return write("checkbox", "", isOn, format);
    write("radio", "on", isOn, format.substr(0, end));
    write("radio", "off", !isOn, format.substr(end + 1));
  }

  void WriteSwitch(VFormObject& object, const ActiveObjectRecord& record, std::string_view type,
                   const std::string& name, std::string_view value) {
    const ColourScope colour(record.text.foreColour, fHtml);
    const auto* left = LeftValue(name);
    // Browsers don't send disabled inputs, so there is nothing to compare later.
    if (!object.IsDisabled())
      NoteTaken(name, object.GetBoolValue() ? std::optional(std::string(value)) : std::nullopt);
    // For radio buttons, what was left names the variable of the chosen one, so just the button
    // with that value is on. With none, all are off.
    const bool isOn = left ? *left == value : object.GetBoolValue();
    fHtml.Raw(kLabel).Open("INPUT").Attribute("Type", type).Attribute("Name", name);
    fHtml.Attribute("Value", value).Mark("checked", isOn).Mark("disabled", object.IsDisabled());
    fHtml.Close().Text(object.GetFormatText().View()).Line(kLabelEnd);
  }

  static std::string ElementText(const TypedValue& array, int32_t index, std::string_view format) {
    TypedValue element;
    // The element must be released after its text is made and before the return. An empty format
    // is passed on as none at all.
    GetArrayElementValue(array, index, kNoElement, element);
    std::string text =
        FormatValueForPage(element, format.empty() ? std::nullopt : std::optional(format));
    ReleaseElementValue(element);
    return text;
  }

  void WriteList(VFormObject& object, const ActiveObjectRecord& record, const std::string& name) {
    TypedValue array;
    object.GetValue(array);
    const int32_t count = GetArraySize(array);
    // Below 0 the value isn't an array. An empty array still gets its list, without elements.
    if (count < 0) return;
    const ColourScope colour(record.text.foreColour, fHtml);
    fHtml.Open("SELECT").Attribute("Name", name);
    const Rect& bounds = record.bounds;
    // At least 2 lines, because browsers show a list of size 1 as a pop-up. A height of 48 with
    // lines of 16 gives 50 / 16 = 3.
    if (record.displayType == kArrayDisplay)
      fHtml.Attribute("Size",
                      std::max((bounds.bottom - bounds.top + 2) / LineHeight(record.text), 2));
    Describe(object);
    fHtml.Mark("disabled", object.IsDisabled()).Close().Line("");
    // The number of the element as text, just as the options below send it.
    if (!object.IsDisabled()) NoteTaken(name, std::to_string(array.array.current));
    // Browsers would choose the first one.
    const auto* left = LeftValue(name);
    // What was left is a number too. Text that isn't one becomes 0, which is no choice.
    const int32_t chosen =
        left && *left ? std::atoi((*left)->c_str()) : static_cast<int32_t>(array.array.current);
    const bool hasChoice = chosen >= 1 && chosen <= count;
    // The option added here has the value 0, outside the elements, which count from 1. A combo box
    // shows element 0 in it, the others leave it empty.
    if (record.displayType != kArrayDisplay && !hasChoice) {
      fHtml.Open("OPTION").Mark("Selected", true).Attribute("Value", 0).Close();
      if (record.displayType == kComboBoxDisplay)
        fHtml.Text(ElementText(array, 0, record.format.View()), HtmlWriter::Lines::kAsTheyAre);
      fHtml.Line("</OPTION>");
    }
    for (int32_t i = 1; i <= count; ++i) {
      fHtml.Open("OPTION").Mark("Selected", i == chosen).Attribute("Value", i).Close();
      fHtml.Text(ElementText(array, i, record.format.View()), HtmlWriter::Lines::kAsTheyAre)
          .Line("");
    }
    fHtml.Line("</SELECT>");
  }

  void WriteTabs(VFormObject& object, const ActiveObjectRecord& record, const std::string& name) {
    TypedValue array;
    object.GetValue(array);
    std::vector<std::string> labels;
    // For a value that isn't an array the size is below 0, and the loop doesn't run.
    for (int32_t i = 1; i <= GetArraySize(array); ++i)
      labels.push_back(ElementText(array, i, record.format.View()));
    // The fixed choices of the record serve where there is no array. An array that is empty
    // doesn't fall back on them, and no tabs are written.
    if (GetArraySize(array) < 0 && record.choices)
      for (const PStr<255>& choice : *record.choices) labels.emplace_back(choice.View());
    if (labels.empty()) return;
    for (size_t i = 0; i < labels.size(); ++i) {
      const std::string number = std::to_string(i + 1);
      // The page of the form decides, not the current element of the array. Its tab is plain text,
      // as it leads nowhere else.
      const bool isCurrent = static_cast<int32_t>(i) + 1 == fPage.form.GetCurrentPage();
      if (!isCurrent)
        fHtml.Open("A")
            .Attribute("HREF", fPage.LinkTo("ZvTAB/" + name + "=" + number))
            .Attribute("ONCLICK", std::string_view(kSendsForm))
            .Close();
      // A tab without a label shows its number, so that the link has something to click on.
      fHtml.Text(labels[i].empty() ? number : labels[i], HtmlWriter::Lines::kAsTheyAre);
      fHtml.Raw(isCurrent ? "  " : "</A>  ");
    }
    fHtml.Raw("<BR><HR><BR>");
  }

  const WebFormPage& fPage;
  HtmlWriter& fHtml;
};

}  // namespace

void WriteObjectAsHtml(const WebFormPage& page, const FormObjectRecord& object, HtmlWriter& html) {
  ObjectWriter writer(page, html);
  // May be null. Texts and pictures can do with the record alone; fields, subforms and active
  // objects are then left out.
  VFormObject* running = ObjectOf(&object);
  switch (object.kind) {
    case kTextObject:
    // Of a group box just the title is written, in the same way as a text.
    case kGroupBoxObject:
      return writer.WebWriteTextObject(static_cast<const TextRecord&>(object), running);
    // A line becomes a horizontal rule, whatever its direction and length in the form.
    case kLineObject: html.Line("<HR>"); return;
    case kPictureObject:
    case kLibraryPictureObject:
      return WebWritePictureObject(page, static_cast<const PictureRecord&>(object), html);
    case kFieldObject:
      if (running)
        writer.WebWriteFieldObject(*running, static_cast<const FieldObjectRecord&>(object));
      return;
    case kSubformObject:
      if (running) WriteSubform(page, *running, html);
      return;
    case kActiveObject:
      if (running)
        writer.WebWriteActiveObject(*running, static_cast<const ActiveObjectRecord&>(object));
      return;
    default: return;
  }
}

}  // namespace zv
