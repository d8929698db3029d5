// Where recipes are kept: those of the program are resources, designers add theirs to the
// structure.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "design/wizard/form_sample.h"

namespace zv {

struct SampleName {
  PStr<31> name;
  int16_t id = 0;
};
// Those that dialogs offer: the program's, then the structure's.
std::vector<SampleName> ListSamples(FormKind kind);

// Nothing: there is none of that id, or it can't be read. Plain is always there.
std::optional<AFormSample> LoadSample(FormKind kind, int16_t id);
AFormSample LoadSampleOrPlain(FormKind kind, int16_t id);

// For the recipes of designers. They tell the user why they fail; false and 0: nothing has changed.
// `before`: as it was read. What others have stored meanwhile stays where the two are the same.
[[nodiscard]] bool SaveSampleOverStored(const AFormSample& sample, const AFormSample& before);
int16_t SaveSampleAsNew(const AFormSample& sample, PView name);  // its id
[[nodiscard]] bool DeleteSample(FormKind kind, int16_t id);

// What designers chose last, on this machine.
struct SampleDefaults {
  std::array<int16_t, 8> samples{862, 864, 862, 862, 862, 862, 862, 862};  // by FormKind
  std::array<int16_t, 6> emptyFormSamples{862, 864, 862, 862, 862, 862};

  int16_t Of(FormKind kind) const { return samples[static_cast<size_t>(kind)]; }
  void Remember(const AFormSample& sample) {
    samples[static_cast<size_t>(sample.kind)] = sample.id;
  }
};
SampleDefaults ReadSampleDefaults();
void WriteSampleDefaults(const SampleDefaults& defaults);

}  // namespace zv
