#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

// The file work of an installation. A large file X comes in pieces: X, X_1, X_2 and so on.
namespace micro {

bool IsPartialOfOrigFile(const std::string& base, const std::string& candidate);

// Sorts the names, and tells the split files, with their number of pieces, from the whole ones.
// Pieces count only where they follow their first directly.
void CollectSerialPartialFiles(std::vector<std::string>& names,
                               std::map<std::string, int>& partCounts,
                               std::vector<std::string>& wholeFiles);

// Joins the pieces that begin with the file `first`. The target appears only when it is whole, and
// only then the pieces are deleted; on a disk too full for that, each goes once it is copied.
bool joinPieces(const std::string& first, int count, const std::string& target);

// For small files; nothing when it cannot be read.
std::optional<std::string> readWholeFile(const std::string& path);
bool IsFileSame(const std::string& path1, const std::string& path2);

}  // namespace micro
