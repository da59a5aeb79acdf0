#pragma once

#include "foundation/QvMessages.h"

/// Tells the host how far the reading of a file is, in twentieths.  It begins with the object and
/// ends with it.
class QvVersatileIoAndProgress {
 public:
  QvVersatileIoAndProgress() {
    qv_io_and_progress.progress_start(3);
    qv_io_and_progress.progress_title(L"");
  }
  ~QvVersatileIoAndProgress() { qv_io_and_progress.progress_end(); }
  QvVersatileIoAndProgress(const QvVersatileIoAndProgress&) = delete;
  QvVersatileIoAndProgress& operator=(const QvVersatileIoAndProgress&) = delete;

  /// Announces so many steps.
  void SetSize(unsigned int steps) {
    m_size = steps;
    qv_io_and_progress.progress_range(20);
  }

  /// Another step is done; nothing as long as none are announced.
  void Progress() {
    const unsigned long long twentieths = m_done * 20;
    ++m_done;
    if (m_size != 0 && (m_done * 20) / m_size != twentieths / m_size) {
      qv_io_and_progress.progress_step(static_cast<int>(m_done * 20 / m_size));
    }
  }

 private:
  unsigned long long m_size = 0;
  unsigned long long m_done = 0;
};
