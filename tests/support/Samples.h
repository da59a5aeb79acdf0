/// The files that tests open, and the folders where they lie.
#pragma once

#include <string>
#include <vector>

/// The project's own folder, and that of the build, each with a slash at its end.
std::string SourceFolder();
std::string BuildFolder();

/// The bytes of a file of the project: FileBytes("tests/import/data/picture.png").  A missing file
/// fails the test at once, with an exception.
std::vector<unsigned char> FileBytes(const std::string& path);

/// The PRC file samples/NAME.prc.
std::vector<unsigned char> Sample(const std::string& name);

/// The names of all PRC files in a folder of the project, in order and without their ending:
///
///     for (const std::string& name : PrcNames("samples")) Open(Sample(name));
std::vector<std::string> PrcNames(const std::string& folder);
