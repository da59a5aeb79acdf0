/*
 * Checks both ways between the version attribute and the configuration, then the flag bytes that
 * store how a file was written.
 */
#include "prc/reading/QvSerializationConfig.h"

#include <gtest/gtest.h>

#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPRCBase.h"

TEST(QvSerializationConfig, TakesTheVersionOfTheUserDataOutOfTheAttributes) {
  const QvPtr<QvArrayOfModellerAttributes> array = new QvArrayOfModellerAttributes;
  const auto add = [&](const wchar_t* title, int value) {
    QvModellerAttribute attribute;
    attribute.SetAttributeTitle(title);
    attribute.SingleModellerAttributes().Add(QvSingleModellerAttribute(value));
    attribute.SingleModellerAttributes().Add(QvSingleModellerAttribute("no version"));
    array->ModellerAttributes().Add(attribute);
  };
  // Two neighbours with the reserved title show that removing one does not skip the next, and that
  // the later version, 7200, is kept.
  add(L"__PRC_RESERVED_ATTRIBUTE_PRCInternalVersion", 7100);
  add(L"__PRC_RESERVED_ATTRIBUTE_PRCInternalVersion", 7200);
  add(L"Weight", 12);
  QvPRCBase entity;
  entity.AddAdditionalData(array);
  QvSerializationConfig config;
  FillVersionWithAttributes(entity, config);
  EXPECT_EQ(7200u, config.UserDataFileVersion());
  ASSERT_TRUE(entity.GetModellerAttributes());
  const auto& left = entity.GetModellerAttributes()->ModellerAttributes();
  ASSERT_EQ(1u, left.GetSize());
  EXPECT_STREQ(L"Weight", left[0].GetAttributeTitle());

  // The second call must replace the attribute of the first: `Weight` and one version make 2.
  FillAttributesWithVersion(config, entity);
  FillAttributesWithVersion(config, entity);
  EXPECT_EQ(2u, left.GetSize());
  QvSerializationConfig again;
  FillVersionWithAttributes(entity, again);
  EXPECT_EQ(7200u, again.UserDataFileVersion());
  EXPECT_EQ(1u, left.GetSize());
}

TEST(QvSerializationConfig, KeepsItsFlagsInTwoBytes) {
  QvSerializationConfig config;
  // 3 sets the encrypted and the gzipped bit; the latter is copied to the new byte, where 2 and
  // the lossy geometry's 4 make 6.
  config.SetSerializationBehaviourOld(3);
  EXPECT_TRUE(config.IsGzipped());
  config.SetGeometryLossy(true);
  EXPECT_EQ(6, config.SerializationBehaviourPdf());
  EXPECT_FALSE(config.AllLossy() || config.AllLossless());
  // 0x60 is 64 + 32 without the gzipped 2, so the old byte drops from 3 to 1 as well.
  config.SetSerializationBehaviourPdf(0x60);
  EXPECT_TRUE(!config.IsGzipped() && config.ModellerAttributes() && config.RemoveGeometry());
  EXPECT_EQ(1, config.SerializationBehaviourOld());
  // The encrypted bit is still set, but it counts neither for an unset version nor above 6299.
  for (const unsigned int version : {0u, 6299u, 6300u}) {
    config.SetFileVersion(version);
    EXPECT_EQ(version == 6299, config.IsEncrypted());
  }
}
