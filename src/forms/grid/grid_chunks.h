// The chunks that a list box has behind its own: its settings, then several for each column.
#pragma once

#include <optional>

#include "forms/model/layout/object_stream.h"
#include "forms/model/records/list_box_settings.h"

namespace zv {

// With its scope behind it. Unsafe names become none.
void ScopedVariableFields(VariableRef& variable, FieldSource& chunk);
void ScopedVariableFields(const VariableRef& variable, FieldSink& chunk);

void WriteGridChunks(const ListBoxSettings& settings, ObjectStreamWriter& stream);

class GridChunkReader {
 public:
  explicit GridChunkReader(ListBoxSettings& settings) : fSettings(settings) {}

  // In the order in which they are stored. What is wrong makes the chunk fail.
  void Read(int32_t id, ByteReader& chunk);
  bool IsDone() const { return fExpected == Expected::kNothing; }

 private:
  void ReadSettings(ByteReader& chunk);
  void ReadColumnPart(int32_t id, ByteReader& chunk);
  void ExpectColumns();

  enum class Expected { kSettings, kFont, kColours, kColumns, kNothing };

  ListBoxSettings& fSettings;
  Expected fExpected = Expected::kSettings;
  int32_t fColumnCount = 0;
  GridColumn fColumn;             // what has come of the next one
  std::optional<GridFont> fFont;  // of what comes next, the header or the column
};

}  // namespace zv
