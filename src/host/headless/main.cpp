// Opens a file as a viewer does: loads the plug-in, hands it a stream and an empty scene, and
// prints the scene that it filled.  Start at Run.
#include <unistd.h>

#include <clocale>
#include <cstdio>
#include <cstring>
#include <string>

#include "host/headless/Living.h"
#include "host/headless/PlugIn.h"
#include "host/headless/SceneJson.h"
#include "host/headless/SceneTree.h"
#include "host/headless/Slots.h"
#include "host/headless/Text.h"

using namespace headless;

namespace {

const char kUsage[] =
    "./run FILE.prc          prints the scene that the file gives, as a tree\n"
    "./run --json FILE.prc   prints it with all its data, for other programs\n"
    "./run --twice FILE.prc  imports the file two times and compares the scenes\n"
    "./run --info            prints what the plug-in tells about itself\n"
    "./run --slots           prints where the host's operations stand in their tables\n"
    "\n"
    "--plugin FILE.so        loads another plug-in than the one built here\n"
    "\n"
    "The exit code is 1 when the scene stays empty, when two scenes differ, and when the command\n"
    "itself fails.  A scene that lacks what was damaged in the file gives 0, and so do two empty\n"
    "ones that are compared.\n";

struct Options {
  std::string program;  // as it was called
  std::string action;   // "--json" and so on; empty for the tree
  std::string plugIn;
  std::string file;
};

// Returns the exit code, so that callers can report and leave in one statement.
int Fail(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  return 1;
}

std::string PlugInBeside(const std::string& program) {
  // "./run" gives "./prc_import.so". Without a slash, rfind answers npos, and npos + 1 is 0, so
  // the bare file name remains.
  return program.substr(0, program.rfind('/') + 1) + "prc_import.so";
}

// Returns false, with one line in `fault`, when the arguments make no sense.
bool ReadOptions(int count, char** arguments, Options& options, std::string& fault) {
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    // As the last argument, --plugin has no value and falls through to the unknown options. Given
    // twice, the later file wins.
    if (argument == "--plugin" && i + 1 < count) {
      options.plugIn = arguments[++i];
    } else if (argument == "--json" || argument == "--twice" || argument == "--info" ||
               argument == "--slots" || argument == "--help") {
      // The same action given twice is refused as well.
      if (!options.action.empty()) {
        fault = options.action + " and " + argument + " exclude each other";
      }
      options.action = argument;
    } else if (argument.size() > 1 && argument[0] == '-') {
      // A lone "-" does not get here; it counts as a file name.
      fault = "unknown option " + argument + "; --help lists the options";
    } else if (options.file.empty()) {
      options.file = argument;
    } else {
      fault = "one file at a time: " + options.file + " or " + argument;
    }
    if (!fault.empty()) return false;
  }
  // The other actions accept a file but do not use it.
  const bool needsFile =
      options.action.empty() || options.action == "--json" || options.action == "--twice";
  if (needsFile && options.file.empty()) fault = "no file is given: ./run FILE.prc";
  return fault.empty();
}

std::wstring Ask(PlugIn& plugIn, unsigned int message) {
  // Zeroed, so a plug-in that writes nothing yields an empty text.
  wchar_t text[kTextSize] = {};
  plugIn.Send(message, text);
  return text;
}

void PrintInfo(std::FILE* out, PlugIn& plugIn) {
  for (const Importer& importer : plugIn.host.importers) {
    std::fprintf(out, "importer\n");
    std::fprintf(out, "  extension    %s\n", Utf8(importer.extension).c_str());
    std::fprintf(out, "  signature    %s\n", Utf8(importer.signature.c_str()).c_str());
    std::fprintf(out, "  description  %s\n", Utf8(importer.description).c_str());
    std::fprintf(out, "  flags        0x%zx\n", std::size_t{importer.flags});
    std::fprintf(out, "  record size  %zu\n", std::size_t{importer.size});
    // This kind of call gets neither stream nor scene; a null answer prints as an empty text.
    std::fprintf(out, "  tells about  %s\n",
                 Utf8(importer.import(kImportInfo, nullptr, nullptr, &plugIn.host)).c_str());
  }
  for (const std::wstring& icon : plugIn.host.icons) {
    std::fprintf(out, "icon           %s\n", Utf8(icon).c_str());
  }
  std::fprintf(out, "answers\n");
  // 0x1002 is not in e3_MESSAGE; its row shows how the plug-in answers a message that the
  // interface does not list.
  for (const unsigned int message : {0x1010u, 0x1006u, 0x1020u, 0x1021u, 0x1002u}) {
    // A fresh buffer for each message keeps one answer's text out of the next row.
    wchar_t text[kTextSize] = {};
    const int answer = plugIn.Send(message, text);
    std::fprintf(out, "  0x%x       %d%s%s\n", message, answer, text[0] ? "  " : "",
                 Utf8(text).c_str());
  }
}

// Tells where two texts differ first, by their lines.
bool Compare(std::FILE* a, std::FILE* b) {
  // Both files were just written and stand at their ends.
  std::rewind(a);
  std::rewind(b);
  char lineA[1024], lineB[1024];
  for (;;) {
    // Lines over 1023 characters are compared in pieces. The files stay in step, since all pieces
    // before were equal.
    const char* readA = std::fgets(lineA, sizeof lineA, a);
    const char* readB = std::fgets(lineB, sizeof lineB, b);
    if (!readA && !readB) return true;
    // One file ending before the other counts as a difference too.
    if (!readA || !readB || std::strcmp(lineA, lineB) != 0) {
      std::fprintf(stderr, "The scenes differ.\nFirst:  %sSecond: %s", readA ? lineA : "(ends)\n",
                   readB ? lineB : "(ends)\n");
      return false;
    }
  }
}

// Imports the file twice through the same loaded plug-in, so anything it carries over from the
// first import can show in the second. The comparison uses the JSON, which has all the data; the
// trees are only printed.
int ImportTwice(std::FILE* out, PlugIn& plugIn, const std::string& file) {
  std::FILE* documents[2] = {std::tmpfile(), std::tmpfile()};
  if (!documents[0] || !documents[1]) return Fail("no room for temporary files");
  for (std::FILE* document : documents) {
    // Made anew in each round and destroyed at its end, so the second import starts with an empty
    // scene.
    Scene scene;
    std::string fault;
    if (!plugIn.Import(file, scene, fault)) return Fail(fault);
    WriteJson(document, plugIn.host.importers[0], Ask(plugIn, kMessageVersion), scene);
    PrintTree(out, scene);
    std::fputc('\n', out);
  }
  const bool same = Compare(documents[0], documents[1]);
  if (same) std::fprintf(out, "Both imports give the same scene.\n");
  for (std::FILE* document : documents) std::fclose(document);
  return same ? 0 : 1;
}

int Import(std::FILE* out, PlugIn& plugIn, const Options& options) {
  // Here the exit code tells whether the scenes are equal, not whether they hold anything.
  if (options.action == "--twice") return ImportTwice(out, plugIn, options.file);
  Scene scene;
  std::string fault;
  if (!plugIn.Import(options.file, scene, fault)) return Fail(fault);
  if (options.action == "--json") {
    WriteJson(out, plugIn.host.importers[0], Ask(plugIn, kMessageVersion), scene);
  } else {
    PrintTree(out, scene);
  }
  // A plug-in does not answer how an import went; the scene tells.
  return scene.nodes.count > 0 ? 0 : 1;
}

// Takes the actions in order of what they need: help and slots work without a plug-in, --info
// needs it loaded, and the rest need a file as well.
int Run(std::FILE* out, const Options& options) {
  if (options.action == "--help") return std::fputs(kUsage, out), 0;
  if (options.action == "--slots") return PrintSlots(out), 0;

  PlugIn plugIn;
  std::string fault;
  const std::string file = options.plugIn.empty() ? PlugInBeside(options.program) : options.plugIn;
  if (!plugIn.Load(file, fault)) return Fail(fault);
  if (options.action == "--info") return PrintInfo(out, plugIn), 0;

  const int result = Import(out, plugIn, options);
  // Must come after Import: its scenes are local and gone by now, so they no longer hold any
  // objects. What is still counted is reported on standard error and leaves the exit code as it
  // is.
  for (const auto& [type, count] : Living::Counts()) {
    if (count) std::fprintf(stderr, "The plug-in did not release %d x %s.\n", count, type.c_str());
  }
  return result;
}

}  // namespace

// Only LC_CTYPE is changed, so numbers keep the decimal point of the C locale.
int main(int count, char** arguments) {
  // Viewers run in the user's language; texts need a locale that has all characters.
  if (!std::setlocale(LC_CTYPE, "") || std::mbtowc(nullptr, "\u00e9", 2) != 2) {
    std::setlocale(LC_CTYPE, "C.UTF-8");
  }
  Options options;
  options.program = arguments[0];
  std::string fault;
  if (!ReadOptions(count, arguments, options, fault)) return Fail(fault);

  // Whatever a plug-in prints goes to standard error: standard output belongs to the scene.
  std::FILE* out = fdopen(dup(STDOUT_FILENO), "w");
  // The order matters: `out` already holds its own duplicate of the real standard output when
  // descriptor 1 is turned over to standard error.
  if (!out || dup2(STDERR_FILENO, STDOUT_FILENO) < 0) return Fail("there is no standard output");
  const int result = Run(out, options);
  // Buffered output may fail only when it is flushed here, for example on a full disk, and that
  // failure overrides the result.
  return std::fclose(out) == 0 ? result : Fail("the output could not be written");
}
