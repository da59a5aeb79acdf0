/*
 * Formats messages, numbered errors and warnings, and profile lines into fixed wide buffers and
 * writes them as UTF-8 to a trace and a debug stream held in file-wide state. The print functions
 * serve as default callbacks of the record; plain messages pass through stPrintMessage, errors and
 * warnings through stReport. Either initializer picks the trace stream and resets the counts, and
 * errors_end closes it and falls back to standard output. The summary is built from the same
 * counts, but goes out through the record's message callback.
 */
#include "foundation/QvMessages.h"

#include <sys/stat.h>

#include <cstdarg>
#include <cstdlib>
#include <cwchar>

#include "foundation/QvFormat.h"
#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvString.h"
#include "foundation/QvUnicode.h"
#include "foundation/QvUnix.h"

int l_default_break = 0;
// The constexpr constructor gets only constant addresses, so the callbacks are in place before any
// dynamic initializer runs.
S_io_and_progress qv_io_and_progress;

namespace {

const std::size_t kTextRoom = 1024;
const std::size_t kNameRoom = 256;

std::FILE* s_trace = nullptr;
std::FILE* s_debug = nullptr;
wchar_t s_traceName[kNameRoom] = L"";
int s_errors = 0;
int s_warnings = 0;
int s_profileDepth = 0;

const wchar_t* s_program = L"LUMEX program";
wchar_t s_errorTitle[kNameRoom] = L"** LUMEX Error";

void stWriteToOpenStreams(const wchar_t* text) {
  if (s_trace) QvWriteText(s_trace, text);
  if (s_debug) QvWriteText(s_debug, text);
}

// The text is written even when the length is -1, so a cut message still reaches the streams.
int stPrintMessage(const wchar_t* format, va_list arguments) {
  wchar_t text[kTextRoom];
  const int length = QvFormatInto(text, kTextRoom, format, arguments);
  stWriteToOpenStreams(text);
  return length;
}

// What stands before an error or a warning, with and without an internal code.
struct Header {
  // A coded text is formatted with a number and a name, a plain one with the number alone.
  // Catalogue entries under these keys must take the same arguments in the same order.
  const wchar_t* codedKey;
  const wchar_t* coded;
  const wchar_t* plainKey;
  const wchar_t* plain;
};
const Header kErrorHeader = {L"GENERAL:17", L"\n  ERROR %d : [%s]\n", L"GENERAL:1",
                             L"\n  ERROR %d : \n  "};
const Header kWarningHeader = {L"GENERAL:18", L"\n  WARNING %d : [%s]\n", L"GENERAL:2",
                               L"\n  WARNING %d :\n  "};

int stReport(const Header& header, int number, const _S_internal_code* code,
             const wchar_t* format, va_list arguments) {
  wchar_t text[kTextRoom];
  QvFormatInto(text, kTextRoom, format, arguments);
  QvString report;
  if (code) {
    report.Format(vrel_gettxt(header.codedKey, header.coded), number, code->text);
  } else {
    report.Format(vrel_gettxt(header.plainKey, header.plain), number);
  }
  report += text;
  // With a trace open, the next call does the writing. After errors_end the trace is stdout
  // itself, and writing here as well would show the report twice.
  if (!s_trace) QvWriteText(stdout, report);
  stWriteToOpenStreams(report);
  return 0;
}

void stStartCounting() {
  s_errors = 0;
  s_warnings = 0;
  s_profileDepth = 0;
  s_debug = nullptr;
}

// Standard output stays open for the host. Any other stream is closed, also one handed in through
// errors_initialize_file, so its caller must not close it again after errors_end.
void stCloseUnlessStandard(std::FILE* stream) {
  if (stream && stream != stdout) std::fclose(stream);
}

char* stReadAll(std::FILE* stream) {
  if (!stream) return nullptr;
  // Text still in the stream's buffer is not part of the size that fstat gives.
  std::fflush(stream);
  struct stat status;
  if (fstat(fileno(stream), &status) != 0) return nullptr;
  const std::size_t size = static_cast<std::size_t>(status.st_size);
  // For a size of 10 this gives 44 zeroed bytes, of which the read fills 10, so the result is
  // terminated even for an empty stream.
  char* buffer = static_cast<char*>(std::calloc(size + 1, 4));
  std::rewind(stream);
  const bool whole = buffer && std::fread(buffer, 1, size, stream) == size;
  std::fseek(stream, 0, SEEK_END);  // also after a failure: the next line must not overwrite
  if (whole) return buffer;
  std::free(buffer);
  return nullptr;
}

}  // namespace

void QvWriteText(std::FILE* stream, const wchar_t* text) {
  // An argument of 0 only asks for the orientation. A stream that has none yet takes the byte path
  // below.
  if (std::fwide(stream, 0) > 0) {  // the host itself writes wide texts here
    std::fputws(text, stream);
    return;
  }
  std::fputs(QvToUTF8(text).c_str(), stream);
}

void fill_internal_code(_S_internal_code* code, const wchar_t* format, ...) {
  if (!code) return;
  va_list arguments;
  va_start(arguments, format);
  // 80 is the size of code->text, so 79 characters and the terminator fit.
  QvFormatInto(code->text, 80, format, arguments);
  va_end(arguments);
}

int print_message(const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int length = stPrintMessage(format, arguments);
  va_end(arguments);
  return length;
}

int print_log(const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int length = stPrintMessage(format, arguments);
  va_end(arguments);
  return length;
}

int print_error(const _S_internal_code* code, const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  // Counting first makes the first error number 1. Only calls that arrive here count: a host with
  // its own error callback leaves the summary's total unchanged.
  stReport(kErrorHeader, ++s_errors, code, format, arguments);
  va_end(arguments);
  return 0;
}

int print_warning(const _S_internal_code* code, const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  stReport(kWarningHeader, ++s_warnings, code, format, arguments);
  va_end(arguments);
  return 0;
}

int print_warning_debug(const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  // Takes its number from the same sequence as print_warning.
  stReport(kWarningHeader, ++s_warnings, nullptr, format, arguments);
  va_end(arguments);
  return 0;
}

int print_prof(const wchar_t* format, ...) {
  QvString line(L"");
  // Three spaces per unit: a depth of 2 indents by six. A negative depth indents by nothing. The
  // returned length leaves the indent out.
  for (int i = 0; i < s_profileDepth; ++i) line += L"   ";
  wchar_t text[kTextRoom];
  va_list arguments;
  va_start(arguments, format);
  const int length = QvFormatInto(text, kTextRoom, format, arguments);
  va_end(arguments);
  stWriteToOpenStreams(line + text);
  return length;
}

int print_stdout(const wchar_t* format, ...) {
  wchar_t text[kTextRoom];
  va_list arguments;
  va_start(arguments, format);
  QvFormatInto(text, kTextRoom, format, arguments);
  va_end(arguments);
  QvWriteText(stdout, text);
  return 0;
}

int print_debug(const wchar_t*, ...) { return 0; }

int print_debugA(const char*, ...) { return 0; }

// The depth may fall below zero and is kept so: from -1, a step of 1 leads to 0, still without
// indent.
void change_prof(int delta) { s_profileDepth += delta; }

// These empty defaults let progress be reported without a test for null.
void default_void_ret_int(int) {}

void default_void_ret_void() {}

void default_void_ret_qvchar(const wchar_t*) {}

void errors_initialize(const wchar_t* name) {
  stStartCounting();
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  // The null test must come first, as wcscmp needs a text.
  const bool standard = name && std::wcscmp(name, L"stdout") == 0;
  s_trace = standard ? stdout : name ? qvUnixFOpen(name, L"w") : nullptr;
  if (s_trace) std::setvbuf(s_trace, nullptr, _IOLBF, 0);
  qvUnixswprintf(s_traceName, L"%s", s_trace ? name : L"Unable-to-open-trace-file");
}

// Leaves s_traceName as it was, so a summary still shows the name from the last errors_initialize.
void errors_initialize_file(std::FILE* stream) {
  stStartCounting();
  s_trace = stream;
  if (s_trace) std::setvbuf(s_trace, nullptr, _IOLBF, 0);
}

// The counts survive, so errors_display can still give the totals afterwards, now on standard
// output.
void errors_end() {
  stCloseUnlessStandard(s_trace);
  s_trace = stdout;
  stCloseUnlessStandard(s_debug);
  s_debug = nullptr;
}

void errors_display() {
  // Taken from the record, so the summary follows a host that has installed its own callback.
  const auto message = qv_io_and_progress.message;
  if (s_errors == 0 && s_warnings == 0) {
    message(vrel_gettxt(L"GENERAL:7", L"\nNo error, no warning\n"));
    return;
  }
  const wchar_t* const stars = L"  *******************************************\n";
  message(L"\n");
  message(vrel_gettxt(L"GENERAL:3", stars));
  message(vrel_gettxt(L"GENERAL:4", L"  %d ERRORS\n"), s_errors);
  message(vrel_gettxt(L"GENERAL:5", L"  %d WARNINGS\n"), s_warnings);
  message(L"\n");
  message(vrel_gettxt(L"GENERAL:6", L"  See details in file :\n"));
  message(L"  %s\n", s_traceName);
  message(vrel_gettxt(L"GENERAL:3", stars));
}

void return_errors(int* errors, int* warnings) {
  *errors = s_errors;
  *warnings = s_warnings;
}

std::FILE* gen_PF_trace() { return s_trace; }

std::FILE* gen_PF_debug() { return s_debug; }

char* get_buffer_log() { return stReadAll(s_trace); }

char* get_buffer_debug() { return stReadAll(s_debug); }

void free_buffer(char* buffer) { std::free(buffer); }

const wchar_t* vrel_pgm() { return s_program; }

void vrel_store_pgm(const wchar_t* name) {
  // Only the pointer is kept here, while the title below is formatted at once and does not follow
  // later changes to the text.
  s_program = name;
  qvUnixswprintf(s_errorTitle, vrel_gettxt(L"GENERAL:8", L"** %s - error"), name);
}

const wchar_t* vrel_erreur() { return s_errorTitle; }

void vrel_end_pgm(const wchar_t* reason, int status) {
  QvString report;
  report.Format(L"\n\t\tEND OF : %s\n\tREASON : %s\t\n", s_program, reason);
  QvWriteText(stderr, report);
  // Runs the exit handlers and flushes the C streams, but does not destroy the local objects of
  // the callers.
  std::exit(status);
}

void gen_print_freeware(std::FILE* stream, bool notice) {
  const auto print = [stream](const wchar_t* key, const wchar_t* defaultText) {
    QvString line;
    line.Format(vrel_gettxt(key, defaultText));
    QvWriteText(stream, line);
  };
  if (notice) {
    print(L"GENERAL:9", L"  This program may be used free of charge.\n");
    print(L"GENERAL:10", L"  It comes without any warranty.\n");
    QvWriteText(stream, L"\n");
  }
  print(L"GENERAL:11", L"  Comments, improvement suggestions or information\n");
  print(L"GENERAL:12", L"  requests on our products are welcome.\n\n");
  // Whoever ships the program names the place to write to in the catalogue.
  print(L"GENERAL:13", L"  The LUMEX team\n");
  print(L"GENERAL:14", L"");
  print(L"GENERAL:15", L"");
  print(L"GENERAL:16", L"");
}

int vrel_cnp(int n, int k) {
  // The cast turns a negative n into a huge number, so one comparison rejects both ends.
  if (static_cast<unsigned int>(n) > 15) return -1;
  int result = 1;
  // Multiplying before dividing keeps each division exact: for n = 4, k = 2 it gives 1 * 4 / 1 =
  // 4, then 4 * 3 / 2 = 6. For k above n a factor of 0 makes the result 0.
  for (int i = 0; i < k; ++i) result = result * (n - i) / (i + 1);
  return result;
}
