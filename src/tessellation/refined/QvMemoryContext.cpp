#include "tessellation/refined/QvMemoryContext.h"

#include <algorithm>

#include "foundation/QvgMemoryObject.h"

// A block without bytes would double for ever.
QvMemoryContext::QvMemoryContext(std::size_t size) : m_size(std::max<std::size_t>(size, 1)) {
  m_block = static_cast<unsigned char*>(QvgMallocAndZero(m_size));
}

QvMemoryContext::~QvMemoryContext() {
  QvgFree(m_block);
  // One by one: each link would otherwise end the next one inside itself.
  for (QvMemoryContext* link = m_next; link;) {
    QvMemoryContext* const next = link->m_next;
    link->m_next = nullptr;
    delete link;
    link = next;
  }
}

// Doubles and pointers stand at multiples of 8.
std::size_t QvMemoryContext::FirstFree() const { return (m_used + 7) / 8 * 8; }

void* QvMemoryContext::New(std::size_t size) {
  QvMemoryContext* link = this;
  while (link->FirstFree() > link->m_size || size > link->m_size - link->FirstFree()) {
    if (!link->m_next) link->m_next = new QvMemoryContext(2 * link->m_size);
    link = link->m_next;
  }
  unsigned char* const place = link->m_block + link->FirstFree();
  if (size > 0) link->m_used = link->FirstFree() + size;
  return place;
}

void QvMemoryContext::Reset() {
  for (QvMemoryContext* link = this; link; link = link->m_next) link->m_used = 0;
}
