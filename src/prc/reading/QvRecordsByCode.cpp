// Entities that may be of several kinds are stored behind the type code of their kind.  The tables
// here lead from the code to the class that reads the record: to read a further kind, add its row.

#include <memory>
#include <utility>

#include "foundation/QvScopedValue.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/geometry/QvShapeRecord.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvDottingPattern.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvHatchingPattern.h"
#include "prc/graphics/QvLight.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/graphics/QvSolidPattern.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/graphics/QvTransformation3d.h"
#include "prc/graphics/QvView.h"
#include "prc/graphics/QvVPicturePattern.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvModellerAttribute.h"
#include "prc/model/QvPRCBase.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvPointerAttribute.h"
#include "prc/model/QvPolyWire.h"
#include "prc/model/QvReferenceOnTopoItem.h"
#include "prc/model/QvSet.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvKindTable.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvMarkupTessData.h"
#include "tessellation/data/QvPolyBrepModel.h"

namespace {

// The highly compressed form of the triangles.  Where all of it was read but makes no mesh, the
// record stays empty, and those behind it can be read.
class CompactTessData : public Qv3DTessData {
 public:
  // Tells two failures apart by clearing the error first. If no mesh results and the error is
  // still clear, the record was read to its end: Fail() reports it, but the result is true and
  // reading goes on. If an error was set meanwhile, the result is false. An error from before this
  // record is put back last, so it wins over one raised here.
  int Deserialize2(QvDeserialization* reader) override {
    SetTessIsPrc(true);
    const int earlierError = reader->LastError();
    reader->SetLastError(kReadErrorNone);
    const bool isMesh = DeserializeCompact(reader) == 0;
    const bool isRead = isMesh || reader->LastError() == kReadErrorNone;
    if (!isMesh) reader->Fail();  // the user hears of it all the same
    if (earlierError != kReadErrorNone) reader->SetLastError(earlierError);
    return isRead;
  }
};

// What all items have in common.
class ItemBase : public QvPolyWire {
 public:
  // Names the base version, so that only the common part is read and nothing that QvPolyWire may
  // add to it.
  int Deserialize2(QvDeserialization* reader) override {
    return QvRepresentationItem::Deserialize2(reader);
  }
};

// Serves twice: for items that stand behind their own code, and in DeserializeParentType for the
// same codes as parents. A new row therefore takes effect in both places.
const QvKindRow<QvRepresentationItem> kItems[] = {
    {kPrcBrepModel, QvNew<QvBrepModel>},
    {kPrcCurve, QvNew<QvCurve>},
    {kPrcDirection, QvNew<QvDirection>},
    {kPrcPlane, QvNew<QvPlane>},
    {kPrcPointSet, QvNew<QvPointSet>},
    {kPrcPolyBrepModel, QvNew<QvPolyBrepModel>},
    {kPrcPolyWire, QvNew<QvPolyWire>},
    {kPrcSet, QvNew<QvSet>},
    {kPrcCoordinateSystem, QvNew<QvCoordinateSystem>},
};

const QvKindRow<QvMarkup> kMarkups[] = {
    {kPrcMarkup, QvNew<QvMarkup>},
};

const QvKindRow<QvAnnotationEntity> kAnnotationEntities[] = {
    {kPrcAnnotationItem, QvNew<QvAnnotationItem>},
    {kPrcAnnotationSet, QvNew<QvAnnotationSet>},
    {kPrcReferenceFrame, QvNew<QvReferenceFrame>},
};

const QvKindRow<QvTransformation3d> kTransformations[] = {
    {kPrcCartesianTransformation, QvNew<QvCartesianTransformation3d>},
    {kPrcGeneralTransformation, QvNew<QvGeneralTransformation3d>},
};

const QvKindRow<QvBaseTessData> kTessellations[] = {
    {kPrcTess3D, QvNew<Qv3DTessData>},
    {kPrcTess3DCompressed, QvNew<CompactTessData>},
    {kPrcTess3DWire, QvNew<Qv3DWireTessData>},
    {kPrcTessMarkup, QvNew<QvMarkupTessData>},
};

const QvKindRow<QvMaterial> kMaterials[] = {
    {kPrcMaterial, QvNew<QvMaterialGeneric>},
    {kPrcTextureApplication, QvNew<QvTextureApplication>},
};

const QvKindRow<QvPattern> kPatterns[] = {
    {kPrcDottingPattern, QvNew<QvDottingPattern>},
    {kPrcHatchingPattern, QvNew<QvHatchingPattern>},
    {kPrcSolidPattern, QvNew<QvSolidPattern>},
    {kPrcVPicturePattern, QvNew<QvVPicturePattern>},
};

// What entities of a kind have in common with newer kinds, read and dropped.  While it is read it
// is held like any entity, since others may come to point to it.
int stReadParent(QvDeserialization& reader, const QvPtr<QvPRCAllBase>& entity) {
  // Needs a name: an unnamed temporary would end with this statement, before the entity is read.
  const QvScopedValue parent(reader.Helper()->CurrentParentData(), entity);
  return entity->Deserialize2(&reader);
}

// What all fill patterns have in common.
class CommonPattern : public QvDottingPattern {
 public:
  // As in ItemBase, the call by name passes over the dotting pattern's own part.
  int Deserialize2(QvDeserialization* reader) override { return QvPattern::Deserialize2(reader); }
};

// DeserializeParentType searches this table first, so a row here takes precedence over one with
// the same code in the tables above. Two rows use the local classes ItemBase and CommonPattern,
// which stop after the common part.
const QvKindRow<QvPRCAllBase> kParents[] = {
    {kPrcEntityBase, QvNew<QvPRCBase>},
    {kPrcEntityBaseWithGraphics, QvNew<QvStep>},
    {3, QvNew<QvPRCBase>},
    {kPrcEntityReference, QvNew<QvStepEntityReference>},
    {kPrcMarkupLinkedItem, QvNew<QvMarkupLinkedItem>},
    {kPrcReferenceOnTopoItem, QvNew<QvReferenceOnTopoItem>},
    {kPrcRepresentationItemBase, QvNew<ItemBase>},
    {kPrcPartDefinition, QvNew<QvPartDefinition>},
    {kPrcFilter, QvNew<QvFilter>},
    {kPrcView, QvNew<QvView>},
    {kPrcMarkupLeader, QvNew<QvMarkupLeader>},
    {kPrcAmbientLight, QvNew<QvLight>},
    {kPrcPointLight, QvNew<QvPointLight>},
    {kPrcDirectionalLight, QvNew<QvDirectionalLight>},
    {kPrcSpotLight, QvNew<QvSpotLight>},
    {kPrcSceneDisplayParameters, QvNew<QvSceneDisplayParameters>},
    {kPrcCamera, QvNew<QvCamera>},
    {kPrcStyle, QvNew<QvCategory1LineStyle>},
    {kPrcPicture, QvNew<QvPicture>},
    {kPrcTextureDefinition, QvNew<QvTextureDefinition>},
    {kPrcLinePattern, QvNew<QvLinePattern>},
    {kPrcPattern, QvNew<CommonPattern>},
};

// Kinds that cannot stand within another record: sections, occurrences with their links to the
// lists of the file.
bool stCannotBeParent(unsigned int type) {
  // The second test is a range with both ends included, so it relies on the numeric order of the
  // codes: any kind numbered between the two is refused as well.
  return type == kPrcProductOccurence ||
         (type >= kPrcModelFile && type <= kPrcFileStructureExtraGeometry);
}

// Curves, surfaces, functions and topological items.
int stReadGeometryParent(QvDeserialization& reader, unsigned int type, bool& isKnown, bool& is3d) {
  // Each function reports through isKnown whether the code is one of its own, and its result
  // counts only then. A curve that is known but fails to read ends the search at once, with no try
  // as a surface. If the topology does not know the code either, isKnown is left for the caller to
  // see. Only the curves are given is3d.
  const int isCurve = QvSkipCurve(reader, type, isKnown, is3d);
  if (isKnown) return isCurve;
  const int isSurface = QvSkipSurface(reader, type, isKnown);
  if (isKnown) return isSurface;
  const int isFunction = QvSkipFunction(reader, type, isKnown);
  return isKnown ? isFunction : QvSkipTopology(reader, type, isKnown);
}

}  // namespace

int QvDeserialization::DeserializeRepresentationItem(QvPtr<QvRepresentationItem>& item) {
  return QvReadByCode(*this, kItems, item);
}

int QvDeserialization::DeserializeQvMarkup2(QvPtr<QvMarkup>& markup) {
  if (!QvReadByCode(*this, kMarkups, markup)) return 0;
  // A successful read may leave the markup null. No user data is read then, and the result is
  // still 1.
  return markup ? SkipUserData(kUserDataTolerated) : 1;
}

int QvDeserialization::DeserializeQvAnnotationEntity2(QvPtr<QvAnnotationEntity>& entity) {
  return QvReadByCode(*this, kAnnotationEntities, entity);
}

int QvDeserialization::DeserializeTransformation3d(QvPtr<QvTransformation3d>& transformation) {
  return QvReadByCode(*this, kTransformations, transformation);
}

int QvDeserialization::DeserializeQvMaterial2(QvPtr<QvMaterial>& material) {
  return QvReadByCode(*this, kMaterials, material);
}

int QvDeserialization::DeserializeQvPattern(QvPtr<QvPattern>& pattern) {
  return QvReadByCode(*this, kPatterns, pattern);
}

// A result of 1 does not promise triangles: a compressed record that was read but makes no mesh
// stays empty.
int QvDeserialization::DeserializeQvTessData2(QvPtr<QvBaseTessData>& record) {
  return QvReadByCode(*this, kTessellations, record);
}

// Reads a kind and then the record that belongs to it. On success the caller owns the object in
// *data and has to delete it; after a failure *data is null, and so it is for kind 0, which
// succeeds without an object.
int QvDeserialization::DeserializeAdditionalData(QvgAdditionalData** data) {
  *data = nullptr;
  unsigned int kind = 0;
  if (!get_id(&kind)) return Fail();
  // Generic because the records are of different classes. The record is taken by value, so one
  // that was not read to its end is deleted when the lambda returns.
  const auto handOver = [data](auto record, int isRead) {
    if (isRead) *data = record.release();
    return isRead;
  };
  switch (kind) {
    case 0: return 1;
    case 12071:
    case 12072:
    case kTypeAdditionalDataBaseTypes:
    case 12074: {
      auto record = std::make_unique<QvgAdditionalDataBaseTypes>();
      // These four kinds share one class and differ only in which of its functions reads the
      // content.
      const int isRead = kind == 12071   ? record->DeserializeOneLong(this)
                         : kind == 12072 ? record->DeserializeThreeDoubles(this)
                         : kind == 12074 ? record->DeserializePointer(this)
                                         : record->Deserialize(this);
      // The result is computed in a statement of its own, as the order in which arguments are
      // evaluated is not fixed: within this call the record might already have been moved away
      // when it is asked to read.
      return handOver(std::move(record), isRead);
    }
    case kTypePointerAttribute: {
      auto record = std::make_unique<QvPointerAttribute>();
      const int isRead = record->Deserialize(this);
      return handOver(std::move(record), isRead);
    }
    case kTypeArrayOfModellerAttributes: {
      auto record = std::make_unique<QvArrayOfModellerAttributes>();
      const int isRead = record->Deserialize(this);
      return handOver(std::move(record), isRead);
    }
    // Both cases fail with *data null; only the error differs between the code kTypeAdditionalData
    // and one that has no case here.
    default: return Fail(kind == kTypeAdditionalData ? kReadErrorNoObject : kReadErrorCorrupt);
  }
}

// A result of 1 has three meanings: no reference is stored, the entity was found and is in
// `entity`, or it is not there yet and `entity` is null. In the last case `link` is handed to the
// helper along with the identifier, provided that it is not empty. It is not called for an entity
// found at once, so the caller has to deal with that one itself.
int QvDeserialization::DeserializeReference2(QvStepEntityReference* owner,
                                             QvPtr<QvPRCAllBase>& entity,
                                             const std::function<void(QvPRCAllBase&)>& link) {
  entity = nullptr;
  bool isPresent = false;
  if (!Read(isPresent)) return 0;
  if (!isPresent) return 1;
  QvUniqueIdForPdf id;
  if (!QvUniqueIdForPdf::DeserializeUniqueId2(this, owner, entity, &id)) return 0;
  // A newer writer's kind of reference has no identifier that anybody here could look for.
  if (!entity && link && id.Type() != 0) m_helper->LinkLater(owner, id, link);
  return 1;
}

// Reads the part of a record that a kind known here contributes to a newer one. The tables are
// tried in turn, then the single kinds, then geometry. A result of 0 with isKnown true means that
// reading failed or that the kind is refused; isKnown is false only if the geometry functions do
// not recognise the code either.
int QvDeserialization::DeserializeParentType(unsigned int type, bool& isKnown, bool& is3d) {
  isKnown = true;
  is3d = false;
  if (const auto entity = QvMakeByCode(kParents, type)) return stReadParent(*this, entity);
  if (const auto item = QvMakeByCode(kItems, type)) return stReadParent(*this, item);
  if (const auto markup = QvMakeByCode(kMarkups, type)) return stReadParent(*this, markup);
  if (const auto entity = QvMakeByCode(kAnnotationEntities, type)) {
    return stReadParent(*this, entity);
  }
  if (const auto material = QvMakeByCode(kMaterials, type)) return stReadParent(*this, material);
  if (const auto pattern = QvMakeByCode(kPatterns, type)) return stReadParent(*this, pattern);
  // Transformations and tessellations are read directly, without being set as the helper's current
  // parent data as the entities above are.
  if (const auto record = QvMakeByCode(kTransformations, type)) return record->Deserialize2(this);
  if (const auto record = QvMakeByCode(kTessellations, type)) return record->Deserialize2(this);
  switch (type) {
    case kPrcTessBase: return QvBaseTessData().Deserialize2(this);
    case kPrcModellerAttribute: return QvModellerAttribute().Deserialize2(this);
    case kPrcTessFace: return QvFaceTessData().Deserialize2(this, /*storedIndexes=*/0xFFFFFFFF);
    case kPrcTextureTransformation: return QvTextureTransformation().Deserialize2(this);
    case kPrcReferenceOnBase: {
      // With an owner the entity may still come.
      const QvPtr<QvStepEntityReference> owner = new QvStepEntityReference;
      QvPtr<QvPRCAllBase> entity;
      return QvUniqueIdForPdf::DeserializeUniqueId2(this, owner, entity);
    }
    case kPrcLaw: return QvSkipLaw(*this);
    default: break;
  }
  // Has to come before the geometry functions: isKnown is still true here, so such a kind counts
  // as a failure and not as an unknown code.
  if (stCannotBeParent(type)) return 0;
  return stReadGeometryParent(*this, type, isKnown, is3d);
}

// Moves the reader past one object of a family. The objects go into local pointers that end with
// their case, so the caller learns only whether reading succeeded. The family picks the function
// to call; which kind of curve or surface follows is left to that function.
int QvDeserialization::DeserializePtr(unsigned int family) {
  switch (family) {
    case kPrcRepresentationItemFamily: {
      QvPtr<QvRepresentationItem> item;
      return DeserializeRepresentationItem(item);
    }
    case kPrcMarkup: {
      QvPtr<QvMarkup> markup;
      return DeserializeQvMarkup2(markup);
    }
    case kPrcCurveFamily: {
      QvPtr<QvgCurve> curve;
      return DeserializePtrCurve(curve);
    }
    case kPrcSurfaceFamily: {
      QvPtr<QvgSurface> surface;
      return DeserializePtrSurface(surface);
    }
    case kPrcTopologyFamily: {
      QvPtr<QvTopoItem> item;
      return DeserializePtrTopology(item);
    }
    case kPrcLaw: return QvSkipLaw(*this);
    case kPrcMathFunction1d:
    case kPrcMathFunction3d:
    case 921:  // families of which nobody knows a function
    case 925:
    case 926:
    case 1101:
    case 1104:
    case 1108: {
      // Kind 0 is passed for all the labels above, so the function is not told which family was
      // asked for.
      QvPtr<QvgCountedObjectWithType> function;
      return DeserializePtrCountedObject(/*kind=*/0, function);
    }
    default: {
      // The code is read to get past it, and its value is not used. The schema is consulted for
      // the family instead, and only if the code could be read.
      unsigned int code = 0;
      return Read(code) && CheckSchemaForNewData(family);
    }
  }
}
