#include "prc/reading/QvWriteStreamDevice.h"

#include <algorithm>

QvWriteStreamDeviceBuffer::QvWriteStreamDeviceBuffer(QvTArray<unsigned char>* bytes)
    : QvWriteStreamDevice(
          [](std::size_t count, const void* source, void* handle) {
            auto& bytes = *static_cast<QvTArray<unsigned char>*>(handle);
            const unsigned int size = bytes.GetSize();
            bytes.SetSize(static_cast<int>(UIntAddition(size, static_cast<unsigned int>(count))));
            std::copy_n(static_cast<const unsigned char*>(source), count,
                        bytes.GetDataArray() + size);
            return count;
          },
          bytes) {}
