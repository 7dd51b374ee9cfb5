/*
 * Reads a turn arrow's colors, lengths and two width lists from the settings. Single values go
 * through the style helper, while the lists are read entry by entry straight from the settings.
 */
#include "renderer/styles/QzMapArrowParams.h"

#include "renderer/config/QzMapConf.h"
#include "renderer/styles/QzMapStyleParamsUtil.h"

namespace {

// A width is scaled by two to the power of its level.
constexpr int mostLevels = 31;

// A missing count gives an empty list, and a count of 40 is cut to 31, levels 0 to 30.
std::vector<double> readWidths(const QzMapConf& conf, const std::string& key) {
  const double count = conf.GetParam<double>(QzMapValueCountAddress(key)).ValueOr(0);
  std::vector<double> widths;
  for (int level = 0; level < std::min(QzMapTruncate<int>(count), mostLevels); ++level) {
    const auto width = conf.GetParam<double>(QzMapAppendIndex(key, level));
    // Stops at the first gap, so that an entry's index stays its zoom level.
    if (!width) break;
    widths.push_back(*width);
  }
  return widths;
}

}  // namespace

QzMapArrowParams::QzMapArrowParams(std::shared_ptr<QzMapConf> conf, std::string styleKey)
    : QzMapStyleParams(std::move(conf), std::move(styleKey), 0) {
  // The lists below use Config() directly, so it must not be null.
  if (!Config()) return;
  const QzMapStyleParamsUtil style(*this);
  style.GetValue(".outer_color", outerColor_);
  style.GetValue(".inner_color", innerColor_);
  style.GetValue(".length_forward", lengthForward_);
  style.GetValue(".length_backward", lengthBackward_);
  style.GetValue(".detached_head", detachedHead_);
  outerWidths_ = readWidths(*Config(), GetStyleKey() + ".outer_width");
  innerWidths_ = readWidths(*Config(), GetStyleKey() + ".inner_width");
}
