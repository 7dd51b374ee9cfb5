/*
 * Translates a host's parameter numbers into configuration keys. The constructor looks up one cell
 * per number, and single values are read from these cells, while writes and arrays go to the
 * configuration by key. Some values concern the camera manager too: the offsets are reported to it
 * and also written, whereas a fixed 3D declination goes to it alone.
 */
#include "renderer/canvas/QzMapCanvasParameters.h"

#include <limits>

#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/canvas/QzMapReadList.h"
#include "renderer/config/QzEnumToString.h"
#include "renderer/config/QzMapConf.h"

namespace {

// The index is unsigned, so a host's -1 arrives as 4294967295 and fails the range test. An empty
// cell is refused as well, and value is then left as it was.
template <class T, size_t Count>
bool read(const std::array<QzMapParam<T>, Count>& cells, uint32_t index, T& value) {
  if (index >= Count || !cells[index]) return false;
  value = *cells[index];
  return true;
}

}  // namespace

QzMapCanvasParameters::QzMapCanvasParameters(std::shared_ptr<QzMapConf> conf,
                                             std::shared_ptr<QzMapCameraManager> cameraManager)
    : conf_(std::move(conf)), cameraManager_(std::move(cameraManager)) {
  for (uint32_t i = 0; i < boolCount; ++i)
    bools_[i] = conf_->GetParam<bool>(QzEnumToString::toJSONLocation(eParameterBool(i)));
  // A number's key may hold an array in its place, which is no fault.
  for (uint32_t i = 0; i < doubleCount; ++i)
    doubles_[i] = conf_->GetParamNoLog<double>(QzEnumToString::toJSONLocation(eParameterDouble(i)));
}

bool QzMapCanvasParameters::GetBool(eParameterBool parameter, bool& value) const {
  return read(bools_, parameter, value);
}

bool QzMapCanvasParameters::GetDouble(eParameterDouble parameter, double& value) const {
  return read(doubles_, parameter, value);
}

// Reads the configuration at each call, since a cell holds a single number.
bool QzMapCanvasParameters::GetDoubleArray(eParameterDouble parameter,
                                           DoubleArray& elements) const {
  if (uint32_t(parameter) >= doubleCount) return false;
  for (const auto& [index, element] :
       QzMapReadList<double>(*conf_, QzEnumToString::toJSONLocation(parameter)))
    elements.emplace_back(index, element);
  return !elements.empty();
}

// The range test must come first, as it keeps a foreign number from being turned into a key.
bool QzMapCanvasParameters::SetBool(eParameterBool parameter, bool value) {
  return uint32_t(parameter) < boolCount &&
         conf_->SetParam(QzEnumToString::toJSONLocation(parameter), value);
}

bool QzMapCanvasParameters::SetDouble(eParameterDouble parameter, double value) {
  if (uint32_t(parameter) >= doubleCount) return false;
  // Returns before the write below, so the configured declination stays as it is.
  if (parameter == eParameterDouble_Declination3D) {
    FixDeclination(value);
    return true;
  }
  if (parameter == eParameterDouble_VerticalOffset)
    cameraManager_->NotifyVerticalOffsetChange(value);
  if (parameter == eParameterDouble_HorizontalOffset)
    cameraManager_->NotifyHorizontalOffsetChange(value);
  return conf_->SetParam(QzEnumToString::toJSONLocation(parameter), value);
}

// Elements written before a failing one stay written. If the second of three fails, the first
// keeps its new value, the third is not tried and the answer is false. An empty list also gives
// false.
bool QzMapCanvasParameters::SetDoubleArray(eParameterDouble parameter,
                                           const DoubleArray& elements) {
  if (uint32_t(parameter) >= doubleCount) return false;
  const std::string key = QzEnumToString::toJSONLocation(parameter);
  bool written = false;
  for (const auto& [index, value] : elements) {
    if (index < 0 && parameter == eParameterDouble_Declination3D) {
      FixDeclination(value);
      continue;
    }
    written = conf_->SetParam(QzMapAppendIndex(key, index), value);
    if (!written) break;
  }
  return written;
}

void QzMapCanvasParameters::FixDeclination(double degrees) {
  cameraManager_->SetDeclinationTestFlg(true);
  cameraManager_->SetDeclination3D(degrees);
}

// Zero, negative and NaN times all fail the comparison and are stored as 0; 0.5 is stored as it
// is.
void QzMapCanvasParameters::SetTransitionTime(float seconds) {
  conf_->SetParam<double>("view.default_blend_time",
                          seconds > std::numeric_limits<float>::epsilon() ? seconds : 0);
}

// Each switch is written once, so that no other thread sees it flip there and back.
void QzMapCanvasParameters::ShowRasterType(eRasterEnable type) {
  // eRasterEnable_None in a column means that no type of that kind uses the switch.
  // eRasterEnable_TerrainAerial, for instance, matches the first and the fourth row and switches
  // the other five off.
  static constexpr struct {
    eParameterBool parameter;
    eRasterEnable flat, onTerrain;  // the types that switch it on
  } switches[] = {
      {eParameterBool_ShowAerialPhotos, eRasterEnable_Aerial, eRasterEnable_TerrainAerial},
      {eParameterBool_ShowRasterRoad, eRasterEnable_Road, eRasterEnable_TerrainRasterRoad},
      {eParameterBool_ShowQzRasterRoad, eRasterEnable_QzRoad, eRasterEnable_TerrainQzRoad},
      {eParameterBool_ShowTerrainAerial, eRasterEnable_None, eRasterEnable_TerrainAerial},
      {eParameterBool_ShowTerrainRasterRoad, eRasterEnable_None, eRasterEnable_TerrainRasterRoad},
      {eParameterBool_ShowHeightmapAsRaster, eRasterEnable_HeightmapAsRaster, eRasterEnable_None},
      {eParameterBool_ShowTerrainQzRasterRoad, eRasterEnable_None, eRasterEnable_TerrainQzRoad},
  };
  // Without the test for eRasterEnable_None, that type would match the four rows that hold it as a
  // filler and switch them on instead of everything off.
  for (const auto& [parameter, flat, onTerrain] : switches)
    SetBool(parameter, type != eRasterEnable_None && (type == flat || type == onTerrain));
}
