#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Requests and replies are packages one after the other: a name and data, each behind its length.
namespace Qz::Proxies {

inline constexpr char profilePackage[] = "profile";
inline constexpr char gpsPackage[] = "gps";

struct CServerPackage {
  std::string m_packageName;
  std::string m_packageData;
};

// A package within a reply's bytes.
struct PackageView {
  std::string_view name;
  std::string_view data;
};

void appendPackage(std::vector<char>& body, std::string_view name, std::string_view data);

// All packages of a reply, or nothing when any name or length is impossible.
std::optional<std::vector<PackageView>> ParseResponse(std::string_view body);

}  // namespace Qz::Proxies
