/*
 * Finds a style's values in the settings by trying its own key first and the default key second.
 * ReadOne gives the single value for the style's zoom level, ReadAll the values of all levels; the
 * GetValue overloads pick one of them by the type of their argument. Numbers and colours without a
 * direct form are read as double or text and then converted.
 */
#include "renderer/styles/QzMapStyleParamsUtil.h"

#include "renderer/config/QzMapConf.h"

// Without a dot rfind gives npos, and npos + 1 wraps to 0, so the style "roads" falls back to
// plain "default".
QzMapStyleParamsUtil::QzMapStyleParamsUtil(const QzMapStyleParams& style)
    : style_(style),
      defaultKey_(style.GetStyleKey().substr(0, style.GetStyleKey().rfind('.') + 1) + "default") {}

template <class T>
void QzMapStyleParamsUtil::ReadOne(const char* suffix, T& value) const {
  const QzMapConf* conf = style_.Config().get();
  if (!conf) return;
  for (const std::string& key : {style_.GetStyleKey() + suffix, defaultKey_ + suffix}) {
    // A plain value wins over an array element, and both forms are tried under the style's key
    // before the default key. A style's own array element therefore beats a plain default.
    auto found = conf->GetParamNoLog<T>(key);
    if (!found) found = conf->GetParamNoLog<T>(QzMapAppendIndex(key, style_.GetZoomLevel()));
    if (!found) continue;
    value = *found;
    return;
  }
}

template <class T>
std::vector<T> QzMapStyleParamsUtil::ReadAll(const char* suffix) const {
  std::vector<T> values;
  const QzMapConf* conf = style_.Config().get();
  if (!conf) return values;
  for (const std::string& key : {style_.GetStyleKey() + suffix, defaultKey_ + suffix}) {
    // One value becomes a table of one entry, which the zoom table returns at every level.
    if (const auto single = conf->GetParamNoLog<T>(key)) return {*single};
    if (*conf->GetParamNoLog<double>(QzMapValueCountAddress(key)) <= 0) continue;
    for (const auto& element : conf->GetArray<T>(key)) values.push_back(*element);
    // The first key with values supplies the whole table; a short array is not filled up from the
    // default key.
    break;
  }
  return values;
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, double& value) const {
  ReadOne(suffix, value);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, int& value) const {
  // The fallback passes through double as well, which holds every 32-bit int exactly.
  value = QzMapTruncate<int>(Get<double>(suffix, value));
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, bool& value) const {
  ReadOne(suffix, value);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, std::string& value) const {
  ReadOne(suffix, value);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, QzMapColor& value) const {
  // An empty text under the style's own key still counts as found, so the default key is not tried
  // and the colour stays as it was.
  if (const auto text = Get<std::string>(suffix); !text.empty()) value = QzMapColor(text);
}

// Unlike the overloads for single values, this replaces the table even when nothing is found: the
// empty vector turns into a table with a lone 0.
void QzMapStyleParamsUtil::GetValue(const char* suffix, QzMapZoomTable<double>& table) const {
  table = ReadAll<double>(suffix);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, QzMapZoomTable<bool>& table) const {
  table = ReadAll<bool>(suffix);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, QzMapZoomTable<std::string>& table) const {
  table = ReadAll<std::string>(suffix);
}

void QzMapStyleParamsUtil::GetValue(const char* suffix, QzMapZoomTable<QzMapColor>& table) const {
  std::vector<QzMapColor> colors;
  for (const std::string& text : ReadAll<std::string>(suffix))
    if (!text.empty()) colors.emplace_back(text);
  table = std::move(colors);
}
