/*
 * Checks what a source tells its targets when they are added, notified and removed and when the
 * source ends. Each Target writes to a shared log and then runs its answer, which may remove
 * targets while the source is still going through them. The log therefore shows the order of calls
 * and who was skipped.
 */
#include "host/interface/e3_varObject.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace {

class Source final : public e3_REFSOURCE {
 public:
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "SOURCE"; }
};

// Writes what it hears to a log, such as "a5 ", and then does as it is told.
class Target final : public e3_REFTARGET {
 public:
  Target(char name, std::string& log) : name_(name), log_(log) {}
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "TARGET"; }
  int OnNotify(e3_REFSOURCE* source, unsigned int code, e3_WORD) override {
    // Written before the answer runs, so whatever the answer sets off appears after it.
    log_ += name_ + std::to_string(code) + " ";
    return answer ? answer(source, code) : 0;
  }

  std::function<int(e3_REFSOURCE*, unsigned int)> answer;

 private:
  const char name_;
  std::string& log_;
};

}  // namespace

TEST(e3_REFSOURCE, TellsItsTargetsInOrder) {
  std::string log;
  auto* source = new Source;
  auto* a = new Target('a', log);
  auto* b = new Target('b', log);
  EXPECT_FALSE(source->Notify(5, 0));
  EXPECT_TRUE(source->AddRefTarget(a));
  EXPECT_FALSE(source->AddRefTarget(a));
  EXPECT_FALSE(source->AddRefTarget(nullptr));
  EXPECT_TRUE(source->AddRefTarget(b));
  // 0x100 asks to end the relation, so a hears 3 right after its 5.
  a->answer = [](e3_REFSOURCE*, unsigned int code) { return code == 5 ? 0x100 : 0; };
  EXPECT_TRUE(source->Notify(5, 0));
  EXPECT_FALSE(source->RemoveRefTarget(a));
  // Ends the source, which sends 1 to b, the only target left.
  source->Release();
  EXPECT_EQ("a2 b2 a5 a3 b5 b1 ", log);
  a->Release();
  b->Release();
}

TEST(e3_REFSOURCE, SkipsTargetsThatAnotherRemoved) {
  std::string log;
  auto* source = new Source;
  auto* a = new Target('a', log);
  auto* b = new Target('b', log);
  source->AddRefTarget(a);
  source->AddRefTarget(b);
  log.clear();
  // Each removes the other as soon as it hears anything; a also ends b.
  a->answer = [&](e3_REFSOURCE* from, unsigned int) {
    if (from->RemoveRefTarget(b)) b->Release();
    return 0;
  };
  b->answer = [&](e3_REFSOURCE* from, unsigned int) { return int(from->RemoveRefTarget(a)); };
  EXPECT_TRUE(source->Notify(5, 0));
  // On 5, a removes b; b hears 3 and removes a; a hears 3 and finds b gone. By b's turn the list
  // is gone, so b, already released, is not called.
  EXPECT_EQ("a5 b3 a3 ", log);
  EXPECT_FALSE(source->Notify(6, 0));
  source->Release();
  a->Release();
}
