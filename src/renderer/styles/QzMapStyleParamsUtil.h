#pragma once

#include <string>
#include <vector>

#include "renderer/config/QzMapColor.h"
#include "renderer/styles/QzMapStyleParams.h"
#include "renderer/styles/QzMapZoomTable.h"

// Reads the values of one style. A value lies under the style's key and a suffix, as one value or
// as an array by zoom level; what the style "a.b" lacks comes from "a.default". A value of another
// type counts as missing, and nothing is logged. Without settings nothing is found.
class QzMapStyleParamsUtil {
 public:
  // The style must outlive the reader.
  explicit QzMapStyleParamsUtil(const QzMapStyleParams& style);

  const std::string& GetDefaultKey() const { return defaultKey_; }

  // The value at the style's zoom level. Each leaves its argument alone when nothing is found.
  void GetValue(const char* suffix, double& value) const;
  void GetValue(const char* suffix, int& value) const;
  void GetValue(const char* suffix, bool& value) const;
  void GetValue(const char* suffix, std::string& value) const;
  void GetValue(const char* suffix, QzMapColor& value) const;

  // The values of all zoom levels. Empty colour texts are skipped.
  void GetValue(const char* suffix, QzMapZoomTable<double>& table) const;
  void GetValue(const char* suffix, QzMapZoomTable<bool>& table) const;
  void GetValue(const char* suffix, QzMapZoomTable<std::string>& table) const;
  void GetValue(const char* suffix, QzMapZoomTable<QzMapColor>& table) const;

  template <class T>
  T Get(const char* suffix, T otherwise = T()) const {
    GetValue(suffix, otherwise);
    return otherwise;
  }

 private:
  template <class T>
  void ReadOne(const char* suffix, T& value) const;
  template <class T>
  std::vector<T> ReadAll(const char* suffix) const;

  const QzMapStyleParams& style_;
  std::string defaultKey_;
};
