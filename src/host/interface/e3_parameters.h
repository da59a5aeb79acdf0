/// The parameters of host objects, by number, for SetParam and GetParam.  Behind each stands what
/// the value word holds, and the e3_VALUETYPE that goes with it.  An address is read at once:
/// what it points to may end after the call.
#pragma once

enum e3_PARAMETER {
  // Every object
  kParamMetadata = 128,        // an e3_varObject of namespaces, each an e3_varObject; Interface
  kParamOldMetadata = 24577,   // 24577 to 24592: slots of older hosts, empty in newer ones

  // Nodes
  kParamStyle = 80,            // the style word; Int
  kParamShow = 100,            // 0 or 1; Host
  kParamDoubleSided = 223,     // 0 or 1; Host.  Also of meshes and sprites
  kParamExtendedStyle = 513,   // address of a 32-bit word; Host.  Also of the scene
  kParamCamera = 515,          // the camera of a view's node, the view's node of a camera; None
  kParamGeoMasterProjection = 600,      // a TextBlock; Blob
  kParamGeoReferenceProjection = 601,   // a TextBlock; Blob
  kParamEntity = 41001,        // the plug-in's own pointer, only kept; Int
  kParamTolerance = 43010,     // address of a float; Float.  Of the scene: the smallest

  // Meshes
  kParamLineWidth = 234,       // size of points and lines in pixels; address of a float; Float
  kParamSmoothAngle = 300,     // radians, -1 while unset; address of a float; Float

  // Cameras; kParamCamera too
  kParamZoom = 502,            // address of a float; Float
  kParamCameraActive = 510,    // a word, only kept; Int
  kParamCameraTarget = 511,    // a word, only kept; Int

  // The scene
  kParamUnits = 1025,          // metres in one unit, 0 when unknown; address of a float; Host
  kParamFog = 1056,            // 0 or 1; Host
  kParamGeometriesCompressible = 43001,   // 43001 to 43005: what was imported, counted; Int
  kParamGeometriesCompressed = 43002,
  kParamTessellations = 43003,
  kParamTessellationsCompressed = 43004,
  kParamMetadataEntries = 43005,

  // Materials.  Colours: address of three floats; Host
  kParamAmbient = 200,
  kParamDiffuse = 201,
  kParamSpecular = 202,
  kParamEmission = 215,
  kParamTextureFile = 204,     // address of an 8-bit text; NarrowText
  kParamAlpha = 210,           // 0 (clear) to 1 (opaque); address of a float; Float
  kParamAlphaInTexture = 217,  // 0 or 1; Host
  kParamGlossiness = 221,      // address of a float; Float
  kParamUnlit = 235            // 0 or 1; Host
};

/// What a material's map holds, for MapParameter.
enum e3_MAPITEM {
  kMapFlags = 1,        // a word; Host
  kMapTilesX = 2,       // 2 to 7: address of a float; Float
  kMapTilesY = 3,
  kMapOffsetX = 4,
  kMapOffsetY = 5,
  kMapAngle = 6,
  kMapPercentage = 7,
  kMapBitmap = 9,       // address of a bottom-up bitmap, its 40-byte header first, copied; Host
  kMapPicture = 11,     // an e3_PICTURE; Host.  The material takes a reference of its own
  kMapUVChannel = 16    // a word; Host
};

/// Channels 0 to 7: diffuse, bump, opacity, reflection, refraction, specular, ambient, emission.
constexpr int kMapChannels = 8;

/// The parameter for one item of a map: MapParameter(0, kMapAngle) turns the diffuse one.
constexpr int MapParameter(int channel, e3_MAPITEM item) { return 0x4000 + channel * 256 + item; }
