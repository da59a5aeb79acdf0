#pragma once

class QvDeserialization;

/// How an entity is shown: its layer, its line style (colour, pattern, width, transparency), and
/// whether it is shown, removed or filtered.
///
/// Six attributes can be handed between father and son in the product tree.  Each has two flags:
/// with the son flag the entity's value holds for itself and for all below it; with the father
/// flag it holds for those below that don't insist on their own (QvCascadedAttributes).
class QvGraphics {
 public:
  static constexpr unsigned short kNone = 0xFFFF;  // no layer, no line style

  QvGraphics() = default;
  QvGraphics(unsigned short layer, unsigned short lineAttribute, bool show, bool colorHeritage);

  unsigned short LayerIndex() const { return m_layerIndex; }
  void SetLayerIndex(unsigned short index) { m_layerIndex = index; }
  /// Index into the session's line styles.
  unsigned short InitialLineAttr() const { return m_initialLineAttr; }
  void SetInitialLineAttr(unsigned short index) { m_initialLineAttr = index; }
  unsigned short Behaviour() const { return m_behaviour; }
  void SetBehaviour(unsigned short behaviour) { m_behaviour = behaviour; }

  bool Show() const { return Bit(kShow); }
  /// With `father` the father flag of show becomes the opposite of `show`.
  void SetShow(bool show, bool father);
  bool Removed() const { return Bit(kRemoved); }
  void SetRemoved(bool value) { SetBit(kRemoved, value); }
  bool Filtered() const { return Bit(kFiltered); }
  void SetFiltered(bool value) { SetBit(kFiltered, value); }
  bool Reserved1() const { return Bit(kReserved1); }
  void SetReserved1(bool value) { SetBit(kReserved1, value); }

  /// The attributes that are handed down, each named by the place of its son flag.
  enum EHeritage : unsigned short {
    kHeritageShow = 0x0002,
    kHeritageColor = 0x0008,
    kHeritageLayer = 0x0020,
    kHeritageTransparency = 0x0080,
    kHeritageLinePattern = 0x0200,
    kHeritageLineWidth = 0x0800
  };
  /// The son flag of an attribute, or its father flag, which stands one bit higher.
  bool ForceHeritage(EHeritage attribute, bool son) const { return Bit(Flag(attribute, son)); }
  void SetHeritage(EHeritage attribute, bool value, bool son) {
    SetBit(Flag(attribute, son), value);
  }

  /// Reads a whole record.  1, or 0 on failure, perhaps with some fields read.
  int Deserialize2(QvDeserialization* reader);

  bool operator==(const QvGraphics& other) const {
    return m_layerIndex == other.m_layerIndex && m_initialLineAttr == other.m_initialLineAttr &&
           m_behaviour == other.m_behaviour;
  }
  bool operator!=(const QvGraphics& other) const { return !(*this == other); }
  /// Whether a file would store the two alike: what holds for one import alone doesn't count.
  bool SerializationGraphicsIsEqual(const QvGraphics& other) const {
    constexpr int ofImport = kFiltered | kReserved1;
    return m_layerIndex == other.m_layerIndex && m_initialLineAttr == other.m_initialLineAttr &&
           (m_behaviour | ofImport) == (other.m_behaviour | ofImport);
  }

 private:
  enum : unsigned short {
    kShow = 0x0001,
    kRemoved = 0x2000,
    kFiltered = 0x4000,
    kReserved1 = 0x8000
  };
  static unsigned short Flag(EHeritage attribute, bool son) {
    return static_cast<unsigned short>(son ? attribute : attribute << 1);
  }
  bool Bit(unsigned short mask) const { return (m_behaviour & mask) != 0; }
  void SetBit(unsigned short mask, bool value) {
    m_behaviour = value ? m_behaviour | mask : m_behaviour & ~mask;
  }

  unsigned short m_layerIndex = kNone;
  unsigned short m_initialLineAttr = kNone;
  unsigned short m_behaviour = kShow;
};
