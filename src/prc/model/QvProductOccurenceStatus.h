#pragma once

#include "prc/reading/QvReadingLevels.h"

class QvReadParameters;

/// The flags that a file gives an occurrence, and how far its product has been read.
class QvProductOccurenceStatus {
 public:
  bool IsDefault() const { return Flag(kDefault); }
  void SetIsDefault(bool value) { SetFlag(kDefault, value); }
  bool IsInternal() const { return Flag(kInternal); }
  void SetIsInternal(bool value) { SetFlag(kInternal, value); }
  /// When true, these also tell whether the occurrence is the default one of its kind.
  bool IsContainer(bool* isDefault = nullptr) const { return Kind(kContainer, isDefault); }
  void SetIsContainer(bool value) { SetFlag(kContainer, value); }
  bool IsConfig(bool* isDefault = nullptr) const { return Kind(kConfig, isDefault); }
  void SetIsConfig(bool value) { SetFlag(kConfig, value); }
  bool IsView(bool* isDefault = nullptr) const { return Kind(kView, isDefault); }
  void SetIsView(bool value) { SetFlag(kView, value); }
  bool IsUnloadable() const { return Flag(kUnloadable); }
  void SetIsUnloadable(bool value) { SetFlag(kUnloadable, value); }
  /// A suppressed occurrence is not shown, nor anything below it.
  bool IsSuppressed() const { return Flag(kSuppressed); }
  void SetIsSuppressed(bool value) { SetFlag(kSuppressed, value); }
  bool IsTerminal() const { return Flag(kTerminal); }
  void SetIsTerminal(bool value) { SetFlag(kTerminal, value); }

  unsigned int ProductFlags() const { return m_flags; }
  void SetProductFlags(unsigned int flags) { m_flags = flags; }

  /// The status as files have it: 0 unknown, 1 error, 2 not loaded, 3 not loadable, 4 loaded.
  int ProductLoadStatus() const;
  /// Takes both as a file has them.  Whoever knows the suppressed flag sets it again.
  void SetFromFlagsAndStatus(unsigned char flags, int status);

  EReadingMode NextLowestReadingMode() const { return m_nextReadingMode; }
  void SetNextLowestReadingMode(EReadingMode mode) { m_nextReadingMode = mode; }
  void SetFullyLoaded() { m_nextReadingMode = kReadingFullyLoaded; }
  /// What the last reading kept.
  EKeepGeometryOption CurrentKeepGeometryOption() const { return m_keepGeometryOption; }
  void SetCurrentKeepGeometryOption(EKeepGeometryOption option) { m_keepGeometryOption = option; }

  bool CanLoadProduct() const { return m_nextReadingMode != kReadingFailed && !IsUnloadable(); }
  /// Whether reading the product with these options would bring more than there is.
  bool ShouldReread(const QvReadParameters& options) const;
  /// Notes that it was read with them.
  void ApplyChange(const QvReadParameters& options);
  void ResetToMode(EReadingMode mode);

 private:
  enum : unsigned int {
    kDefault = 0x01,
    kInternal = 0x02,
    kContainer = 0x04,
    kConfig = 0x08,
    kView = 0x10,
    kUnloadable = 0x20,
    kSuppressed = 0x40,
    kTerminal = 0x80
  };
  bool Flag(unsigned int flag) const { return (m_flags & flag) != 0; }
  void SetFlag(unsigned int flag, bool value) {
    m_flags = value ? m_flags | flag : m_flags & ~flag;
  }
  bool Kind(unsigned int kind, bool* isDefault) const {
    if (Flag(kind) && isDefault) *isDefault = IsDefault();
    return Flag(kind);
  }

  unsigned int m_flags = 0;
  EReadingMode m_nextReadingMode = kReadingUnknown;
  EKeepGeometryOption m_keepGeometryOption = kNoGeometryYet;
};
