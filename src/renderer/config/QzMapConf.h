#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "renderer/config/QzMapColor.h"
#include "renderer/config/QzMapParam.h"

struct cJSON;
namespace Qz::Foundation {
class Topic;
}

// The built-in settings, as JSON: what an engine's store and a view's store start from.
extern const char configs_default_engine_json[];
extern const char configs_default_view_json[];

// The renderer's settings: values under dotted keys, filled by merging JSON texts. An array is kept
// as "key.0", "key.1", ... and "key.count". A key never changes its type, and every later write
// reaches those who hold its QzMapParam: fetch once, read often. Any thread may call it.
//
// Values are bool, double or std::string.
class QzMapConf {
 public:
  // A null text, or one that does not parse, leaves the store empty.
  explicit QzMapConf(const char* json = nullptr);
  QzMapConf(const QzMapConf&) = delete;
  QzMapConf& operator=(const QzMapConf&) = delete;

  static std::shared_ptr<QzMapConf> DefaultEngine();
  static std::shared_ptr<QzMapConf> DefaultView();

  // Merges a text, all at once for other users. It may end with a zero byte. One that does not
  // parse changes nothing.
  void ExtendFromJSON(std::string_view json);
  void ExtendFromJSON(const std::vector<char>& json) {
    ExtendFromJSON(std::string_view(json.data(), json.size()));
  }

  // Logs a missing key and a key of another type.
  template <class T>
  QzMapParam<T> GetParam(std::string_view key) const {
    const auto cell = Find(key, typeid(QzMapCell<T>), Complain::Always).value_or(nullptr);
    return cell ? Hold<T>(cell, true) : Hold<T>(BuiltIn(key, typeid(QzMapCell<T>)), false);
  }
  template <class T>
  QzMapParam<T> GetParamNoLog(std::string_view key) const {
    const auto cell = Find(key, typeid(QzMapCell<T>), Complain::Never).value_or(nullptr);
    return Hold<T>(cell, cell != nullptr);
  }
  // Nothing for a missing key; a false parameter, and a log line, for a key of another type.
  template <class T>
  std::optional<QzMapParam<T>> GetParamOpt(std::string_view key) const {
    const auto cell = Find(key, typeid(QzMapCell<T>), Complain::OfType);
    if (!cell) return std::nullopt;
    return Hold<T>(*cell, *cell != nullptr);
  }
  // The elements of an array, up to its count or to the first that is missing. Logs nothing.
  template <class T>
  std::vector<QzMapParam<T>> GetArray(const std::string& key) const;

  // Writes an existing key of that type, else logs and answers false. For bool and double.
  template <class T>
  bool SetParam(std::string_view key, T value);

  // Registers an object that others are to share; false, and a log line, when the key is taken.
  template <class T>
  bool CreateParam(std::string_view key, std::shared_ptr<T> object) {
    return Create(key, typeid(T), std::move(object));
  }
  // GetParamOpt for such an object.
  template <class T>
  std::optional<std::shared_ptr<T>> GetObjectOpt(std::string_view key) const {
    const auto object = Find(key, typeid(T), Complain::OfType);
    if (!object) return std::nullopt;
    return std::static_pointer_cast<T>(*object);
  }

  static Qz::Foundation::Topic* ConfigurationTopic();

 private:
  struct Entry {
    const std::type_info* type;
    std::shared_ptr<void> cell;

    template <class T>
    QzMapCell<T>* As() const;
  };
  enum class Complain { Never, OfType, Always };

  template <class T>
  static QzMapParam<T> Hold(const std::shared_ptr<void>& cell, bool found) {
    return {std::static_pointer_cast<const QzMapCell<T>>(cell), found};
  }
  // Nothing for a missing key, null for a key of another type.
  std::optional<std::shared_ptr<void>> Find(std::string_view key, const std::type_info& type,
                                            Complain complain) const;
  static std::shared_ptr<void> BuiltIn(std::string_view key, const std::type_info& type);
  bool Create(std::string_view key, const std::type_info& type, std::shared_ptr<void> object);

  // These need mutex_.
  void MergeNode(const cJSON& node, const std::string& key, bool isElement);
  template <class T>
  void SetOrCreate(const std::string& key, const T& value);
  void RemoveArray(const std::string& key);

  mutable std::mutex mutex_;
  std::map<std::string, Entry, std::less<>> entries_;
};

using QzMapConfPtr = std::shared_ptr<QzMapConf>;

std::string QzMapAppendIndex(const std::string& key, int64_t index);
std::string QzMapValueCountAddress(const std::string& key);

// How a JSON string is read when its key holds another type.
std::optional<bool> QzMapBoolFromString(const std::string& text);
std::optional<double> QzMapDoubleFromString(const std::string& text);
std::optional<QzMapColor> QzMapColorFromString(const std::string& text);
