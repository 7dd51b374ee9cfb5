#pragma once

#include <string>

// The engine's two XML files, and what is named in them.
namespace micro {

inline constexpr char SERVICE_CONFIG_FILE_NAME[] = "micro_service.xml";
inline constexpr char SERVICE_CONFIG_NODE_ROOT[] = "MicroService";
inline constexpr char SERVICE_CONFIG_SETTING_MAXTOTALRES[] = "MaxTotalResourceCount";
inline constexpr char SERVICE_CONFIG_SETTING_MAXRES[] = "maxRes";
inline constexpr char SERVICE_CONFIG_SETTING_RESERVERDRES[] = "reserverdRes";
inline constexpr char SERVICE_CONFIG_NODE_ORVIK_CACHE[] = "Cache";
inline constexpr char SERVICE_CONFIG_SETTING_FILECACHE[] = "fileCache";
inline constexpr char SERVICE_CONFIG_SETTING_SPATIALINDEXCACHE[] = "spatialIndexCache";
inline constexpr char SERVICE_CONFIG_SETTING_ATTRCACHE[] = "attrQueryCache";

inline constexpr char SERVICE_CONFIG_DATAINFO_NAME[] = "DataInfo.xml";
inline constexpr char SEVICE_CONFIG_DATA_ROOT[] = "MicroData";
inline constexpr char SEVICE_CONFIG_NODE_DATAINFO[] = "DataInfo";
inline constexpr char SEVICE_CONFIG_DATA_GROUP[] = "Group";
inline constexpr char SEVICE_CONFIG_DATA_VALUE[] = "value";

// A folder as the engine keeps it: a file's name may follow directly.
inline std::string withSeparator(std::string folder) {
  if (!folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
  return folder;
}

}  // namespace micro
