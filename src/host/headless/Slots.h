/// Prints the places of all operations in the tables of the host's objects, as the compiler laid
/// them out: what a plug-in made by another compiler has to agree with.
#pragma once

#include <cstdio>

namespace headless {

void PrintSlots(std::FILE* out);

}  // namespace headless
