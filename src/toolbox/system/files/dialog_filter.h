// What a file dialog shall offer, and what the user did in it beside choosing a file.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/ui/ui_types.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/file_filter.h"

namespace zv {

class ByteReader;
class VFolder;
class VResourceFile;

struct FileDialogOptions {
  bool translation = false;
  bool allowPreviews = false;
  bool matchAllByExtension = false;  // extensions count for every type
  bool dontResolveAliases = false;
  bool allowOpenPackages = false;
  bool selectAllReadable = false;
  bool allowMultipleFiles = false;
  bool noMenuForOneFilter = true;
  bool supportPackages = false;
};

class VFileDialogFilter : public VObject {
 public:
  VFileDialogFilter() = default;
  ~VFileDialogFilter() override;  // unregisters the types made for it
  VFileDialogFilter(const VFileDialogFilter&) = delete;
  VFileDialogFilter& operator=(const VFileDialogFilter&) = delete;

  VFileFilter& AddFilter(std::unique_ptr<VFileFilter> filter);
  void AddPictureFileTypes(VFileFilter& filter);  // all images that can be read
  const std::vector<std::unique_ptr<VFileFilter>>& GetFilters() const { return fFilters; }
  const VFileFilter* GetFilter(int32_t position) const;  // from 1; null: there is none

  FileDialogOptions options;
  void SetDontResolveAliases(bool on) { options.dontResolveAliases = on; }

  // -1, -1: the platform places the dialog.
  void GetPosition(int16_t* horizontal, int16_t* vertical) const;
  void SetMessage(const VString& text) { fMessage = text; }
  const VString& GetMessage() const { return fMessage; }
  void SetWindowTitle(const VString& text) { fWindowTitle = text; }
  const VString& GetWindowTitle() const { return fWindowTitle; }
  void SetParentWindow(WindowRef window) { fParentWindow = window; }
  WindowRef GetParentWindow() const { return fParentWindow; }
  // The platform remembers the last folder and place under it.
  void SetPreferenceKey(OSType key) { fPreferenceKey = key; }
  OSType GetPreferenceKey() const { return fPreferenceKey; }
  // Where the dialog begins. The folder stays the caller's.
  void SetDefaultFolder(const VFolder* folder) { fDefaultFolder = folder; }
  const VFolder* GetDefaultFolder() const { return fDefaultFolder; }

  // One or two more push buttons, which cancel the dialog. An empty text leaves its button out.
  void SetButtonTexts(const VString& first, const VString& second);
  bool GetButtonText(int32_t which, VString& text) const;      // false: there is no such button
  int16_t GetClickedButton() const { return fClickedButton; }  // 0: none
  void SetClickedButton(int16_t button) { fClickedButton = button; }

  // The filter shown first, and the one that the user picked, 0 for none.
  int16_t GetCurrentFilter() const { return fCurrentFilter; }
  int16_t GetPickedFilter() const { return fPickedFilter; }
  void SetPickedFilter(int16_t position) { fPickedFilter = position; }
  OSType GetChosenDefaultType() const;  // 0: there are no filters

  void AddExtensionMatchedType(OSType type) { fExtensionMatched.push_back(type); }
  bool MatchesTypeByExtension(OSType type) const;

  // Our type for one of the platform's or an extension, made for this dialog when there is none.
  OSType TypeOfPlatformType(OSType platformType);
  OSType TypeOfExtension(OSType extension);

 protected:
  // The types given with each description: the platform's, extensions, or our own.
  enum TypeKind : int32_t { kPlatformTypes = 0, kExtensions = 1, kFileTypes = 2 };

  void AddFilters(const VArrayLong& types, const VArrayString& descriptions, int32_t typeKind,
                  OSType creator);

  // A dialog resource: its header and, for each filter, the description and what `readTypes` takes.
  // The answer are the switches that not all dialogs have; none: there is no such resource.
  using ReadTypes = std::function<void(ByteReader& reader, VFileFilter& filter)>;
  std::optional<uint8_t> ReadResource(VResourceFile& file, ResType type, int16_t id,
                                      const ReadTypes& readTypes);

 private:
  int16_t fHorizontal = -1, fVertical = -1;
  VStr<255> fMessage, fWindowTitle;
  VStr<80> fButtons[2];
  std::vector<std::unique_ptr<VFileFilter>> fFilters;
  int16_t fCurrentFilter = 1, fPickedFilter = 0, fClickedButton = 0;
  std::vector<OSType> fExtensionMatched;
  std::vector<OSType> fMadeTypes;
  WindowRef fParentWindow = nullptr;
  OSType fPreferenceKey = 0;
  const VFolder* fDefaultFolder = nullptr;
};

class VGetFileDialogFilter final : public VFileDialogFilter {
 public:
  using VFileDialogFilter::TypeKind;
  VGetFileDialogFilter() = default;
  VGetFileDialogFilter(const VArrayLong& types, const VArrayString& descriptions, int32_t typeKind);
  VGetFileDialogFilter(VResourceFile& file, int16_t id);  // an 'FGET' resource
};

class VPutFileDialogFilter final : public VFileDialogFilter {
 public:
  VPutFileDialogFilter() = default;
  VPutFileDialogFilter(const VArrayLong& types, const VArrayString& descriptions, int32_t typeKind,
                       OSType creator);
  VPutFileDialogFilter(VResourceFile& file, int16_t id);  // an 'FPUT' resource
};

class VGetFolderDialogFilter final : public VFileDialogFilter {
 public:
  VGetFolderDialogFilter() = default;
  explicit VGetFolderDialogFilter(const VString& message) { SetMessage(message); }
};

}  // namespace zv
