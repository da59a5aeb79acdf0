#pragma once

/// The keyed scrambler of message catalogues.  It keeps texts from being read or edited by
/// chance; it protects no secret.  Every run of bytes is scrambled by itself.
///
///     codage_cle(key, 256);
///     codage_chaine(text, count, out);       // decodage_cle and decodage_chaine turn it back

// With one table for the whole process.  The first two give 0 when there is no memory for it.
int codage_cle(const unsigned char* key, int n);
int decodage_cle(const unsigned char* key, int n);
void codage_chaine(const unsigned char* data, int count, unsigned char* out);
void decodage_chaine(const unsigned char* data, int count, unsigned char* out);
void codage_free();

// With a table of one's own, of n x n bytes.
unsigned char* local_codage_cle(const unsigned char* key, int n);
unsigned char* local_decodage_cle(const unsigned char* key, int n);
void local_codage_chaine(const unsigned char* data, int count, const unsigned char* table, int n,
                         unsigned char* out);
void local_decodage_chaine(const unsigned char* data, int count, const unsigned char* table,
                           int n, unsigned char* out);
void local_codage_free(unsigned char* table);
