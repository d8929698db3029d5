// Messages for the user, and errors that reach the language: its variable ERROR, its error method,
// and the pending error of the running method. Texts lie in numbered lists.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Not while the process ends, or evaluates what nobody waits for.
bool MayShowErrors();

// False: the user cancelled, or nothing could be shown.
bool ShowErrorDialog(PView first, PView second, PView third, int16_t code);
PStr<255> ErrorCodeToText(int16_t code);

// While this is off, nothing is shown; errors are still kept.
void SetErrorDisplay(bool on);
// Records are being written to or read from a document, which messages about them mention.
void SetRecordTransfer(bool running);

// Shown, not kept.
void ShowErrorText(int16_t message, int16_t code);
void ShowErrorTextWithNumber(int16_t message, int16_t code, int32_t number);
void ShowErrorTextWithDetail(int16_t message, int16_t code, PView detail);

// Shown, unless the process has an error method, and kept. Numbers of messages are items of lists.
void ReportError(int16_t message, int16_t code);
void ReportErrorWithText(int16_t message, int16_t code, PView text);
void ReportErrorCode(int16_t code);
void ReportErrorWithMessage(int16_t code, PView text);
void SetErrorAndReport(int16_t code, PView text);
void ReportFileError(int16_t message, int16_t code, PView file);
void ReportVariableMemoryError(int16_t message, int16_t code);
void ReportPluginError(int16_t message, int16_t code, PView text);
// `record` below 0: none.
void ReportDatabaseError(int16_t message, int16_t code, int16_t table, int32_t record);
void ReportRecordAccessError(int16_t message, int16_t code, int16_t table, int32_t record);

// These put their message together, and the handle, when there is one, receives it.
void FormatOdbcError(int16_t code, Handle message, const char* sqlState, int32_t nativeError);
void FormatXsltError(bool failed, Handle message, int32_t line, int32_t column);
void ReportSoapError(int16_t message, int16_t code, std::string_view text, Handle result);

// Messages of compiled code. Codes from 0 on end the method.
void ShowMessageDialog(int16_t code, PView text, int32_t number);

}  // namespace zv
