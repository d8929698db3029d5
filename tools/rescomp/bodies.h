#pragma once

// The forms in which a resource's content is written in a source file.

#include "tools/rescomp/collection.h"

namespace zv {

// What stands before a body; other resources that the body makes share the id.
struct Entry {
  ResType type = 0;
  std::optional<int16_t> id;
  std::string name;
  uint8_t attributes = 0;
  SourcePlace place;

  void AddTo(Collection& collection, std::string data) const;
  // Another type under the same id.
  void AddCompanionTo(Collection& collection, ResType companion, std::string data) const;
};

// i16 1 2  p"text"  x"00FF"  n16 { (...) (...) } }: numbers, texts and bytes one after the other,
// up to the closing brace.
std::string CompileRecord(Source& source);

// Reads the word that names the form of the body, and the body.
void CompileBody(Source& source, const Entry& entry, Collection& collection);

void CompileMenu(Source& source, const Entry& entry, Collection& collection);
void CompileDialog(Source& source, const Entry& entry, Collection& collection);
void CompileAlert(Source& source, const Entry& entry, Collection& collection);
void CompilePicture(Source& source, const Entry& entry, Collection& collection);
void CompilePalette(Source& source, const Entry& entry, Collection& collection);
void CompileCodePage(Source& source, const Entry& entry, Collection& collection);
void CompileByteMap(Source& source, const Entry& entry, Collection& collection);
void CompileLetterCases(Source& source, const Entry& entry, Collection& collection);

// These throw std::runtime_error.
// Picture files (".pict") are taken as they are, with what stands behind the picture.
std::string PictureOfImageFile(const std::string& path);
std::string ReadWholeFile(const std::string& path);

}  // namespace zv
