// The headless host as a program, with plug-ins made for it.
#include <gtest/gtest.h>

#include <sys/wait.h>

#include <cstdio>
#include <string>

#include "tests/support/Samples.h"

namespace {

// For a shell: folders may have spaces and apostrophes in their names.  What follows the last quote
// belongs to the same word.
std::string Quoted(std::string name) {
  // An apostrophe becomes four characters: the quote closes, an escaped apostrophe follows, and
  // the quote opens again, so it's turns into 'it'\''s'. The step of 4 goes past them all; a
  // smaller one would find the new apostrophes and never end.
  for (std::size_t i = 0; (i = name.find('\'', i)) != std::string::npos; i += 4) {
    name.replace(i, 1, "'\\''");
  }
  return "'" + name + "'";
}

// Ends with the closing quote of the folder, so a test appends the name of the plug-in directly. A
// space between them would make two arguments.
const std::string kPlugIns = " --plugin " + Quoted(BuildFolder() + "tests/");
// Starts with a space, so that it can follow any other argument.
const std::string kPicture = " " + Quoted(SourceFolder() + "tests/import/data/picture.png");

struct Result {
  std::string printed;
  int exitCode = -1;
};

// The arguments may redirect what is printed.  The demonstration plug-in leaks on purpose, and
// that is for the host to find, not for the sanitizer.
Result RunHost(const std::string& arguments) {
  const std::string command =
      "ASAN_OPTIONS=detect_leaks=0 " + Quoted(BuildFolder() + "headless") + arguments;
  // The pipe carries the standard output alone. What goes to the error stream is captured only if
  // the arguments redirect it.
  std::FILE* pipe = popen(command.c_str(), "r");
  Result result;
  char piece[4096];
  // fread returns 0 at the end of the output, which ends the loop. Pieces are added by their
  // length, so they need no terminating zero.
  while (const std::size_t size = std::fread(piece, 1, sizeof piece, pipe)) {
    result.printed.append(piece, size);
  }
  // pclose waits for the shell to end and returns a wait status, from which the macro takes the
  // exit code. The output has to be read to its end first, or the host could still be writing into
  // a closed pipe.
  result.exitCode = WEXITSTATUS(pclose(pipe));
  return result;
}

}  // namespace

TEST(Headless, WritesAllThatAPlugInDid) {
  const std::vector<unsigned char> expected = FileBytes("tests/import/demonstration.json");
  const Result result = RunHost(kPlugIns + "demonstration.so --json" + kPicture + " 2>/dev/null");
  EXPECT_EQ(0, result.exitCode);
  // The output must match the stored document byte for byte, so any wanted change of the format or
  // of the demonstration plug-in needs a new document.
  EXPECT_EQ(std::string(expected.begin(), expected.end()), result.printed);
}

TEST(Headless, PrintsATreeForPeople) {
  // The camera counts among the five nodes. Two nodes show the one mesh, which is counted once
  // although its 12 triangles are listed under both. The hidden node at x = 1000 does not widen
  // the box, which ends at 12.
  EXPECT_EQ(
      "5 nodes, 1 mesh, 12 triangles, 2 materials\n"
      "from (10, 22, 30) to (12, 24, 32)\n"
      "1 unit is 0.001 m\n"
      "\n"
      "frame (node, shown, at (10, 20, 30), mirrored, scaled)\n"
      "  cube (poly-B-rep model, shown, at (1, 0, 0)): 8 points, 12 triangles; Default, "
      "gl\u00e4nzend \"1\" (0.1, 0.5, 1) alpha 0.2\n"
      "- (node, hidden, at (1000, 0, 0))\n"
      "  - (node, shown): 8 points, 12 triangles; Default, "
      "gl\u00e4nzend \"1\" (0.1, 0.5, 1) alpha 0.2\n"
      "front (camera, shown): at (0, 0, 9), towards (0, 0, 0), shows 2 nodes\n",
      RunHost(kPlugIns + "demonstration.so" + kPicture + " 2>/dev/null").printed);
}

TEST(Headless, TellsAboutRefusedCallsAndForgottenObjects) {
  // The order of the redirections matters: the error stream is first sent to where the output
  // goes, the pipe, and only then is the output thrown away. The other way round both would be
  // lost.
  EXPECT_EQ(
      "headless: e3_sprite has no parameter 999\n"
      "headless: e3_scene has no objects of class e3_teapot\n"
      "headless: e3_mesh refuses an array of -5 vertices\n"
      "headless: e3_mesh refuses an array of 2000000000 faces\n"
      "The plug-in did not release 1 x e3_sprite.\n",
      RunHost(kPlugIns + "demonstration.so" + kPicture + " 2>&1 >/dev/null").printed);
}

// The last operation of each table, behind all that a change could move.
TEST(Headless, HasItsOperationsInTheirPlaces) {
  const std::string slots = RunHost(" --slots").printed;
  // The numbers are padded to three places and the blank is part of what is searched for. Without
  // it, 61 would also be found in 161.
  for (const char* slot :
       {"141  e3_API::GetLoadingContext", " 22  e3_GENERIC::Refresh", " 45  e3_STREAM::Read",
        " 19  e3_PICTURE::Decode", "219  e3_SCENE::GetTemplateNodes", " 61  e3_NODE::RecordState",
        "107  e3_MESH::Prepare", " 61  e3_SPRITE::NewLine", " 76  e3_CAMERA::AddSection",
        " 34  e3_varObject::compare_contents", " 23  e3_varArray::erase",
        " 19  e3_COLLECTION::GetByNameW"}) {
    EXPECT_NE(std::string::npos, slots.find(slot)) << slot;
  }
}

TEST(Headless, ComparesTwoImports) {
  const Result result = RunHost(kPlugIns + "demonstration.so --twice" + kPicture + " 2>/dev/null");
  EXPECT_EQ(0, result.exitCode);
  EXPECT_NE(std::string::npos, result.printed.find("Both imports give the same scene."));
}

TEST(Headless, RefusesWithOneLine) {
  const struct {
    std::string arguments;
    const char* says;
  } cases[] = {
      {"", "no file is given"},
      {" --colour x.prc", "unknown option --colour"},
      {" --json --twice x.prc", "exclude each other"},
      {" a.prc b.prc", "one file at a time"},
      {kPlugIns + "missing.so x.prc", "cannot load the plug-in"},
      {kPlugIns + "no_entry.so x.prc", "has no entry point E3DLLFunc"},
      {kPlugIns + "answers_3.so x.prc", "answered 3 to its registration, not 5"},
      {kPlugIns + "demonstration.so /missing.prc", "cannot read /missing.prc: No such file"},
      {kPlugIns + "demonstration.so /", "cannot read /: Is a directory"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arguments);
    // Both streams are joined, so that the check for a single line covers whatever the host says
    // on either.
    const Result result = RunHost(c.arguments + " 2>&1");
    EXPECT_EQ(1, result.exitCode);
    EXPECT_NE(std::string::npos, result.printed.find(c.says)) << result.printed;
    // The first line break must be the last character, which allows exactly one line. Both sides
    // would also agree for an empty output, but then the search before this one fails.
    EXPECT_EQ(result.printed.size() - 1, result.printed.find('\n')) << result.printed;
  }
}

TEST(Headless, TellsByItsExitCodeWhetherAFileCouldBeOpened) {
  const std::string samples = " " + Quoted(SourceFolder() + "samples/");
  // No plug-in is named here, so the host opens the model by itself. The exit code alone has to
  // tell the model from the text file beside it.
  EXPECT_EQ(0, RunHost(samples + "pyramid.prc").exitCode);
  EXPECT_EQ(1, RunHost(samples + "README.md 2>/dev/null").exitCode);
}
