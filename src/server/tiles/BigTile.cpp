#include "server/tiles/BigTile.h"

#include <string>

#include "foundation/util/TaggedLog.h"
#include "server/transport/QzUtil.h"

namespace Qz::Offboard {
namespace {

constexpr uint32_t missing = UINT32_MAX;

std::nullopt_t refuse(const std::string& why) {
  Common::TaggedLog{"OffboardMapProxy"}.info("DecodeVectorMapTile: ", why);
  return std::nullopt;
}

}  // namespace

std::optional<std::string_view> cutTile(std::string_view bigTile, uint32_t x, uint32_t y) {
  using std::to_string;
  const size_t size = bigTile.size();
  const unsigned power = bigTile.empty() ? 0 : static_cast<unsigned char>(bigTile[0]);
  const size_t side = power <= largestBigTilePower ? size_t{1} << power : 0;
  const size_t tableSize = QzUtil::wordSize * side * side;
  if (side == 0 || size <= tableSize)
    return refuse("datasize=" + to_string(size) + " ,tablesize=" + to_string(tableSize) +
                  " ,power=" + to_string(power));

  const auto offsetOf = [&](size_t index) -> size_t {
    return index < side * side ? QzUtil::readInt(bigTile, 1 + QzUtil::wordSize * index) : size;
  };
  const size_t index = y % side * side + x % side;
  const size_t start = offsetOf(index);
  if (start == missing)
    return refuse("startIdx=" + to_string(index) + " ,power=" + to_string(side) + " ,(" +
                  to_string(x) + "," + to_string(y) + ")");
  size_t next = index + 1;
  while (offsetOf(next) == missing) ++next;
  const size_t end = offsetOf(next);
  if (start <= tableSize || start > end || end > size)
    return refuse("startIdx=" + to_string(index) + " ,endIdx=" + to_string(end) +
                  " ,datasize=" + to_string(size));
  return bigTile.substr(start, end - start);
}

}  // namespace Qz::Offboard
