// Opens parts that nobody chose, and tells what the import lost of them.  Start at RandomPart.h.
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <vector>

#include "tests/random/RandomPart.h"

namespace {

// With two numbers, runs a range of seeds, each in a child process of its own that builds one
// RandomPart and sends a short report back through a pipe. The parent collects the reports by
// seed, prints losses as they come in and then groups all reports into a table. With one number it
// builds that part in its own process, without a time limit, and tells more about it. Both ways
// hand the same seed and flags to RandomPart, so a seed from the table can be looked at alone if
// the flags are repeated.
const char kUsage[] =
    "random_parts FIRST COUNT     opens so many random parts, and prints a table of what is lost\n"
    "random_parts SEED            tells about one part\n"
    "\n"
    "--jobs N      parts at a time; 2 when not given\n"
    "--seconds N   of processor time: a part that takes more counts as lost; 20 when not given\n"
    "--save FILE   the file of the one part\n"
    "--full        files that leave nothing out\n"
    "--common      no rare kinds of faces and edges\n"
    "--usual       units, tolerances, domains and poles as most systems state them\n"
    "--coarse      no threads, and nothing that slopes or has steps by less than the tolerance\n"
    "--plain       all four, as most of RandomPart_test.cpp\n";

// All four telling flags are set at first. The command line only ever clears them, so the order of
// its options does not matter.
struct Options {
  unsigned first = 0, count = 0;
  int jobs = 2;
  unsigned seconds = 20;
  std::string file;
  unsigned telling = RandomPart::kOtherWords | RandomPart::kRareKinds | RandomPart::kForeign |
                     RandomPart::kFine;
};

// Indexed by part.way, so the order here must follow the values of that field.
const char* const kWays[] = {"seams", "rings", "bare", "compact"};

// Writes one line: "- why there is no part", or "+" as soon as there is one, and "kind/way: what is
// lost" behind it, if anything is.
void Report(unsigned seed, unsigned telling, int out) {
  const auto print = [out](const std::string& text) {
    if (write(out, text.data(), text.size()) < 0) _exit(1);
  };
  const RandomPart part(seed, telling);
  if (!part.fault.empty()) return print("- " + part.kind + ' ' + part.fault);
  // Sent before Loss() runs, so that the parent can tell a crash while checking a part from a
  // crash while making it.
  print("+");
  const std::string loss = part.Loss();
  if (loss.empty()) return;
  const char* const unit = part.unit == 1 ? "" : part.unit == 1000 ? " in m" : " in km";
  // The parent reads once, into 4096 bytes, and only after the child has ended. The cut at 4000
  // leaves room for the "+" and keeps the text small enough to wait in the pipe.
  print((part.kind + '/' + kWays[part.way] + unit + ": " + loss).substr(0, 4000));
}

// A part may hang, or take the whole process down: each has its own.
class Runs {
 public:
  explicit Runs(const Options& options) : m_options(options) {}

  // Starts seeds while there is room and otherwise waits for one child to end. With first 10,
  // count 3 and two jobs: 10 and 11 start, one ends, 12 starts, then the last two are waited for.
  // Since jobs is at least 1, Finish() is never called without a running child.
  std::map<unsigned, std::string> All() {
    const unsigned end = m_options.first + m_options.count;
    for (unsigned seed = m_options.first; seed < end || !m_running.empty();) {
      if (seed < end && static_cast<int>(m_running.size()) < m_options.jobs) {
        Start(seed++);
      } else {
        Finish();
      }
    }
    return m_reports;
  }

 private:
  struct Run {
    unsigned seed;
    // The read end of the child's pipe, which Finish() closes.
    int report;
  };

  void Start(unsigned seed) {
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    const pid_t child = fork();
    if (child == 0) {
      close(ends[0]);
      // Keeps whatever the child prints out of the parent's output; the report goes through the
      // pipe instead.
      std::freopen("/dev/null", "w", stdout);
      // At the first limit the kernel sends SIGXCPU, which Finish() reports as taking too long.
      // The hard limit follows a second later.
      const rlimit time = {m_options.seconds, m_options.seconds + 1};
      setrlimit(RLIMIT_CPU, &time);
      Report(seed, m_options.telling, ends[1]);
      // Leaves without running the exit handlers and static destructors that the child inherited
      // from the parent.
      _exit(0);
    }
    // As long as the parent held this end, read() in Finish() would block for a child that died
    // without writing. Closing it before the next fork also keeps it out of later children.
    close(ends[1]);
    m_running[child] = {seed, ends[0]};
  }

  void Finish() {
    int status = 0;
    const pid_t child = wait(&status);
    const Run run = m_running.at(child);
    m_running.erase(child);
    char text[4096];
    const ssize_t size = read(run.report, text, sizeof text);
    close(run.report);
    std::string report(text, std::max<ssize_t>(size, 0));
    const bool isMade = !report.empty() && report[0] == '+';
    if (isMade) report.erase(0, 1);
    // A signal replaces whatever the child wrote. A segmentation fault after the "+" counts as a
    // loss; one before it gets "- " and counts as a part that could not be made.
    if (WIFSIGNALED(status)) {  // the kernel has its own crashes
      report = WTERMSIG(status) == SIGXCPU ? "takes too long" : strsignal(WTERMSIG(status));
      if (!isMade) report = "- " + report;
    }
    m_reports[run.seed] = report;
    if (!report.empty() && report[0] != '-') {
      std::printf("%u %s\n", run.seed, report.c_str());
      // Text still in the buffer at the next fork would be printed twice, as the child's freopen()
      // flushes its copy.
      std::fflush(stdout);
    }
  }

  // Only a reference, so the options must outlive this object.
  const Options& m_options;
  std::map<pid_t, Run> m_running;
  std::map<unsigned, std::string> m_reports;
};

// Numbers differ from part to part.
std::string KindOf(const std::string& report) {
  // Drops the kind and way in front. Reports of signals have no such prefix and stay as they are.
  const std::size_t start = report.find(": ");
  std::string text = start == std::string::npos ? report : report.substr(start + 2);
  if (text.rfind("lost", 0) == 0 || text.rfind("off", 0) == 0)
    return text.substr(0, text.find(" at "));
  if (text.find("open edges") != std::string::npos) return "open edges";
  // Cuts at the first digit, so "gap 0.2" and "gap 0.5" both become "gap ". Text without digits is
  // kept whole.
  return text.substr(0, text.find_first_of("0123456789"));
}

// Returns the exit status: 1 if any part lost something. Parts that could not be made are counted
// but do not fail the run.
int PrintTable(const std::map<unsigned, std::string>& reports) {
  std::map<std::string, std::vector<unsigned>> kinds, skipped;
  int whole = 0;
  for (const auto& [seed, report] : reports) {
    if (report.empty()) {
      ++whole;
    } else if (report[0] == '-') {
      // Skips the "- "; reasons that agree in their first 70 characters share a row.
      skipped[report.substr(2, 70)].push_back(seed);
    } else {
      kinds[KindOf(report)].push_back(seed);
    }
  }
  const auto print = [](const char* title, const auto& table) {
    std::vector<std::pair<std::size_t, std::string>> order;
    for (const auto& [kind, seeds] : table) order.emplace_back(seeds.size(), kind);
    // Sorting through reverse iterators puts the most frequent kind first.
    std::sort(order.rbegin(), order.rend());
    std::printf("\n%s\n", title);
    for (const auto& [count, kind] : order) {
      std::printf("%6zu  %s:", count, kind.c_str());
      const auto& seeds = table.at(kind);
      for (std::size_t i = 0; i < seeds.size() && i < 8; ++i) std::printf(" %u", seeds[i]);
      std::printf("\n");
    }
  };
  print("No part could be made:", skipped);
  print("Lost:", kinds);
  std::size_t lost = 0, none = 0;
  for (const auto& [kind, seeds] : kinds) lost += seeds.size();
  for (const auto& [kind, seeds] : skipped) none += seeds.size();
  std::printf("\n%d parts whole, %zu not, %zu could not be made\n", whole, lost, none);
  return lost > 0;
}

void TellWords(const RandomPart& part) {
  const PrcOfShape::Wording& words = part.wording;
  std::printf("behaviour %d%s%s%s, in 100: %d coedges half told, %d vertices left out, %d parts of "
              "curves, %d rare faces, %d rare edges\n"
              "u begins at %g, chord height ratio %g, angle %g\n",
              words.behaviour, part.hasTolerance ? "" : ", no tolerance",
              words.hasLoopSenses ? "" : ", no senses of loops",
              words.hasFaceSenses ? "" : ", no senses of faces", words.openCoEdges,
              words.missingVertices, words.partsOfCurves, words.rareFaces, words.rareEdges,
              words.startOfU,
              part.fineness.chordHeightRatio, part.fineness.angleTolerance);
  std::printf("%g mm are 1, tolerance %g", part.unit, part.tolerance / part.unit);
  if (words.startOfTurns) std::printf(", faces begin turns at %g", *words.startOfTurns);
  if (words.excessOfDomains > 0) std::printf(", domains %g times too long", words.excessOfDomains);
  std::printf("%s%s\n", words.hasLongPoles ? ", two vertices at poles" : "",
              words.hasTouches ? ", touches are stored as crossings" : "");
}

int TellAbout(unsigned seed, unsigned telling, const std::string& file) {
  const RandomPart part(seed, telling);
  std::printf("%s/%s %s\n", part.kind.c_str(), kWays[part.way], part.fault.c_str());
  std::printf("%g large, %zu bytes\n", part.size, part.file.size());
  if (telling != 0) TellWords(part);
  if (!part.fault.empty()) return 1;
  if (!file.empty()) {
    // The temporary stream closes at the end of this statement, so the file is complete even if
    // Loss() then crashes.
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(part.file.data()), part.file.size());
  }
  const std::string loss = part.Loss();
  std::printf("%s\n", loss.empty() ? "whole" : loss.c_str());
  return !loss.empty();
}

}  // namespace

int main(int count, char** arguments) {
  Options options;
  std::vector<unsigned> numbers;
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    // An option at the very end gets an empty value, which atoi turns into 0; for --jobs that
    // becomes 1.
    const char* const value = i + 1 < count ? arguments[i + 1] : "";
    if (argument == "--jobs") {
      options.jobs = std::max(1, std::atoi(value)), ++i;
    } else if (argument == "--seconds") {
      options.seconds = std::atoi(value), ++i;
    } else if (argument == "--save") {
      options.file = value, ++i;
    } else if (argument == "--plain") {
      options.telling = 0;
    } else if (argument == "--full") {
      options.telling &= ~RandomPart::kOtherWords;
    } else if (argument == "--common") {
      options.telling &= ~RandomPart::kRareKinds;
    } else if (argument == "--usual") {
      options.telling &= ~RandomPart::kForeign;
    } else if (argument == "--coarse") {
      options.telling &= ~RandomPart::kFine;
    } else if (argument[0] == '-') {
      return std::fputs(kUsage, stderr), 1;
    } else {
      numbers.push_back(std::strtoul(argument.c_str(), nullptr, 10));
    }
  }
  if (numbers.size() == 1) return TellAbout(numbers[0], options.telling, options.file);
  if (numbers.size() != 2) return std::fputs(kUsage, stderr), 1;
  options.first = numbers[0];
  options.count = numbers[1];
  return PrintTable(Runs(options).All());
}
