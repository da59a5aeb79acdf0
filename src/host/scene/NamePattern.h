/// Names by pattern, without regard to case: "*" stands for any characters, "?" for one, and
/// "[a-cx]" for one of a set.  "*.*" matches every name, and a "." where the name ends is skipped.
///
///     if (CmpPatternAndName(L"*.prc;*.txt", name)) ...
#pragma once

/// Whether a name matches one pattern.
bool CmpNameExW(const wchar_t* pattern, const wchar_t* name);

/// Whether it matches any pattern of a list, separated by "," or ";".  A pattern has up to 255
/// characters.
bool CmpPatternAndName(const wchar_t* patterns, const wchar_t* name);
