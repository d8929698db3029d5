/*
 * Tests a resource file whose resources are the forms of a structure kept by the host, with the
 * host replaced by a small fake in memory. Requests reach the fake in two ways: numbered callbacks
 * go to CallForms, and structure calls go to the functions set in gStructure. Both work on gForms,
 * which the tests fill beforehand and inspect afterwards. SetUp has to install both before a test
 * makes its VDesignResFile.
 */
#include "toolbox/system/files/design_resource_file.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <set>
#include <string>

#include "toolbox/core/startup.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr ResType kForm = "Form"_4;

// A structure with forms by number, and who holds which of them.
struct Forms {
  // The fake owns these handles: TearDown disposes of whatever is still in the map.
  std::map<int32_t, Handle> forms;
  std::set<Handle> locked, purgeable;
  std::set<int32_t> heldByOthers;
  // Number of the current file; -1 stands for no open structure.
  int16_t file = 12;
};
Forms gForms;

void CallForms(int16_t selector, HostCallBlock* block) {
  block->error = 0;
  const Handle handle = reinterpret_cast<Handle>(block->handle);
  // Selectors arrive as negative numbers, so -310 is handled by case 310. One without a case
  // reports error -1.
  switch (-selector) {
    case 310:
      // A request for a new number is always answered with 500, written back to long2 before the
      // same field is used as the key. A second such request would replace the first entry.
      if (block->flag1) block->long2 = 500;
      gForms.forms[static_cast<int32_t>(block->long2)] = handle;
      break;
    case 314: gForms.purgeable.insert(handle); break;
    case 347: block->shortArg1 = gForms.file; break;
    // One field carries the new file in and the former one out: with 40 current and 12 passed, 12
    // is stored and 40 goes back.
    case 384: block->shortArg1 = std::exchange(gForms.file, block->shortArg1); break;
    case 439: gForms.locked.erase(handle); break;
    case 322: break;
    default: block->error = -1;
  }
}

class DesignResources : public testing::Test {
 protected:
  void SetUp() override {
    ToolboxInit(CallForms);
    gForms = {};
    gStructure.Get = [](StructureCall& call) {
      const auto found = gForms.forms.find(call.id);
      call.handle = found == gForms.forms.end() ? nullptr : found->second;
      call.error = call.handle ? 0 : -5;
      const bool isHeld = gForms.heldByOthers.contains(call.id);
      // On entry the flag asks for the form for editing; on return it tells that someone else
      // holds it. The lock is therefore recorded before the flag is overwritten.
      if (call.flag && call.handle && !isHeld) gForms.locked.insert(call.handle);
      call.flag = call.flag && isHeld;
    };
    // Builds a bare list of big-endian 16-bit numbers without a count, two bytes for each form.
    // The map is sorted, so forms added as 4, 2, 8 are listed as 2, 4, 8. The handle is
    // dereferenced after the resize, which may move its block.
    gStructure.IdList = [](StructureCall& call) {
      call.handle = NewHandle(0);
      for (const auto& [id, form] : gForms.forms) {
        const Size size = GetHandleSize(call.handle);
        SetHandleSize(call.handle, size + 2);
        const be16 stored(static_cast<int16_t>(id));
        std::memcpy(*call.handle + size, &stored, sizeof stored);
      }
    };
    gStructure.NameList = [](StructureCall& call) {
      // Names lie in slots of 32 bytes that start with a length byte, so 70 bytes hold two slots
      // and 6 left over. The length 40 in the second slot cannot fit, and that name is expected to
      // read as empty.
      call.handle = NewHandleClear(70);  // two names and a rest
      std::memcpy(*call.handle, "\5first", 6);
      (*call.handle)[32] = 40;  // longer than its slot
    };
    // Erasing drops the entry without disposing of its handle.
    gStructure.Remove = [](StructureCall& call) {
      call.error = gForms.forms.erase(call.id) ? 0 : -5;
    };
  }
  void TearDown() override {
    for (const auto& [id, form] : gForms.forms) DisposeHandle(form);
    gForms = {};
    gStructure = {};
    ToolboxShutdown();
  }
};

TEST_F(DesignResources, TakeFormsForEditing) {
  VDesignResFile file;
  ASSERT_EQ(file.AddResource(kForm, 3, "Name", "abc", 3), 3);
  const Handle form = gForms.forms[3];
  EXPECT_EQ(std::string(*form, 3), "abc");
  EXPECT_EQ(file.AddResource(kForm, kNewResourceID, {}, "new", 3), 500);

  bool heldByOther = true;
  EXPECT_EQ(file.GetResource(kForm, 3, &heldByOther), form);
  EXPECT_FALSE(heldByOther);
  EXPECT_EQ(file.GetResource(kForm, 3, &heldByOther), form);
  // Looking at it while it is edited gives nothing back.
  EXPECT_TRUE(file.Exists(kForm, 3));
  EXPECT_TRUE(gForms.locked.contains(form));
  EXPECT_FALSE(gForms.purgeable.contains(form));

  file.ReleaseResourceByID(kForm, 3);
  EXPECT_TRUE(gForms.locked.empty());
  EXPECT_TRUE(gForms.purgeable.contains(form));

  gForms.heldByOthers.insert(500);
  EXPECT_TRUE(file.GetResource(kForm, 500, &heldByOther));
  EXPECT_TRUE(heldByOther);
}

TEST_F(DesignResources, KeepTheLockOfTextsThatAreEdited) {
  VDesignResFile file;
  // A string list with a 16-bit count of 1, then the length 3 and "one": 2 + 1 + 3 = 6 bytes.
  file.AddResource("STR#"_4, 9, {}, "\0\1\3one", 6);
  bool heldByOther;
  file.GetResource("STR#"_4, 9, &heldByOther);
  VText text;
  file.GetString(text, 9, 1);
  EXPECT_TRUE(text.EqualsCString("one"));
  EXPECT_EQ(file.GetStringList(9)->GetCount(), 1);
  // Reading strings from the list must not release the form, since the lock belongs to the edit
  // begun by GetResource.
  EXPECT_EQ(gForms.locked.size(), 1u);
  EXPECT_TRUE(gForms.purgeable.empty());
}

TEST_F(DesignResources, AreListedAndRemoved) {
  VDesignResFile file;
  for (const int16_t id : {4, 2, 8}) file.AddResource(kForm, id, {}, nullptr, 1);
  const auto ids = file.GetIDs(kForm);
  ASSERT_EQ(ids->GetCount(), 3);
  EXPECT_EQ(ids->GetWord(1), 2);
  const auto names = file.GetNames(kForm);
  ASSERT_EQ(names->GetCount(), 2);
  EXPECT_TRUE(names->GetAt(1)->EqualsCString("first"));
  EXPECT_TRUE(names->GetAt(2)->IsEmpty());
  // Disposed of here because Remove only forgets the handles; once the map is empty TearDown has
  // nothing left to free.
  for (const auto& [id, form] : gForms.forms) DisposeHandle(form);
  EXPECT_TRUE(file.RemoveAll(kForm));
  EXPECT_TRUE(gForms.forms.empty());
}

TEST_F(DesignResources, BecomeTheCurrentFileForAWhile) {
  VDesignResFile file;
  // The file was made while 12 was current, so Use has to bring back 12 and Restore the 40 set in
  // between.
  gForms.file = 40;
  file.Use();
  EXPECT_EQ(gForms.file, 12);
  file.Restore();
  EXPECT_EQ(gForms.file, 40);
}

TEST_F(DesignResources, AreMissingWithoutAStructure) {
  gForms.file = -1;
  VDesignResFile file;
  EXPECT_FALSE(file.IsOpen());
  EXPECT_EQ(file.GetResource(kForm, 1), nullptr);
  EXPECT_EQ(file.AddResource(kForm, 1, {}, "x", 1), -1);
  EXPECT_EQ(file.Count(kForm), 0);
  EXPECT_EQ(file.Update(), kNoResourceFile);
}

}  // namespace
}  // namespace zv
