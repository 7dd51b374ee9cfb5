#pragma once

#include <string>

// Where this clone and its build lie. Only Folders.cpp is compiled with the paths, so that the
// compiler cache serves every other file in any clone.
namespace support {

std::string sourcePath(const std::string& name);
std::string buildPath(const std::string& name);

// Of what the build has made for a host to ship.
inline std::string resourcePath(const std::string& name = "") {
  return buildPath(name.empty() ? "resources" : "resources/" + name);
}

}  // namespace support
