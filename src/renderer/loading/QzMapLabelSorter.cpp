#include "renderer/loading/QzMapLabelSorter.h"

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapVectorDataImpl");

Point3d middleOf(const Polyline& points) {
  if (points.empty()) return {};
  const double whole = length(points);
  return whole > 0 ? findPointAlongLinearSpline(whole / 2, points) : points.front();
}

}  // namespace

QzMapLabelSorter::Kind::Kind(const QzMapConf& conf, const char* limitKey,
                             const char* duplicateLimitKey)
    : limit(uint32_t(QzMapTruncate<int32_t>(*conf.GetParam<double>(limitKey)))),
      duplicateLimit(QzMapTruncate<int32_t>(*conf.GetParam<double>(duplicateLimitKey))) {}

bool QzMapLabelSorter::Kind::Admits(const std::string& text) {
  if (labels->size() > limit) return false;
  int32_t& count = counts[text];
  if (count > 0 && count > duplicateLimit) return false;
  ++count;
  return true;
}

QzMapLabelSorter::QzMapLabelSorter(const QzMapConf& conf, const Point3d& tileOrigin)
    : conf_(conf),
      tileOrigin_(tileOrigin),
      flat_(conf, "view.max_2d_road_text_per_tile", "view.max_2d_road_text_duplicate_count"),
      billboards_(conf, "view.max_3d_road_text_per_tile", "view.max_3d_road_text_duplicate_count") {
}

QzMapLabelSorter::Kind* QzMapLabelSorter::KindOf(const std::string& styleKey) {
  auto style = conf_.GetParamNoLog<std::string>(styleKey + ".style");
  if (!style)
    style = conf_.GetParam<std::string>(styleKey.substr(0, styleKey.rfind('.')) + ".default.style");
  const std::string name = style.ValueOr({});
  if (name == "billboard_label") return &billboards_;
  if (name.starts_with("flat_")) return &flat_;
  constexpr const char* expected =
      "Expected one of: \n\tbillboard_label\n\tbillboard_icon\n\tflat_point\n\tflat_feature\n";
  QZ_LOG(topic, Error) << "QzMapVectorDataImpl::BuildLabelBuilder: unknown label style: "
                       << styleKey << "\n"
                       << (style ? expected : "");
  return nullptr;
}

void QzMapLabelSorter::Add(const std::string& text, const std::string& styleKey,
                           const Polyline& points, eQzMapProjectionStyle projection) {
  QZ_LOG(topic, Info) << "QzMapVectorDataImpl::BuildLabelBuilder: " << text << ", " << styleKey;
  if (styleKey.empty()) return;
  const auto [known, isNew] = kinds_.try_emplace(styleKey);
  if (isNew) known->second = KindOf(styleKey);
  Kind* kind = known->second;
  if (!kind || !kind->Admits(text)) return;
  kind->labels->push_back(
      kind == &flat_ ? std::make_shared<QzMapLabel>(styleKey, text, projection, points)
                     : std::make_shared<QzMapLabel>(styleKey, text, projection,
                                                    tileOrigin_ + toVec(middleOf(points))));
}
