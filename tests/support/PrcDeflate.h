#pragma once

#include <cstddef>
#include <vector>

class PrcBits;

/// One zlib stream; `level` is 0 to 9, or -1 for the usual one.
std::vector<unsigned char> PrcDeflate(const std::vector<unsigned char>& bytes, int level = -1);

/// One zlib stream of exactly `storedSize` bytes: `section` lacks only its last field, user data,
/// which is made as long as needed, of bytes that do not compress.
std::vector<unsigned char> PrcDeflateToSize(const PrcBits& section, std::size_t storedSize,
                                            int level = -1);
