/*
 * Builds a table of n x n bytes from a key and combines data with it by exclusive or, so that one
 * routine both scrambles and restores. The process-wide functions keep a single table and forward
 * to the local_ functions, which work on a table the caller holds. codage_cle must have succeeded
 * before codage_chaine or decodage_chaine runs, and a new key replaces the shared table.
 */
#include "foundation/QvScrambler.h"

#include <cstddef>
#include <new>

namespace {

unsigned char* s_table = nullptr;
int s_size = 0;

}  // namespace

int codage_cle(const unsigned char* key, int n) {
  codage_free();
  s_table = local_codage_cle(key, n);
  s_size = n;
  return s_table ? 1 : 0;
}

int decodage_cle(const unsigned char* key, int n) { return codage_cle(key, n); }

void codage_chaine(const unsigned char* data, int count, unsigned char* out) {
  local_codage_chaine(data, count, s_table, s_size, out);
}

void decodage_chaine(const unsigned char* data, int count, unsigned char* out) {
  local_decodage_chaine(data, count, s_table, s_size, out);
}

void codage_free() {
  local_codage_free(s_table);
  // Cleared so that a second call deletes null, which does nothing.
  s_table = nullptr;
}

unsigned char* local_codage_cle(const unsigned char* key, int n) {
  if (n <= 0) return nullptr;
  const std::size_t size = static_cast<std::size_t>(n);
  unsigned char* table = new (std::nothrow) unsigned char[size * size];
  if (!table) return nullptr;
  // Each byte depends on two bytes of the key and on the one before it.
  unsigned int mixed = 0;
  for (std::size_t i = 0; i < size * size; ++i) {
    // For the key {1, 2}, mixed becomes 33, 5545 and 926079, and its bits 8 to 15 give the bytes
    // 0, 21 and 33.
    mixed = mixed * 167 + key[i / size] * 31 + key[i % size] + 1;
    table[i] = static_cast<unsigned char>(mixed >> 8);
  }
  return table;
}

unsigned char* local_decodage_cle(const unsigned char* key, int n) {
  return local_codage_cle(key, n);
}

void local_codage_chaine(const unsigned char* data, int count, const unsigned char* table, int n,
                         unsigned char* out) {
  const std::size_t size = static_cast<std::size_t>(n) * n;
  // The table position counts from the start of this run, so text must be restored in the same
  // runs in which it was scrambled.
  for (int i = 0; i < count; ++i) out[i] = data[i] ^ table[i % size];
}

// What was combined by "exclusive or" comes apart the same way.
void local_decodage_chaine(const unsigned char* data, int count, const unsigned char* table,
                           int n, unsigned char* out) {
  local_codage_chaine(data, count, table, n, out);
}

void local_codage_free(unsigned char* table) { delete[] table; }
