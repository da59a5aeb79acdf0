/*
 * Loads a shared library as a plug-in, has it register with the host, and then runs its importer
 * on a file. Load must succeed before Import, which takes the first importer that the registration
 * left in the host. Faults come back as one line of text.
 */
#include "host/headless/PlugIn.h"

#include <dlfcn.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstring>
#include <vector>

#include "host/headless/Streams.h"

namespace headless {

bool PlugIn::Load(const std::string& file, std::string& fault) {
  // A name without a slash would be searched for in the system's folders.
  const std::string path = file.find('/') == std::string::npos ? "./" + file : file;
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) {
    fault = std::string("cannot load the plug-in: ") + dlerror();
    return false;
  }
  // Send passes `instance` along and calls `entry`, so both are set before the registration.
  instance = e3_Address(library);
  entry = reinterpret_cast<e3_DLLFUNC*>(dlsym(library, "E3DLLFunc"));
  if (!entry) {
    fault = file + " is no plug-in: it has no entry point E3DLLFunc";
    return false;
  }
  const int answer = Send(kMessageRegister, static_cast<e3_API*>(&host));
  if (answer != kRegistered) {
    fault = file + " answered " + std::to_string(answer) + " to its registration, not " +
            std::to_string(kRegistered);
    return false;
  }
  if (host.importers.empty()) {
    fault = file + " registered no importer";
    return false;
  }
  return true;
}

bool PlugIn::Import(const std::string& file, e3_SCENE& scene, std::string& fault) {
  std::FILE* opened = std::fopen(file.c_str(), "rb");
  struct stat status = {};
  // A folder can be opened for reading on Linux and fails just when read, so it is turned into an
  // ordinary open error here.
  if (opened && fstat(fileno(opened), &status) == 0 && S_ISDIR(status.st_mode)) {
    std::fclose(opened);
    opened = nullptr;
    errno = EISDIR;
  }
  if (!opened) {
    fault = "cannot read " + file + ": " + std::strerror(errno);
    return false;
  }
  Stream* stream = new FileStream(opened);
  if (fseeko(opened, 0, SEEK_CUR) != 0) {  // a pipe; importers go back
    const std::vector<unsigned char> bytes = ReadRest(*stream);
    stream->Release();
    stream = new MemoryStream(bytes.data(), bytes.size());
  }
  bool done = true;
  try {
    // The importer's answer is not looked at; only an exception counts as failure.
    host.importers[0].import(kImportFile, stream, &scene, &host);
  } catch (...) {
    fault = "the importer threw an exception into the host";
    done = false;
  }
  // Reached after an exception too, so the stream is given back either way.
  stream->Release();
  return done;
}

}  // namespace headless
