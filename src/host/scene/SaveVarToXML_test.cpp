#include "host/scene/SaveVarToXML.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/QvLimits.h"
#include "host/headless/Scene.h"
#include "host/headless/XmlNode.h"
#include "host/scene/GetMeta.h"
#include "tests/support/CommaLocale.h"

using headless::XmlNode;

// <item name="a" type="int" value="1"/> as item(name=a type=int value=1).
static std::string Written(const XmlNode& node) {
  const auto narrow = [](const std::wstring& wide) {
    return std::string(wide.begin(), wide.end());
  };
  std::string text = narrow(node.name) + '(';
  for (const auto& [key, value] : node.attributes) {
    text += (text.back() == '(' ? "" : " ") + narrow(key) + '=' + narrow(value);
  }
  text += ')';
  for (const XmlNode& child : node.children) text += ' ' + Written(child);
  return node.children.empty() ? text : '{' + text + '}';
}

// Arrays and objects by what they hold.
static void ExpectEqual(e3_var expected, e3_var actual) {
  SCOPED_TRACE(expected.dump().c_str());
  ASSERT_EQ(expected.Type(), actual.Type());
  if (!expected.IsCollection()) {
    EXPECT_TRUE(expected == actual) << actual.dump().c_str();
    return;
  }
  ASSERT_EQ(expected.size(), actual.size());
  for (int i = 0; i < expected.size(); ++i) {
    if (auto* object = static_cast<e3_varObject*>(expected)) {
      const e3_var* found = actual.Lookup(object->KeyAt(i).to_string());
      ASSERT_NE(nullptr, found);
      ExpectEqual(*object->ValueAt(i), *found);
    } else {
      ExpectEqual(*expected.At(i), *actual.At(i));
    }
  }
}

static e3_var EveryType() {
  const unsigned char bytes[] = {0, 0x7F, 0xFF};
  plain::MATRIX3D matrix;
  matrix.m[3][0] = 1.0 / 3.0;
  e3_var all;
  *all.At("void") = e3_var();
  *all.At("int") = -12;
  *all.At("int64") = (1LL << 62) + 1;
  *all.At("float") = 0.1f;
  *all.At("double") = 0.1 + 0.2;
  *all.At("text") = L"gr\u00F6\u00DFer \u20AC";
  *all.At("blob") = e3_var(bytes, sizeof bytes);
  *all.At("bool") = false;
  *all.At("point2d") = plain::POINT2D{16777215.0f, 0.1f};
  *all.At("point3d") = plain::POINT3D{1, 2, 0.1f};
  *all.At("point4d") = plain::POINT4D{1, 2, 3, 0.1f};
  *all.At("matrix") = matrix;
  *all.At("guid") = plain::e3_GUID{1, 2, 3, {4, 5, 6, 7, 8, 9, 10, 11}};
  all.At("array")->InitArray();
  all.At("object")->InitObject();
  *all.At("") = "behind the empty key";
  return all;
}

TEST(SaveVarToXML, WritesElementsWithNamesAndTypes) {
  const CommaLocale comma;
  e3_var object;
  *object.At("a") = 1;
  *object.At("b") = "x";
  *object.At(L"c")->At(0)->At(0) = true;
  XmlNode root(L"root");
  EXPECT_EQ(3, SaveVarToXML(&root, "o", object));
  EXPECT_EQ(0, SaveVarToXML(&root, 0, 0.5));
  EXPECT_EQ(
      "{root() {item(name=o type=object) item(name=a type=int value=1) item(name=b value=x)"
      " {item(name=c type=array) {element(type=array) element(type=bool value=TRUE)}}}"
      " item(name=0 type=double value=0.5)}",
      Written(root));
}

TEST(SaveVarToXML, KeepsEveryTypeAtEveryPlace) {
  const CommaLocale comma;
  e3_var object = EveryType();
  *object.At("nested") = EveryType();
  *object.At("list")->At(0) = EveryType();
  *object.At("list")->At(1) = "after it";
  *object.At(0) = "behind 0";
  *object.At(7) = 7;
  XmlNode root(L"root");
  EXPECT_EQ(object.size(), SaveVarToXML(&root, "all", object));
  ExpectEqual(object, LoadVarFromXML(&root.children.front()));
  ExpectEqual(object, LoadVarObjectFromXML(&root.children.front()));
}

TEST(SaveVarToXML, RefusesWhatHasNoEnd) {
  const auto chain = [](unsigned int depth) {
    e3_var value = "end";
    for (; depth > 1; --depth) {
      e3_var outer;
      *outer.At("in") = value;
      value = outer;
    }
    return value;
  };
  XmlNode root(L"root");
  EXPECT_EQ(1, SaveVarToXML(&root, "deep", chain(kMaxNesting)));
  EXPECT_EQ(kVarObject, LoadVarFromXML(&root.children.front()).Type());
  EXPECT_EQ(-4, SaveVarToXML(&root, "too deep", chain(kMaxNesting + 1)));
  EXPECT_EQ(kVarVoid, LoadVarArrayFromXML(&root).Type());   // one level above

  e3_var twice = "end";
  for (int i = 0; i < 40; ++i) {
    e3_var outer;
    *outer.At("a") = twice;
    *outer.At("b") = twice;
    twice = outer;
  }
  EXPECT_EQ(-4, SaveVarToXML(&root, "unfolds without end", twice));
  EXPECT_EQ(-8, SaveVarToXML(nullptr, "a", 1));
  EXPECT_EQ(1u, root.children.size());
}

TEST(SaveVarToXML, CarriesMetadataFromOneNodeToAnother) {
  headless::Scene scene;
  e3_NODE* from = scene.CreateNode(0, 0, nullptr);
  e3_NODE* to = scene.CreateNode(0, 0, nullptr);
  *GetMeta(from, "Basic", /*add=*/1).At("Colour") = "red";
  GetMeta(from, "Empty", /*add=*/1);
  SetMeta(from, "Mass", 12.5);
  SetMeta(from, "Note", "a text");

  XmlNode all(L"all"), basic(L"basic");
  EXPECT_EQ(1, SaveObjectMetaDataXML(&all, from));
  EXPECT_EQ(1, SaveObjectMetaDataXML(&basic, from, "Basic"));
  EXPECT_EQ("{basic() {namespace(name=Basic) item(name=Colour value=red)}}", Written(basic));
  EXPECT_EQ(1, LoadObjectMetaDataXML(&all, to));
  ExpectEqual(GetMeta(from, e3_var(), 0), GetMeta(to, e3_var(), 0));

  EXPECT_EQ(-8, SaveObjectMetaDataXML(&all, nullptr));
  EXPECT_EQ(-8, LoadObjectMetaDataXML(&all, nullptr));
}
