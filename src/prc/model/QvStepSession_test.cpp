/*
 * Tests the session together with the model files, line styles, read options and references that
 * rely on it. The fixture starts a new session for each test and ends it afterwards, so the
 * expected indexes do not depend on which tests ran before.
 */
#include "prc/model/QvStepSession.h"

#include <gtest/gtest.h>

#include "foundation/QvMatrix.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvInfoLoadFile.h"

namespace {

class Session : public testing::Test {
 protected:
  ~Session() override { EndStep30(); }
  // The comma makes InitStep30 run before the global is dereferenced. Locals of a test body die
  // before the fixture does, so model files and references go while the session still exists.
  QvStepSession& session = (InitStep30(), *thepStepSession);
};

}  // namespace

TEST_F(Session, AnswersForItsCurrentModelFile) {
  QvProductSettings settings;
  settings.granularity = 0.5;
  const QvPtr<QvModelFile> other = new QvModelFile;
  QvPtr<QvModelFile> before = new QvModelFile;
  QvPtr<QvModelFile> current =
      new QvModelFile(new QvModellerInformation(kModellerPrc, L""), L"gear", settings);
  session.SetCurrentModelFile(current);
  // The files stood at 0, 1 and 2. Deleting the middle one moves the current file from 2 to 1, and
  // the session has to follow.
  before = nullptr;
  EXPECT_EQ(current, session.CurrentModelFile()) << "at another place by now";
  EXPECT_EQ(0.5, session.CurrentSettings().granularity);
  EXPECT_STREQ(L"gear", session.CurrentModelName());
  EXPECT_EQ(kModellerPrc, current->DefaultProductInformation().ModellerType());
  // The file in `other` is still registered, but it does not become current: the session answers
  // with its defaults.
  current = nullptr;
  EXPECT_FALSE(session.CurrentModelFile());
  EXPECT_EQ(0.001, session.CurrentSettings().granularity);
  EXPECT_STREQ(L"", session.CurrentModelName());
}

TEST_F(Session, GivesEqualLinesOneStyle) {
  const unsigned short red = session.InitLineStyles(QvRgbColor(1, 0, 0), 2, nullptr);
  EXPECT_EQ(red, session.InitLineStyles(QvRgbColor(1, 0, 0), 2, nullptr));
  EXPECT_NE(red, session.InitLineStyles(QvRgbColor(1, 0, 0), 3, nullptr));
  EXPECT_EQ(2, session.LineStyles().Value(red)->LineWidth());
  // Two colours of three channels each; place 1 picks the second, which is red, so the style from
  // above is found again.
  const float channels[] = {0, 1, 0, 1, 0, 0};
  QvTArray<unsigned int> indexes;
  EXPECT_EQ(red, session.InitLineStyles(QvTArray<float>(6, channels), indexes, 1, 2, nullptr));
  EXPECT_EQ(3u, indexes[0]) << "green is new";
  // These are 65548 different widths, all exact as floats, so each makes a style of its own. With
  // the two from above, the blue line would get index 65550.
  for (int width = 4; width < 0x10010; ++width) {
    session.InitLineStyles(QvRgbColor(1, 0, 0), static_cast<float>(width), nullptr);
  }
  EXPECT_EQ(QvGraphics::kNone, session.InitLineStyles(QvRgbColor(0, 0, 1), 2, nullptr))
      << "entities have 16 bits for it";
}

TEST_F(Session, HasTheOptionsOfRecordsThatWereGivenNone) {
  QvReadPrcParameters options;
  options.SetReadingMode(3);
  QvInfoLoadFile first, second;
  // `first` has no options of its own at this point, so the assignment writes into those that the
  // session lends to both records. That is why `second` sees mode 3.
  first = QvInfoLoadFile(L"gear.prc", options);
  EXPECT_STREQ(L"gear.prc", first.Path());
  EXPECT_EQ(3, second.ReadParameters().ReadingMode()) << "the values were taken over";
  EXPECT_EQ(kModellerNone, second.ReadParameters().ModellerType());
}

TEST_F(Session, KeepsThePlacesOfReferences) {
  const QvPtr<QvCoordinateSystem> place = new QvCoordinateSystem;
  QvStepEntityReference reference, twin;
  reference.AddCoordinateSystem(place);
  twin.AddCoordinateSystem(place);
  EXPECT_EQ(1u, session.CoordSystems().GetSize());
  QvMatrix shift;
  shift.SetTranslation({5, 0, 0});
  EXPECT_EQ(kStatusOk, reference.Transform(*QvTransformation3d::CreateWithMatrix(shift)));
  // Both references shared one system, so moving one must give it another system instead of
  // changing the shared one.
  EXPECT_EQ(place, twin.CoordinateSystem()) << "only one of them moved";
  QvMatrix matrix;
  reference.CoordinateSystem()->GetGlobalMatrix(matrix);
  EXPECT_EQ(5, (matrix * QvgVector3d(0, 0, 0)).x);
  EXPECT_FALSE(QvStepEntityReference(reference).CoordinateSystem()) << "a copy has no place";
  reference.AddCoordinateSystem(nullptr);
  EXPECT_FALSE(reference.CoordinateSystem());
}
