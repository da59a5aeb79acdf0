/*
 * Names the numbers by which objects tell their class at run time and by which files mark their
 * records. The same notion has unrelated numbers in the two families: a plane is 1000055 as a
 * class and 235 in a file. Zero is a real run-time code, so it cannot stand for "no type". Stored
 * codes are part of the file format, and changing one would make existing files read wrongly. As
 * the constants are constexpr, they can serve as case labels.
 */
#pragma once

// Type codes, in two families that must not be mixed (codes that a single file needs stand there):
//   kType...  the run-time code of a class, for GetType, IsKindOf and the checked casts
//             (foundation/QvgCountedObject.h): IsKindOf(kTypeStep), not IsKindOf(1000041);
//   kPrc...   the code under which files store a record, for GetSerializationType2 and readers.

// Run-time codes: the kernel's objects.
constexpr unsigned int kTypeObjectWithAdditionalData = 0;
constexpr unsigned int kTypeGeometry = 12061;
constexpr unsigned int kTypeAdditionalData = 12070;
constexpr unsigned int kTypeAdditionalDataBaseTypes = 12073;
constexpr unsigned int kTypeGeomCurve = 14300;  // the entity that holds one is a kTypeCurve
// The parameter codes lie close together, but the numbers do not say which class derives from
// which. That is for the classes to answer through IsKindOf, so don't test for a range.
constexpr unsigned int kTypeParam2d = 14400;
constexpr unsigned int kTypeParam1d = 14410;
constexpr unsigned int kTypePeriodicParam1d = 14411;
constexpr unsigned int kTypeAngleParam1d = 14412;
constexpr unsigned int kTypeAngleDegParam1d = 14413;
constexpr unsigned int kTypeAngleRadParam1d = 14414;
constexpr unsigned int kTypeGeomSurface = 15031;

// Run-time codes: topological items, which references name.
constexpr unsigned int kTypeTopoItem = 1000001;
constexpr unsigned int kTypeFace = 1000009;
// The topology itself. The model's item has a code of its own, kTypeBrepModel, and the stored
// codes keep the same distinction with kPrcBrepDataCompressed and kPrcBrepModel.
constexpr unsigned int kTypeBrepData = 1000012;

// Run-time codes: the model.
constexpr unsigned int kTypeMemoryManageableObject = 1000040;
constexpr unsigned int kTypeStep = 1000041;
constexpr unsigned int kTypePointerAttribute = 1000042;
constexpr unsigned int kTypePRCBase = 1000044;
// A file structure answers the model file's code too: only the stored codes tell them apart.
constexpr unsigned int kTypeModelFile = 1000047;
constexpr unsigned int kTypeRepresentationItem = 1000050;
constexpr unsigned int kTypePoint = 1000051;
// An item of the model, stored as kPrcCurve. The kernel's curves have kTypeGeomCurve and
// kPrcCurveFamily instead.
constexpr unsigned int kTypeCurve = 1000052;
constexpr unsigned int kTypePlane = 1000055;
constexpr unsigned int kTypeCartesianTransformation3d = 1000061;
constexpr unsigned int kTypeCoordinateSystem = 1000062;
constexpr unsigned int kTypeDirection = 1000064;
constexpr unsigned int kTypeBrepModel = 1000065;
constexpr unsigned int kTypePolyBrepModel = 1000066;
// There is no fixed distance to the stored codes: kTypeSet and kTypePointSet are 1000067 and
// 1000068, while kPrcSet and kPrcPointSet are 239 and 236. Going from one family to the other
// takes an explicit mapping.
constexpr unsigned int kTypeSet = 1000067;
constexpr unsigned int kTypePointSet = 1000068;
constexpr unsigned int kTypePolyWire = 1000069;
constexpr unsigned int kTypeFilter = 1000070;
constexpr unsigned int kTypeReferenceOnTopoItem = 1000077;
constexpr unsigned int kTypeView = 1000079;
constexpr unsigned int kTypeBaseTessData = 1000227;
constexpr unsigned int kType3DTessData = 1000228;
constexpr unsigned int kType3DWireTessData = 1000229;
constexpr unsigned int kTypeMarkupTessData = 1000230;
constexpr unsigned int kTypeGeneralTransformation3d = 1000575;
constexpr unsigned int kTypeMarkup = 1000601;
constexpr unsigned int kTypeMarkupLinkedItem = 1000603;
constexpr unsigned int kTypeStepExtendedEntityReference = 1000604;
constexpr unsigned int kTypeMarkupLeader = 1000618;
constexpr unsigned int kTypeAnnotationEntity = 1000700;
constexpr unsigned int kTypeAnnotationItem = 1000701;
constexpr unsigned int kTypeAnnotationSet = 1000702;
constexpr unsigned int kTypeAnnotationViewSet = 1000703;
constexpr unsigned int kTypeAnnotationTreeElement = 1000710;
constexpr unsigned int kTypeReferenceFrame = 1000711;
constexpr unsigned int kTypeProductOccurence = 1000901;
constexpr unsigned int kTypePartDefinition = 1000902;
constexpr unsigned int kTypeStepEntityReference = 1000903;
constexpr unsigned int kTypeArrayOfModellerAttributes = 1001002;
constexpr unsigned int kTypePHasAttribute = 1001003;
constexpr unsigned int kTypeFileStructureSection = 1001700;
// The five sections from here on stand in the same order as their stored codes, 1001701 to 1001705
// against 303 to 307. A change to one list should be checked against the other.
constexpr unsigned int kTypeFileStructureGlobals = 1001701;
constexpr unsigned int kTypeFileStructureTree = 1001702;
constexpr unsigned int kTypeFileStructureTessellation = 1001703;
constexpr unsigned int kTypeFileStructureGeometry = 1001704;
constexpr unsigned int kTypeFileStructureExtraGeometry = 1001705;

// Run-time codes: looks and views.
constexpr unsigned int kTypePattern = 1001500;
// The order differs from that of the stored patterns, where dotting, 723, comes before hatching,
// 724.
constexpr unsigned int kTypeHatchingPattern = 1001501;
constexpr unsigned int kTypeSolidPattern = 1001502;
constexpr unsigned int kTypeDottingPattern = 1001503;
constexpr unsigned int kTypeVPicturePattern = 1001504;
// Several codes from here on are 1000900 above a stored one, as kTypeCamera, 1001642, is above
// kPrcCamera, 742. It is no rule: kTypeMaterial would give 704, which no stored code here uses,
// and the patterns above don't follow it either.
constexpr unsigned int kTypeCategory1LineStyle = 1001601;
constexpr unsigned int kTypeMaterialGeneric = 1001602;
constexpr unsigned int kTypePicture = 1001603;
constexpr unsigned int kTypeMaterial = 1001604;
constexpr unsigned int kTypeTextureApplication = 1001611;
constexpr unsigned int kTypeTextureDefinition = 1001612;
constexpr unsigned int kTypeLinePattern = 1001621;
constexpr unsigned int kTypeLight = 1001631;  // all four kinds of light
constexpr unsigned int kTypeSceneDisplayParameters = 1001641;
constexpr unsigned int kTypeCamera = 1001642;

// Stored codes: the first two stand for what newer writers appended to every entity.
constexpr unsigned int kPrcEntityBase = 1;
constexpr unsigned int kPrcEntityBaseWithGraphics = 2;
// A family code is the base of a block of numbers, so a new code must not fall into a block that
// is already in use.
constexpr unsigned int kPrcCurveFamily = 10;
constexpr unsigned int kPrcSurfaceFamily = 75;
constexpr unsigned int kPrcTopologyFamily = 140;
// This code and the next lie between kPrcTopologyFamily, 140, and kPrcTessBase, 171, so a test for
// the topology block has to include them.
constexpr unsigned int kPrcSingleWireBodyCompressed = 155;
constexpr unsigned int kPrcBrepDataCompressed = 156;
constexpr unsigned int kPrcTessBase = 171;
constexpr unsigned int kPrcTess3D = 172;
// Compressed tessellation has a stored code of its own beside kPrcTess3D, so a reader has to
// handle both numbers.
constexpr unsigned int kPrcTess3DCompressed = 173;
constexpr unsigned int kPrcTessFace = 174;
constexpr unsigned int kPrcTess3DWire = 175;
constexpr unsigned int kPrcTessMarkup = 176;
constexpr unsigned int kPrcModellerAttribute = 201;
constexpr unsigned int kPrcCartesianTransformation = 202;
constexpr unsigned int kPrcEntityReference = 203;
constexpr unsigned int kPrcMarkupLinkedItem = 204;
constexpr unsigned int kPrcReferenceOnBase = 205;
constexpr unsigned int kPrcReferenceOnTopoItem = 206;
constexpr unsigned int kPrcGeneralTransformation = 207;
constexpr unsigned int kPrcRepresentationItemFamily = 230;
// The items take 231 to 240, which is the family code plus 1 to 10.
constexpr unsigned int kPrcRepresentationItemBase = 231;
constexpr unsigned int kPrcBrepModel = 232;
constexpr unsigned int kPrcCurve = 233;
constexpr unsigned int kPrcDirection = 234;
constexpr unsigned int kPrcPlane = 235;
constexpr unsigned int kPrcPointSet = 236;
constexpr unsigned int kPrcPolyBrepModel = 237;
constexpr unsigned int kPrcPolyWire = 238;
constexpr unsigned int kPrcSet = 239;
constexpr unsigned int kPrcCoordinateSystem = 240;
// This code and the next tell a model file from a file structure, which the run-time code
// kTypeModelFile cannot do.
constexpr unsigned int kPrcModelFile = 301;
constexpr unsigned int kPrcFileStructure = 302;
constexpr unsigned int kPrcFileStructureGlobals = 303;
constexpr unsigned int kPrcFileStructureTree = 304;
constexpr unsigned int kPrcFileStructureTessellation = 305;
constexpr unsigned int kPrcFileStructureGeometry = 306;
constexpr unsigned int kPrcFileStructureExtraGeometry = 307;
constexpr unsigned int kPrcProductOccurence = 310;
constexpr unsigned int kPrcPartDefinition = 311;
constexpr unsigned int kPrcFilter = 320;
constexpr unsigned int kPrcView = 501;
constexpr unsigned int kPrcMarkup = 502;
constexpr unsigned int kPrcMarkupLeader = 503;
constexpr unsigned int kPrcAnnotationItem = 504;
constexpr unsigned int kPrcAnnotationSet = 505;
constexpr unsigned int kPrcReferenceFrame = 506;
// Named differently from its neighbour in the run-time family: the matching number there, 1001601,
// is kTypeCategory1LineStyle.
constexpr unsigned int kPrcStyle = 701;
constexpr unsigned int kPrcMaterial = 702;
constexpr unsigned int kPrcPicture = 703;
constexpr unsigned int kPrcTextureApplication = 711;
constexpr unsigned int kPrcTextureDefinition = 712;
constexpr unsigned int kPrcTextureTransformation = 713;
constexpr unsigned int kPrcLinePattern = 721;
constexpr unsigned int kPrcPattern = 722;
constexpr unsigned int kPrcDottingPattern = 723;
constexpr unsigned int kPrcHatchingPattern = 724;
constexpr unsigned int kPrcSolidPattern = 725;
constexpr unsigned int kPrcVPicturePattern = 726;
// The four kinds of light share the run-time code kTypeLight, so the kind shows only in the stored
// codes 731 to 734. A switch over run-time codes cannot choose between them.
constexpr unsigned int kPrcAmbientLight = 731;
constexpr unsigned int kPrcPointLight = 732;
constexpr unsigned int kPrcDirectionalLight = 733;
constexpr unsigned int kPrcSpotLight = 734;
constexpr unsigned int kPrcSceneDisplayParameters = 741;
constexpr unsigned int kPrcCamera = 742;
