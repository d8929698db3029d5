#include "forms/model/runtime/form_loader.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/files/resources.h"

namespace zv {

constexpr ResType kFormResource = "FOZv"_4;

LoadedForm LoadFormDefinition(int16_t id, FormSource source) {
  if (id == 0) return {};
  const bool isProgramForm = source == FormSource::kProgram;
  const Handle data =
      isProgramForm ? GetResource(kFormResource, id) : GetPseudoResource(kFormResource, id);
  if (!data) return {nullptr, isProgramForm ? ResError() : PseudoResError()};
  return {gFormReader(data, isProgramForm)};
}

}  // namespace zv
