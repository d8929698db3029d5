/*
 * Checks that edits of a form are undone and redone as whole steps. A FormEdit collects changes
 * and makes them one step when it goes out of scope, which is why the tests put edits in blocks of
 * their own and look at the editor after them. Whole forms are compared by the bytes they are
 * written as, single objects by keys looked up from their names.
 */
#include "design/formeditor/layout_editor.h"

#include <gtest/gtest.h>

#include <random>

#include "forms/model/layout/object_places.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

std::shared_ptr<RectObject> Box(PView name, int16_t left) {
  auto box = std::make_shared<RectObject>();
  box->name = name;
  // The order is top, left, bottom, right: a square of 10 by 10 whose left side is given.
  box->bounds = {0, left, 10, static_cast<int16_t>(left + 10)};
  return box;
}

std::string Stored(const LayoutEditor& editor) {
  const OwnedHandle bytes = editor.GetForm().Write();
  return {*bytes, static_cast<size_t>(GetHandleSize(bytes.get()))};
}

class LayoutEditorTest : public testing::Test {
 protected:
  LayoutEditorTest() { OpenTestResources(); }

  static DesignedForm Form() {
    DesignedForm form;
    auto group = std::make_shared<GroupObject>();
    group->members = {Box("inner", 50), Box("outer", 90)};
    group->bounds = {0, 50, 10, 100};
    // Page 0 has one object, page 1 two boxes and the group, page 2 nothing. The group's bounds
    // span its members exactly, from the left of inner to the right of outer.
    form.layout.pages = {{Box("behind", 0)}, {Box("a", 0), Box("b", 20), group}, {}};
    return form;
  }
  // The walk goes into groups as well and ends as soon as the callback returns true; 0 means that
  // no object has the name.
  ObjectKey Key(PView name) {
    ObjectKey key = 0;
    ForEachObject(editor.GetForm().pages, [&](const ObjectRef& object) {
      if (object->name == name) key = object->key;
      return key != 0;
    });
    return key;
  }
  // Makes one step of its own, unless a series lets it join the step before.
  void Move(PView name, int by, UndoSeries series = kNoSeries) {
    FormEdit edit(editor, UndoKind::kMove, series);
    edit.Change(Key(name), [=](LayoutObject& object) { OffsetObject(object, by, 0); });
  }
  Rect Bounds(PView name) { return editor.FindObject(Key(name))->bounds; }

  LayoutEditor editor{TableDefinition(), 1, Form()};
};

TEST_F(LayoutEditorTest, TakesBackWholeActions) {
  const std::string before = Stored(editor);
  {
    FormEdit edit(editor, UndoKind::kMove);
    // Two objects change in one edit, so a single Undo has to bring both back. Moving inner from
    // 50 to 45 also moves the left side of its group.
    for (const char* name : {"a", "inner"})
      edit.Change(Key(name), [](LayoutObject& object) { OffsetObject(object, -5, 0); });
  }
  EXPECT_EQ(Bounds("a").left, -5);
  EXPECT_EQ(editor.GetForm().pages[1][2]->bounds.left, 45) << "groups follow their members";
  EXPECT_TRUE(editor.IsChanged());
  const std::string after = Stored(editor);
  ASSERT_TRUE(editor.Undo());
  EXPECT_EQ(Stored(editor), before);
  EXPECT_FALSE(editor.IsChanged() || editor.GetSteps().CanUndo());
  ASSERT_TRUE(editor.Redo());
  EXPECT_EQ(Stored(editor), after);
}

TEST_F(LayoutEditorTest, WhatChangesNothingIsNoStep) {
  // An edit that ends with the same values and one that is cancelled both leave no step and no
  // mark of a change.
  Move("a", 0);
  {
    FormEdit edit(editor, UndoKind::kMove);
    edit.Change(Key("a"), [](LayoutObject& object) { object.bounds.left = 99; });
    edit.Cancel();
  }
  EXPECT_FALSE(editor.GetSteps().CanUndo() || editor.IsChanged());
  EXPECT_EQ(Bounds("a").left, 0);
}

TEST_F(LayoutEditorTest, ArrowKeysThatFollowEachOtherAreOneStep) {
  editor.Select({editor.GetPageObjects().front()->key});
  Move("a", 1, kArrowKeys);
  Move("a", 1, kArrowKeys);
  // The new selection ends the series. Without that, the move of b would join those of a, and the
  // first Undo would take back all three.
  editor.Select({Key("b")});
  Move("b", 1, kArrowKeys);
  editor.Undo();
  EXPECT_EQ(Bounds("b").left, 20);
  EXPECT_EQ(Bounds("a").left, 2);
  editor.Undo();
  EXPECT_EQ(Bounds("a").left, 0);
}

// Undo leads to the page where something happens, and selects what was selected there.
TEST_F(LayoutEditorTest, ShowsWhereItTakesBack) {
  editor.Select({Key("a")});
  Move("a", 7);
  editor.GotoPage(2);
  EXPECT_TRUE(editor.GetSelection().empty());
  editor.Undo();
  EXPECT_EQ(editor.GetPageNumber(), 1);
  EXPECT_EQ(editor.GetSelection(), std::vector{Key("a")});
}

TEST_F(LayoutEditorTest, PutsObjectsIntoGroupsAndTakesThemOut) {
  const ObjectKey group = editor.GetForm().pages[1][2]->key;
  {
    FormEdit edit(editor, UndoKind::kOrder);
    // A place inside a group names the page, the group's key and the position among the members.
    // The page loses a, which is now in the group, and so has two objects left: b and the group.
    edit.Place(Key("a"), {.page = 1, .group = group, .position = 0});
    edit.Remove({Key("inner")});
  }
  ASSERT_EQ(editor.GetForm().pages[1].size(), 2u);
  const LayoutPlace place = editor.FindPlace(Key("a"));
  EXPECT_EQ(std::tuple(place.page, place.group, place.position), std::tuple(1, group, size_t{0}));
  {
    FormEdit edit(editor, UndoKind::kDelete);
    edit.Remove({Key("a"), Key("outer")});
  }
  EXPECT_EQ(editor.GetForm().pages[1].size(), 1u) << "an empty group goes";
  // The first Undo brings back the group with a and outer in it, the second returns a to the page
  // and inner to the group.
  editor.Undo(), editor.Undo();
  EXPECT_EQ(editor.GetForm().pages[1].size(), 3u);
}

// Whoever gets the right to edit later begins with what others have stored.
TEST_F(LayoutEditorTest, TakesOverWhatOthersHaveStored) {
  Move("a", 7);
  DesignedForm stored = Form();
  stored.layout.pages[1].clear();
  // Taking over the stored form drops the move of a together with its undo step, since that step
  // belongs to a form that is no longer there.
  editor.ShowStored(stored);
  EXPECT_TRUE(editor.GetPageObjects().empty());
  EXPECT_FALSE(editor.IsChanged() || editor.GetSteps().CanUndo());
}

// After any edits, undoing all gives the first bytes, redoing all the last ones.
TEST_F(LayoutEditorTest, EditsAtRandomCanAllBeTakenBack) {
  // The fixed seed gives the same edits in each run, so a failure can be repeated.
  std::mt19937 random(7);
  const std::string first = Stored(editor);
  for (int n = 0; n < 1000; ++n) {
    std::vector<ObjectKey> all;
    ForEachObject(editor.GetForm().pages, [&](const ObjectRef& object) {
      all.push_back(object->key);
      return false;
    });
    FormEdit edit(editor, UndoKind::kProperty);
    // With no objects left the key is 0, which the editor has to bear in each of the cases below.
    // Positions go up to 4 and may lie beyond the end of a page.
    const ObjectKey one = all.empty() ? 0 : all[random() % all.size()];
    const LayoutPlace place{.page = static_cast<int32_t>(random() % 3), .position = random() % 5};
    switch (random() % 6) {
      case 0: edit.Insert(Box(std::to_string(n), n), place); break;
      case 1: edit.Remove({one}); break;
      case 2: edit.Place(one, place); break;
      case 3: edit.Properties().width = static_cast<int16_t>(n); break;
      default:
        edit.Change(one, [&](LayoutObject& object) {
          OffsetObject(object, static_cast<int>(random() % 9) - 4, 1);
        });
    }
  }
  const std::string last = Stored(editor);
  // The first bytes come back only if the history has kept all the steps of up to 1000 edits.
  while (editor.Undo()) {
  }
  EXPECT_EQ(Stored(editor), first);
  while (editor.Redo()) {
  }
  EXPECT_EQ(Stored(editor), last);
}

}  // namespace
}  // namespace zv
