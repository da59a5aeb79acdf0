/*
 * Holds the default text and hands an exception's text to the message callback.
 */
#include "tessellation/delaunay/QvDelaunayException.h"

#include "foundation/QvMessages.h"

const wchar_t* const QvDelaunayException::pcDefault = L"Problem in face triangulation\n";

void QvDelaunayException::Report() const { qv_io_and_progress.message(m_text.c_str()); }
