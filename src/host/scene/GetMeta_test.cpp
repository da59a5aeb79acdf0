#include "host/scene/GetMeta.h"

#include <gtest/gtest.h>

#include "host/interface/e3_parameters.h"

namespace {

// As much of a scene's node as holds metadata.
class MetadataHolder final : public e3_EXTENSION {
 public:
  explicit MetadataHolder(bool accepts = true) : accepts_(accepts) {}
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "HOLDER"; }

  int SetParam(int id, e3_WORD value, e3_VALUETYPE type) override {
    if (!accepts_ || id != kParamMetadata || type != kValueInterface || held_ != nullptr) return 0;
    held_ = reinterpret_cast<e3_EXTENSION*>(value);
    held_->AddRef();
    return 1;
  }

  e3_WORD GetParam(int id, e3_WORD, e3_VALUETYPE) override {
    return id == kParamMetadata ? e3_Address(held_) : 0;
  }

 private:
  ~MetadataHolder() {
    if (held_ != nullptr) held_->Release();
  }

  const bool accepts_;
  e3_EXTENSION* held_ = nullptr;
};

// Counts the sources that have ended.
class EndCounter final : public e3_REFTARGET {
 public:
  void DeleteThis() override {}
  const char* GetInterfaceName() override { return "COUNTER"; }
  int OnNotify(e3_REFSOURCE*, unsigned int code, e3_WORD) override {
    if (code == 1) ++ended;
    return 0;
  }

  int ended = 0;
};

}  // namespace

TEST(GetMeta, WritesWhatIsFoundAgainAndEndsWithTheNode) {
  auto* node = new MetadataHolder;
  *GetMeta(node, "Basic", /*add=*/1).At("Colour") = "red";
  EXPECT_STREQ("red", GetMeta(node, "BASIC", /*add=*/0).At("colour")->c_str());

  EndCounter counter;
  e3_REFSOURCE* category = nullptr;
  GetMeta(node, "Basic", 0).copy_to(category);
  ASSERT_TRUE(category->AddRefTarget(&counter));
  auto* all = reinterpret_cast<e3_REFSOURCE*>(node->GetParam(kParamMetadata, 0, kValueInterface));
  ASSERT_TRUE(all->AddRefTarget(&counter));
  EXPECT_EQ(0, node->Release());
  EXPECT_EQ(2, counter.ended);
}

TEST(GetMeta, IsVoidWhereNothingIsHeld) {
  auto* node = new MetadataHolder;
  EXPECT_EQ(kVarVoid, GetMeta(node, "Basic", 0).Type());
  EXPECT_EQ(0u, node->GetParam(kParamMetadata, 0, kValueInterface));   // nothing was added
  node->Release();

  auto* refusing = new MetadataHolder(/*accepts=*/false);
  EXPECT_EQ(kVarVoid, GetMeta(refusing, "Basic", 1).Type());
  refusing->Release();
  EXPECT_EQ(kVarVoid, GetMeta(nullptr, "Basic", 1).Type());
}
