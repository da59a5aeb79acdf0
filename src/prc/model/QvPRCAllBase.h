#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvString.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvArrayOfModellerAttributes;
class QvDeserialization;
class QvMarkupLinkedItem;
class QvModellerAttribute;
class QvTarget;

/// The root of everything that a file describes.  Two kinds of entity derive from it: those of
/// the product tree (QvStep), and the resources that they share (QvPRCBase).
///
/// An entity keeps its attributes, and the markups that point to it, as additional data.
///
/// Entities are counted.  A reader holds the entity that it fills in a QvPtr from the start:
/// only then can later records refer to it (QvDeserializationHelper::AddEntityByIdentifier).
class QvPRCAllBase : public QvMemoryManageableObject {
 public:
  QvPRCAllBase() = default;
  QvPRCAllBase(const QvPRCAllBase& other);  // attributes are copied, fathers are not
  QvPRCAllBase& operator=(const QvPRCAllBase& other);
  ~QvPRCAllBase() override;

  /// The name, or null for none.  It stays the entity's.
  virtual const wchar_t* NameVal() const = 0;
  virtual void SetName(const QvString& name) = 0;
  virtual void SetNameVal(const wchar_t* name) = 0;
  virtual QvString LocalName() const = 0;
  virtual bool HasName() const = 0;

  /// The links of a markup or a view to other entities: `count` pointers in a row, or null.
  virtual const QvPtr<QvMarkupLinkedItem>* MarkupLinkedItems(unsigned int& count) const;

  /// The named data that the authoring system attached; null for none.
  virtual QvArrayOfModellerAttributes* GetModellerAttributes();
  virtual const QvArrayOfModellerAttributes* GetModellerAttributes() const;
  bool HasModellerAttribute() const { return GetModellerAttributes() != nullptr; }
  /// Equal ones are kept once.
  enum_QvStatus AddModellerAttribute(const QvModellerAttribute& attribute);
  /// Fails without attributes.
  enum_QvStatus RemoveModellerAttribute(const QvModellerAttribute& attribute);

  /// Reads the entity's record, all but the type code in front of it.  1, or 0 with the reader's
  /// error set.  Each class reads the record of its base first.
  virtual int Deserialize2(QvDeserialization* reader);

  /// The markups and views that link to this entity: its fathers.  Neither side keeps the other
  /// alive: a father that dies is forgotten, and a dying entity leaves no link to itself behind.
  bool IsEligibleForCyclicReference() const;
  /// One more link from `father`, or one less, which fails without fathers.
  enum_QvStatus AddCyclicReferenceFather(QvPRCAllBase* father);
  enum_QvStatus RemoveCyclicReferenceFather(QvPRCAllBase* father);
  /// Clears every link to this entity, and forgets the fathers.
  enum_QvStatus RemoveCyclicReferences();
  bool HasCyclicReferencesFathers() const { return m_links && !m_links->fathers.empty(); }
  /// Each father with the number of its links.
  std::unordered_map<QvPRCAllBase*, unsigned int> CyclicReferenceFathers() const;
  /// In the order of their first links.
  std::vector<QvPRCAllBase*> CyclicReferenceFathersInOrder() const;
  /// Whether a linked item of `father` names this entity.
  bool HasForCyclicReferencesFather(const QvPRCAllBase* father) const;

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// An object that goes with the entity, and with its copies; null for none.
  QvTarget* Target() const;
  void SetTarget(QvTarget* target);

 protected:
  /// Clears what this entity, a father of `son`, has to name it: `son` is going.
  virtual void ForgetSon(const QvPRCAllBase* son);
  /// Withdraws from every entity that this one is a father of.  A class that has links calls it
  /// first in its destructor: what the links hold may die with them, and would look for them.
  void LeaveSons();

 private:
  // Both ends of each link, so that whoever dies first can tell the other.
  struct Father {
    unsigned int links = 0;
    unsigned int number = 0;  // grows from father to father
  };
  struct Links {
    std::unordered_map<QvPRCAllBase*, Father> fathers;
    unsigned int nextNumber = 0;
    std::unordered_map<QvPRCAllBase*, unsigned int> sons;
  };
  Links& MakeLinks();

  std::unique_ptr<Links> m_links;  // most entities have none
};
