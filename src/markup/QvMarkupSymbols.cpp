// The symbols of markups as characters: part of QvMarkup.

#include <iterator>

#include "markup/QvMarkup.h"
#include "text/FontNames.h"

// Each symbol in the symbol font, and in Unicode: from the signs of angles, tolerances and
// diameters to those of welds, for which Unicode has none (0xE400 and up are for private use).
static const struct {
  wchar_t inSymbolFont;
  wchar_t unicode;
} kSymbols[] = {
    {97, 0x2220}, {35, 0x00B1}, {55, 0x00B5}, {101, 0x25EF}, {114, 0x25CE}, {103, 0x232D},
    {102, 0x2225}, {108, 0x27C2}, {105, 0x232F}, {34, 0x2330}, {33, 0x23E4}, {99, 0x23E5},
    {107, 0x2312}, {100, 0x2313}, {104, 0x2197}, {119, 0x2335}, {118, 0x2334}, {120, 0x21A7},
    {113, 0x2104}, {94, 0x2126}, {96, 0x03C9}, {53, 0x2264}, {54, 0x2265}, {122, 0x2333},
    {121, 0x2332}, {110, 0x2300}, {117, 0x24BB}, {37, 0x24C1}, {109, 0x24C2}, {112, 0x24C5},
    {116, 0x24C9}, {63, 0xE400}, {106, 0x2316}, {111, 0x25A1}, {51, 0x25B3}, {98, 0x2194},
    {115, 0x24C8}, {36, 0x00B0}, {123, 0x24BA}, {173, 0x24CA}, {125, 0x24C7}, {50, 0x2192},
    {52, 0x2282}, {141, 0xE401}, {142, 0xE402}, {143, 0xE404}, {144, 0xE405}, {145, 0xE406},
    {146, 0xE407}, {147, 0x2296}, {148, 0x214A}, {149, 0x2295}, {150, 0xE403}, {151, 0xE412},
    {152, 0xE413}, {153, 0xE41C}, {154, 0xE41D}, {155, 0xE410}, {156, 0xE411}, {157, 0xE41E},
    {158, 0xE41F}, {159, 0xE414}, {160, 0xE415}, {161, 0xE420}, {162, 0xE421}, {163, 0xE416},
    {164, 0xE417}, {165, 0xE418}, {166, 0xE419}, {167, 0xE41A}, {168, 0xE41B}, {169, 0xE422},
    {170, 0xE423}, {171, 0xE424}, {172, 0xE425},
};

static QvString& stFontName() {
  static QvString name;
  return name;
}

void QvMarkup::stSetSymbolFontName(const QvString& name) { stFontName() = name; }

// Without a name as little as with another one: then symbols are Unicode.
static bool stIsSymbolFont() { return stFontName() == QvString(kSymbolFontName); }

const QvString& QvMarkup::stGetSymbolFontName(bool* isSymbolFont) {
  QvString& name = stFontName();
  if (name.IsNull()) name = QvString(kSymbolFontName);
  if (isSymbolFont) *isSymbolFont = stIsSymbolFont();
  return name;
}

wchar_t QvMarkup::stGetSymbolChar(unsigned int symbol) {
  const bool isSymbolFont = stIsSymbolFont();
  if (symbol >= std::size(kSymbols)) return isSymbolFont ? L' ' : L'?';
  return isSymbolFont ? kSymbols[symbol].inSymbolFont : kSymbols[symbol].unicode;
}

wchar_t QvMarkup::stConvertLUMEXSymbolsToIso(wchar_t character) {
  for (const auto& symbol : kSymbols) {
    if (symbol.inSymbolFont == character) return symbol.unicode;
  }
  return L'?';
}

QvString QvMarkup::stGetSymbolCharAsRTF(unsigned int symbol) {
  QvString text;
  const wchar_t character = stGetSymbolChar(symbol);
  if (character == 0xE401 || character == 0xE402) {  // two halves that follow each other
    text.Format(L"\\u%d?\\u%d?", character, character == 0xE401 ? 0xE402 : 0xE401);
  } else if (character >= 128) {
    text.Format(L"\\u%d?", character);
  } else if (character == L'\\' || character == L'{' || character == L'}') {
    text.Format(L"\\%c", character);
  } else {
    text.Format(L"%c", character);
  }
  return text;
}
