#pragma once

#include <string>

class QvString;

/// Texts between UTF-8 (as files store them), UTF-16 and the 32-bit characters of QvString,
/// whatever the process's locale.
///
///     QvString name;
///     g_CopyUTF8ToQVString(bytes, name);       // null when the bytes do not decode
///
/// UTF-8 has up to six bytes here and reaches 0x7FFFFFFF; overlong forms are read like others,
/// as stored files may hold them.  A value beyond that is written as U+FFFD.

/// Why the last conversion that failed did so.  A success leaves it as it was.
enum UTUErrorCode {
  kUtuNoMemory = 3,
  kUtuCutShort = 5,             // the text ends within a character
  kUtuStrayContinuation = 6,    // 10xxxxxx where a character starts
  kUtuMissingContinuation = 7,  // something else where 10xxxxxx belongs
  kUtuSurrogate = 9,            // half of a UTF-16 pair
};
int g_GetUTULastErrorCode();
void g_SetUTULastErrorCode(int code);

/// Into and out of a QvString.  What is null or does not decode gives null.
void g_CopyUTF8ToQVString(const char* utf8, QvString& s);
void g_CopyUTF16ToQVString(const unsigned short* utf16, QvString& s);
QvString* g_GetQVStringWithUTF8(const char* utf8);  // the caller deletes it
char* g_GetUTF8String(const QvString& s);           // the caller frees it with delete[]
std::string QvToUTF8(const QvString& s);            // empty for null

/// Writes into a buffer with room for 6 bytes a character and a zero; gives the bytes written,
/// without the zero.
int g_CopyQVStringToUTF8(const QvString& s, char* out);
int g_ConvertStringUnicodeToUTF8WithoutAllocateMemory(const wchar_t* text, char* out);

/// Whole texts.  The result is the second argument too; the caller gives it to freemem.
char* g_ConvertStringUnicodeToUTF8(const wchar_t* text, char** result);
char* g_ConvertStringUTF16ToUTF8(const unsigned short* text, char** result);
wchar_t* g_ConvertStringUTF8ToUnicode(const unsigned char* text, wchar_t** result);

/// One character.  Gives its value, or -1 (cut short), -2 (stray continuation byte) or
/// -3 (missing continuation byte); `next` is then not advanced.
int g_ConvertCharacterUTF8ToUTF32(const unsigned char* p, unsigned int count,
                                  const unsigned char** next);
/// Gives 0, or 2 when the encoding needs more than `room` bytes: nothing is written then, but
/// `next` still stands where the encoding would end.
int g_ConvertCharacterUTF32ToUTF8(unsigned int value, char* out, unsigned int room, char** next);

void* allocate(void* p, int size);  // null when the heap is exhausted
int freemem(void* p);
