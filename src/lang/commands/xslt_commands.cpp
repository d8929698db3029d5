/*
 * Runs style sheets over documents held in blobs or files, and keeps the parameters and the last
 * problem in one shared object. Steps that fail only note the problem there; the transforming
 * command shows it once at its end and sets OK from it. Another command reads the same problem
 * later, so it stays until a command that resets it runs.
 */
#include "lang/commands/xslt_commands.h"

#include "lang/commands/argument_text.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/files/file_types.h"
#include "platform/files/whole_file.h"
#include "resources/lang/xslt_commands.h"
#include "toolbox/core/run_state.h"
#include "xml/dom/xml_text.h"
#include "xml/sax/xslt.h"

namespace zv {
namespace {

PerRun<XSLTCommands> gXslt;

// What went wrong reaches the user when the work is over: others run while it is shown.
void ShowOutcome() {
  // This is a copy, since other code that runs during the message may replace the shared problem.
  const XSLTCommands::Problem problem = gXslt->GetProblem();
  SetOK(!problem.isSet);
  const OwnedHandle text(NewHandleOf(problem.text.data(), problem.text.size()));
  FormatXsltError(problem.isSet, text.get(), problem.line, problem.column);
}

bool IsTextType(uint8_t type) {
  return type == kZvAlpha || type == kZvText || type == kZvString || type == kZvUndefined;
}

void TransformBlobs(CommandParams& params) {
  const std::string result =
      gXslt->Transform({GetArgumentText(params, 1)}, {GetArgumentText(params, 2)});
  // The handle is made first, so when memory is short argument 3 keeps its value and the problem
  // is noted instead.
  if (OwnedHandle blob{NewHandleOf(result.data(), result.size())})
    AssignBlobToArgument(params, 3, std::move(blob));
  else
    gXslt->SetError(std::string(ErrorCodeToText(kMemoryFull).View()));
}

void TransformFiles(CommandParams& params) {
  const XmlLocation source = ConvertPathForParser(GetArgumentText(params, 1));
  const XmlLocation sheet = ConvertPathForParser(GetArgumentText(params, 2));
  const XmlLocation result = ConvertPathForParser(GetArgumentText(params, 3));
  // Both inputs are checked before either is read.
  if (!source.IsThere() || !sheet.IsThere()) return gXslt->SetError("Could not find input file");
  const std::string bytes = gXslt->Transform(ReadXmlLocation(source), ReadXmlLocation(sheet));
  // Leaving here keeps an existing result file as it was when the transformation fails.
  if (gXslt->GetProblem().isSet) return;
  // A result path that could not be converted is empty and counts as not found; nothing is written
  // then.
  const OSErr error = result.path.empty() ? kErrNotFound : ReplaceWholeFile(result.path, bytes);
  if (error != 0) gXslt->SetError(std::string(ErrorCodeToText(error).View()));
}

void TransformXSLT(CommandParams& params) {
  // Without this a problem of an earlier command would make TransformFiles stop before writing,
  // and ShowOutcome report it again.
  gXslt->ResetError();
  const uint8_t source = GetArgumentType(params, 1), sheet = GetArgumentType(params, 2),
                result = GetArgumentType(params, 3);
  // The types decide between blobs and files. Blob, blob and text differ, so they get the message
  // on mixing; three equal types that are neither blob nor text, such as three numbers, get the
  // last one. Different text types may stand together.
  if (source == kZvBlob && sheet == kZvBlob && result == kZvBlob)
    TransformBlobs(params);
  else if (IsTextType(source) && IsTextType(sheet) && IsTextType(result))
    TransformFiles(params);
  else if (source != sheet || source != result)
    gXslt->SetError("Cannot mix files and blobs in this command");
  else
    gXslt->SetError("The command was expecting blob or str variables");
  ShowOutcome();
}

void SetXSLTParameter(CommandParams& params) {
  gXslt->ResetError();
  SetOK(true);
  const auto isText = [&](int n) {
    return ArgValue(params, n).type == kZvText || ArgValue(params, n).type == kZvString;
  };
  // Unless both arguments are text or string, no parameter is set, and OK stays 1.
  if (isText(1) && isText(2))
    gXslt->SetParameter(Utf8OfProgramText(ArgText(params, 1)),
                        Utf8OfProgramText(ArgText(params, 2)));
}

void GetXSLTError(CommandParams& params) {
  // Reading leaves the problem in place, so it can be asked for again.
  const XSLTCommands::Problem& problem = gXslt->GetProblem();
  SetVariableArgumentString(params, 1, problem.text);
  if (HasArg(params, 2)) SetArgumentLongint(params, 2, problem.line);
  if (HasArg(params, 3)) SetArgumentLongint(params, 3, problem.column);
}

}  // namespace

void InstallXsltCommands() {
  RegisterCommand(kTransformXSLTCommand, TransformXSLT);
  RegisterCommand(kSetXSLTParameterCommand, SetXSLTParameter);
  RegisterCommand(kGetXSLTErrorCommand, GetXSLTError);
}

}  // namespace zv
