/*
 * Turns a GUID into its braced text form and back, compares it and streams it. ToStr and FromStr
 * must agree on the byte order of the fourth group, and Save and Load on the order and width of
 * the fields.
 */
#include "host/scene/e3_GUID.h"

#include <cstdio>
#include <cstring>

#include "host/scene/HostText.h"
#include "host/scene/ObjectStream.h"

char* e3_GUID::ToStr(char* buffer) const {
  // d[1] stands before d[0]: the bytes 88 99 are written as 9988.
  std::snprintf(buffer, kTextSize, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", a, b, c,
                d[1], d[0], d[2], d[3], d[4], d[5], d[6], d[7]);
  return buffer;
}

bool e3_GUID::FromStr(const char* text) {
  unsigned int groups[10] = {};
  // Reading stops at the first mismatch: "{123}" fills one group, leaves the others 0 and makes
  // the result false.
  const int read = std::sscanf(text, "{%8X-%4X-%4X-%4X-%2X%2X%2X%2X%2X%2X}", &groups[0], &groups[1],
                               &groups[2], &groups[3], &groups[4], &groups[5], &groups[6],
                               &groups[7], &groups[8], &groups[9]);
  a = groups[0];
  b = static_cast<std::uint16_t>(groups[1]);
  c = static_cast<std::uint16_t>(groups[2]);
  d[0] = static_cast<std::uint8_t>(groups[3]);   // the fourth group is a number, low byte first
  d[1] = static_cast<std::uint8_t>(groups[3] >> 8);
  for (int i = 2; i < 8; ++i) d[i] = static_cast<std::uint8_t>(groups[i + 2]);
  return read == 10;
}

bool e3_GUID::FromStr(const wchar_t* text) {
  char narrow[64];
  // When the conversion gives 0, the fields keep their old values.
  return WtoAex(text, narrow, sizeof narrow) != 0 && FromStr(narrow);
}

bool e3_GUID::Compare(const plain::e3_GUID& other) const {
  // The fields fill sixteen bytes without gaps, so equal memory means equal values.
  return std::memcmp(this, &other, sizeof other) == 0;
}

int e3_GUID::Save(e3_STREAM* stream, unsigned short chunkId) const {
  ObjectStreamOf out(stream);
  if (chunkId != 0) out->BeginChunk(chunkId);
  out->WriteWord32(a);
  out->WriteWord16(b);
  out->WriteWord16(c);
  out->WriteBytes(d, sizeof d);
  if (chunkId != 0) out->EndChunk();
  return 1;
}

int e3_GUID::Load(e3_STREAM* stream) {
  ObjectStreamOf in(stream);
  in->ReadWord32(a);
  in->ReadWord16(b);
  in->ReadWord16(c);
  in->ReadBytes(d, sizeof d);
  return 1;
}
