#pragma once

#include <cstdio>

/// Everything that the system tells its user or a log goes through the callbacks of one record,
/// `qv_io_and_progress`.  A host that wants the texts elsewhere installs a record of its own.
///
///     qv_io_and_progress.error(nullptr, L"%s is not a PRC file\n", path);
///
/// Unless a trace stream is opened, errors and warnings appear, numbered, on the standard output
/// and the rest goes nowhere.  In all formats "%s" takes a wide text.  A text is cut after 1,023
/// characters.

/// The name of an internal status, shown in brackets before an error or a warning.
struct _S_internal_code {
  wchar_t text[80] = {};
};
void fill_internal_code(_S_internal_code* code, const wchar_t* format, ...);

// The callbacks that the record starts with.
int print_message(const wchar_t* format, ...);  // gives the length, or -1 for a text that was cut
int print_error(const _S_internal_code* code, const wchar_t* format, ...);
int print_warning(const _S_internal_code* code, const wchar_t* format, ...);
int print_debug(const wchar_t* format, ...);
int print_stdout(const wchar_t* format, ...);
int print_log(const wchar_t* format, ...);
int print_prof(const wchar_t* format, ...);
void change_prof(int delta);
void default_void_ret_int(int);
void default_void_ret_void();
void default_void_ret_qvchar(const wchar_t*);
extern int l_default_break;

struct S_io_and_progress {
  using Output = int (*)(const wchar_t* format, ...);
  using CodedOutput = int (*)(const _S_internal_code* code, const wchar_t* format, ...);
  using Step = void (*)(int);

  constexpr S_io_and_progress(
      Output message = print_message, CodedOutput error = print_error,
      CodedOutput warning = print_warning, Output debug = print_debug,
      Output std_out = print_stdout, Output log = print_log, Output prof = print_prof,
      Step change_prof = ::change_prof, Step progress_start = default_void_ret_int,
      Step progress_range = default_void_ret_int, Step progress_step = default_void_ret_int,
      void (*progress_end)() = default_void_ret_void,
      void (*progress_title)(const wchar_t*) = default_void_ret_qvchar,
      int* break_flag = &l_default_break)
      : message(message), error(error), warning(warning), debug(debug), std_out(std_out),
        log(log), prof(prof), change_prof(change_prof), progress_start(progress_start),
        progress_range(progress_range), progress_step(progress_step),
        progress_end(progress_end), progress_title(progress_title), break_flag(break_flag) {}

  Output message;         // tables and summaries
  CodedOutput error;      // the code may be null
  CodedOutput warning;
  Output debug;
  Output std_out;
  Output log;
  Output prof;            // indented by the profile depth
  Step change_prof;       // deepens the profile by so many units
  Step progress_start;
  Step progress_range;    // the number of steps to come
  Step progress_step;
  void (*progress_end)();
  void (*progress_title)(const wchar_t*);
  int* break_flag;        // the host sets it to non-zero to stop the reading
};
extern S_io_and_progress qv_io_and_progress;

// Where the default callbacks write to.
void errors_initialize(const wchar_t* name);        // a file, "stdout", or null for none
void errors_initialize_file(std::FILE* stream);
void errors_end();                                  // from then on all goes to standard output
void errors_display();                              // the summary of errors and warnings
void return_errors(int* errors, int* warnings);
std::FILE* gen_PF_trace();
std::FILE* gen_PF_debug();

/// What a stream holds so far, followed by zeros, or null.  The caller gives it to free_buffer.
char* get_buffer_log();
char* get_buffer_debug();
void free_buffer(char* buffer);

int print_warning_debug(const wchar_t* format, ...);
int print_debugA(const char* format, ...);

// Reports of a program that embeds the library.
const wchar_t* vrel_pgm();
void vrel_store_pgm(const wchar_t* name);  // the caller keeps the text
const wchar_t* vrel_erreur();              // the title of a system error
[[noreturn]] void vrel_end_pgm(const wchar_t* reason, int status);
void gen_print_freeware(std::FILE* stream, bool notice);
int vrel_cnp(int n, int k);  // the binomial coefficient up to n = 15, and -1 beyond

/// Writes a wide text as UTF-8.  A wide write would silence the plain output of the host on the
/// same stream, and fails where there has been some.
void QvWriteText(std::FILE* stream, const wchar_t* text);
