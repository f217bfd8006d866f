// What differs from one operating system to the next, and nothing else. This is the side for Linux.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

inline constexpr int32_t kPlatformId = 4; // how projects name the platform of a file that they carry along

bool platform_random(void *bytes, size_t size); // from the system's secure generator
std::string platform_user_folder();             // of the user who runs the process; empty when unknown

uint64_t platform_memory();      // bytes of the process that are in RAM
uint64_t platform_memory_peak(); // their highest count so far

// Waits until files and folders of one file system are on the disk, as they are now.
bool platform_flush(const std::vector<std::string> &paths);
