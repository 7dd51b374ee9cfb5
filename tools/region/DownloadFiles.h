#pragma once

#include <cstdint>
#include <string>

#include "region/SideFiles.h"

// What tells a device which files to fetch.
namespace region {

// The file as NAME, NAME_1, NAME_2 and so on; whole for a piece size of 0.
void addInPieces(Files& files, const std::string& name, const std::string& content,
                 uint32_t pieceBytes);

// "rgn_cfg.ptb", which makes all the files mandatory and each state a region without files of its
// own, and "version.json".
void addDefinitions(Files& files, const Region& region, const std::string& url,
                    const std::string& version);

}  // namespace region
