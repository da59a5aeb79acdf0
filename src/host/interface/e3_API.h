/// The door between a host and its plug-ins.  The host loads a plug-in, finds its entry point by
/// the name E3DLLFunc, and sends it kMessageRegister with the table of its services.  The plug-in
/// answers by registering an importer, whose callback is later given a stream and an empty scene.
#pragma once

#include "host/interface/e3_SCENE.h"

class e3_API;
class e3_PICTURE;
class e3_STREAM;

/// Messages to the entry point.  The argument is an e3_API for the first, and a buffer of
/// kTextSize wide characters for the last two.
enum e3_MESSAGE : unsigned int {
  kMessageRegister = 0x1001,   // 5 when all is well
  kMessageQuery1006 = 0x1006,
  kMessageQuery1010 = 0x1010,
  kMessageVersion = 0x1020,
  kMessageName = 0x1021
};
constexpr int kTextSize = 260;
constexpr int kRegistered = 5;

extern "C" {
using e3_DLLFUNC = int(unsigned int message, void* argument, e3_WORD instance);
}

/// What an importer is called for.
enum e3_IMPORT {
  kImportFile = 1,    // fill the scene; answers null
  kImportInfo = 14    // answers a text about what the importer can tell; no stream, no scene
};
using e3_IMPORTPROC = const char*(int type, e3_STREAM* stream, e3_SCENE* scene, e3_API* api);

/// How an importer introduces itself.  The host copies the record and the texts.
struct e3_IMPORTER {
  e3_WORD size = sizeof(e3_IMPORTER);
  e3_WORD flags = 0;
  const wchar_t* extension = nullptr;     // of file names, without the point
  const wchar_t* description = nullptr;
  plain::e3_GUID icon;
  e3_WORD instance = 0;
  const char* signature = nullptr;        // "#signature {0x50,0x52,0x43}": the file's first bytes
  e3_IMPORTPROC* import = nullptr;
  plain::e3_GUID importer;
  e3_WORD reserved[6] = {};
};

/// Encoded pictures, for e3_PICTURE::Decode.
constexpr plain::e3_GUID kPictureOther = {
    0x6d2f04b1, 0x93c8, 0x4a57, {0xb0, 0x1e, 0x5c, 0x77, 0x20, 0xf4, 0x8a, 0x01}};
constexpr plain::e3_GUID kPicturePNG = {
    0x6d2f04b1, 0x93c8, 0x4a57, {0xb0, 0x1e, 0x5c, 0x77, 0x20, 0xf4, 0x8a, 0x02}};
constexpr plain::e3_GUID kPictureJPEG = {
    0x6d2f04b1, 0x93c8, 0x4a57, {0xb0, 0x1e, 0x5c, 0x77, 0x20, 0xf4, 0x8a, 0x03}};

/// Bytes, from a file or in memory.
enum e3_SEEK { kSeekCurrent = 0, kSeekEnd = 1, kSeekStart = 2 };

E3_SLOTS_FOLLOW(e3_STREAM, 9, e3_EXTENSION);

/// Moves to `offset` bytes from the start, after the current position, or before the end.
/// Answers 0, or -1 for a place before the start, which moves nothing.
E3_SLOT(e3_STREAM, 10) { virtual int Seek(std::int64_t offset, int origin) = 0; };
E3_SLOT(e3_STREAM, 11) { virtual std::int64_t Tell() = 0; };

/// Both answer the number of bytes that were written or read; at the end these are fewer.
E3_SLOT(e3_STREAM, 16) { virtual e3_WORD Write(const void* data, e3_WORD size) = 0; };
E3_SLOT(e3_STREAM, 45) { virtual e3_WORD Read(e3_WORD size, void* buffer, int) = 0; };

class e3_STREAM : public e3_SLOT<e3_STREAM, 45> {};

/// A picture for a material's map.
E3_SLOTS_FOLLOW(e3_PICTURE, 9, e3_EXTENSION);

/// Reads an encoded picture from where the stream stands.  `format` is one of the above;
/// kPictureOther leaves it to the host to find out.
E3_SLOT(e3_PICTURE, 19) {
  virtual bool Decode(e3_STREAM* stream, const plain::e3_GUID& format, e3_CONTEXT* context) = 0;
};

class e3_PICTURE : public e3_SLOT<e3_PICTURE, 19> {};

/// The host's services.  The table lives as long as the host; it is not counted.
template <>
struct e3_SLOT<e3_API, -1> {};

/// The user's language, for the texts below.
E3_SLOT(e3_API, 2) { virtual e3_WORD GetLanguage(e3_WORD instance) = 0; };

/// A text about the plug-in in the user's language, lent: 2 is its name, 3 describes its importer.
E3_SLOT(e3_API, 3) { virtual const wchar_t* GetLocalizedString(e3_WORD language, int id) = 0; };

E3_SLOT(e3_API, 10) { virtual bool RegisterImporter(const e3_IMPORTER& importer) = 0; };
E3_SLOT(e3_API, 11) {
  virtual bool RegisterIcon(e3_WORD instance, const wchar_t* name, const plain::e3_GUID& icon) = 0;
};

/// An empty picture, to be decoded.  The caller's reference.
E3_SLOT(e3_API, 37) { virtual e3_PICTURE* CreatePicture() = 0; };

/// A stream in memory that starts with a copy of `data` and grows when written to.  The caller's
/// reference.  `mode` is kStreamInMemory.
E3_SLOT(e3_API, 52) {
  virtual e3_STREAM* CreateStream(const void* data, e3_WORD size, int mode) = 0;
};
constexpr int kStreamInMemory = 771;

/// What Decode is to be given.  Lent.
E3_SLOT(e3_API, 141) { virtual e3_CONTEXT* GetLoadingContext(int, int) = 0; };

class e3_API : public e3_SLOT<e3_API, 141> {};
