#pragma once

#include <cmath>

#include "foundation/QvBudget.h"
#include "foundation/QvStatus.h"

/// The section of a surface that was made last.  Lines across the surface ask for the same one
/// again and again, and to make it takes longer than all that follows:
///
///     Section section;
///     return m_lastSection.Find({u, order, tol, onExtension}, section, [&] {
///       return MakeSection(u, order, tol, onExtension, section);
///     });
template <class Section>
class QvgLastSection {
 public:
  /// All that a section depends on, beside the surface itself.
  struct Place {
    bool operator==(const Place& o) const {
      return parameter == o.parameter && order == o.order && tol == o.tol &&
             onExtension == o.onExtension && side == o.side;
    }
    double parameter = NAN;  // none
    int order = 0;
    double tol = 0.0;
    bool onExtension = false;
    bool side = true;
  };

  /// `make` fills `section`, which comes new.
  template <class Make>
  enum_QvStatus Find(const Place& place, Section& section, Make make) {
    // A damaged file may ask for the same one without end.
    if (!theEvaluations.Spend(1)) return kStatusSevere;
    if (m_place == place) {
      section = m_section;
      return kStatusOk;
    }
    QV_RETURN_IF_FAILED(make());
    m_section = section;
    m_place = place;
    return kStatusOk;
  }
  /// For a surface that changes.
  void Forget() { m_place = Place(); }

 private:
  Place m_place;
  Section m_section;
};
