/*
 * Encodes and decodes an argument as Base64. Both commands share one template, which takes the
 * argument's bytes as a handle, lets Convert make a new one and stores that as a BLOB.
 */
#include "lang/commands/base64_commands.h"

#include "lang/commands/argument_text.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/target_args.h"
#include "resources/lang/base64_commands.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

// In place; a text becomes a BLOB. What can't be converted stays.
template <OwnedHandle (*Convert)(Handle)>
void ConvertArgumentBase64(CommandParams& params) {
  const uint8_t type = GetArgumentType(params, 1);
  // Numbers, dates and the like are turned away here, because GetArgumentTextHandle would give
  // their written form as bytes.
  if (type != kZvBlob && type != kZvText && type != kZvString && type != kZvAlpha) return;
  const OwnedHandle bytes = GetArgumentTextHandle(params, 1);
  if (OwnedHandle converted = Convert(bytes.get()))
    AssignBlobToArgument(params, 1, std::move(converted));
}

}  // namespace

void InstallBase64Commands() {
  RegisterCommand(kEncodeBase64Command, ConvertArgumentBase64<EncodeBase64Handle>);
  RegisterCommand(kDecodeBase64Command, ConvertArgumentBase64<DecodeBase64Handle>);
}

}  // namespace zv
