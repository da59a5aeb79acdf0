/*
 * Checks the metadata functions against a small holder that keeps one object under kParamMetadata,
 * can refuse it, and can answer for one older slot. A second helper counts the objects that tell
 * it of their end, which shows whether the metadata goes when its node is released. The tests
 * write and read back, follow paths and old slots, and ask where nothing is held.
 */
#include "host/scene/GetMeta.h"

#include <gtest/gtest.h>

#include "host/interface/e3_parameters.h"

namespace {

// As much of a scene's node as holds metadata.
class MetadataHolder final : public e3_EXTENSION {
 public:
  // `inSlot` is borrowed: no reference is taken or released, so it has to outlive this holder.
  explicit MetadataHolder(bool accepts = true, int slot = 0, e3_EXTENSION* inSlot = nullptr)
      : accepts_(accepts), slot_(slot), inSlot_(inSlot) {}
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "HOLDER"; }

  int SetParam(int id, e3_WORD value, e3_VALUETYPE type) override {
    // A holder that already has an object refuses another one.
    if (!accepts_ || id != kParamMetadata || type != kValueInterface || held_ != nullptr) return 0;
    held_ = reinterpret_cast<e3_EXTENSION*>(value);
    // This reference keeps the object after the variant that GetMetaObject made it in has gone.
    held_->AddRef();
    return 1;
  }

  e3_WORD GetParam(int id, e3_WORD, e3_VALUETYPE) override {
    return id == kParamMetadata ? e3_Address(held_) : id == slot_ ? e3_Address(inSlot_) : 0;
  }

 private:
  // Private, so that a holder cannot stand on the stack and has to end through Release.
  ~MetadataHolder() {
    if (held_ != nullptr) held_->Release();
  }

  const bool accepts_;
  const int slot_;
  e3_EXTENSION* const inSlot_;
  e3_EXTENSION* held_ = nullptr;
};

// Counts the sources that have ended.
class EndCounter final : public e3_REFTARGET {
 public:
  // The counter is a local variable of the test and must not delete itself.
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
  // The object of all headings and its "Basic" entry both have to end with the node. A reference
  // left over from GetMeta would keep the count below 2.
  EXPECT_EQ(2, counter.ended);
}

TEST(GetMeta, FollowsPathsAndOldSlots) {
  auto* node = new MetadataHolder;
  e3_var path;
  *path.At(0) = "Basic";
  *path.At(1) = "Colour";
  EXPECT_TRUE(SetMeta(node, path, "red"));
  EXPECT_STREQ("red", GetMeta(node, "Basic", 0).At("Colour")->c_str());
  EXPECT_EQ(kVarVoid, GetMeta(node, path, 0).Type());   // a text is no heading
  EXPECT_EQ(GetMetaObject(node, 0), GetMetaData(node, e3_var(), 0));
  EXPECT_TRUE(ContainsObjectMetaData(node));

  // What an older host keeps in slot 24578 is an object with metadata of its own.
  auto* old = new MetadataHolder(/*accepts=*/true, /*slot=*/24578, node);
  EXPECT_TRUE(ContainsObjectMetaData(old));
  // The number alone gives all that the slot's extension holds, here the metadata of `node`.
  EXPECT_EQ(GetMetaObject(node, 0), GetMetaData(old, 24578, 0));
  path = e3_var();
  *path.At(0) = 24578;
  *path.At(1) = "Basic";
  *path.At(2) = "Colour";
  EXPECT_STREQ("red", GetMeta(old, path, 0).c_str());
  EXPECT_EQ(3, path.size());   // the caller's stays
  old->Release();
  node->Release();
}

TEST(GetMeta, IsVoidWhereNothingIsHeld) {
  auto* node = new MetadataHolder;
  EXPECT_EQ(kVarVoid, GetMeta(node, "Basic", 0).Type());
  // A lookup without `add` must not leave an empty object behind.
  EXPECT_EQ(0u, node->GetParam(kParamMetadata, 0, kValueInterface));   // nothing was added
  node->Release();

  auto* refusing = new MetadataHolder(/*accepts=*/false);
  // The new object cannot be stored, so the caller gets void and not an object that nobody would
  // keep.
  EXPECT_EQ(kVarVoid, GetMeta(refusing, "Basic", 1).Type());
  EXPECT_FALSE(SetMeta(refusing, "Basic", 1));
  refusing->Release();
  EXPECT_EQ(kVarVoid, GetMeta(nullptr, "Basic", 1).Type());
}
