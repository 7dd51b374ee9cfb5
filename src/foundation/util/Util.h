#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

namespace Qz::Foundation {
class Logger;
}

namespace Qz::Common {

// The small helpers that every service uses. Any thread may call them.
class Util {
 public:
  // ---- Log lines, written as "[tag]message" to the SDK's log file and, with toConsole, to the
  // platform's log; log_info at level "WARN" and log_debug at "INFO". They do nothing while there
  // is no SDK logger, or while it lets no line pass.
  static void log_error(const std::string& tag, const std::string& message, bool toConsole);
  static void log_info(const std::string& tag, const std::string& message, bool toConsole);
  static void log_debug(const std::string& tag, const std::string& message, bool toConsole);

  // Makes the SDK logger if there is none and lets all lines pass, or none.
  static void SetLogger(bool enable);
  // Calls the receiver once, at once, with the SDK logger (empty when there is none).
  static void AttachLogger(
      const std::function<void(std::shared_ptr<Foundation::Logger>)>& receiver);
  static void ClearLogger();
  // Whether any line would be written now: lets a caller skip the making of its text.
  static bool HasLogger();

  // ---- Log files: "derUVO-<date>[_<number>].log" in the data cache path.
  // Goes on with the next file when the current one has passed its limit.
  static void CheckAndUpdateLogFile();
  // Replaces the name of a full log file by the next one; may rename the full file.
  static void UpdateFileName(std::string& name);
  static int GetLogFileSize();
  // Today by local time, as eight digits.
  static std::string GetDate();

  // ---- Folders of the data cache path.
  // The path of a file in folder[/subFolder] of the data cache path; makes the folders.
  static std::string GetFileFullPath(const std::string& folder, const std::string& name,
                                     const std::string& subFolder);
  // Moves a file from the top of the data cache path to GetFileFullPath's place.
  static void MoveFileForUpgrade(const std::string& folder, const std::string& name,
                                 const std::string& subFolder);

  // ---- Time
  // Milliseconds since the library was loaded; for the time that something took.
  static int GetTimeTicket();
  // Seconds since 1970.
  static int GetTimestamp();
  // GetTimestamp() in milliseconds: always a multiple of 1000.
  static int64_t GetTimestampInMs();

  // ---- Text
  static std::string ToLower(const std::string& text);
  static std::string ToUpper(const std::string& text);
  // Both ignore the case of ASCII letters.
  static bool Equal(const std::string& a, const std::string& b);
  static bool Find(const std::string& text, const std::string& part);
  // Appends the pieces, empty ones too. Only the first character of a separator is skipped.
  static void Split(const std::string& text, const std::string& separator,
                    std::vector<std::string>& list);
  // Whether the text holds anything but digits.
  static bool IsEncrypted(const std::string& text);
  // What follows the first "|"; the whole name when nothing does.
  static std::string GetLanguageDir(const std::string& name);

  // ---- Numbers
  // Read an optional "-" and decimal digits. False when the text is empty or holds anything else;
  // the value is then what was read up to there. Too many digits wrap.
  static bool StrToInt(const std::string& text, int32_t& value);
  static bool StrToInt64(const std::string& text, int64_t& value);
  static void IntToStr(int value, std::string& text);
  static std::string int32ToStr(int64_t value);
  static std::string uint32_tToStr(uint32_t value);
  static std::string size_tToStr(uint32_t value);
  static std::string uint64_tToStr(uint64_t value);
  // At most six significant digits.
  static std::string DoubleToStr(double value);
  // As a text stream writes the values, one behind the other.
  template <typename... Values>
  static std::string ConvertToString(const Values&... values) {
    std::ostringstream text;
    (text << ... << values);
    return text.str();
  }
  // Between degrees and units of 1e-5 degree, cut towards zero.
  static int ConvertCoordinate(double degrees);
  static double ConvertCoordinate(int units);
  // 1, 2, 3 and so on; never the same twice in a process.
  static int GetUniqueId();

  // ---- Paths and files
  static std::string GetCacheFileFullPath(const std::string& name);
  // 0 when the file can't be opened; no more than an int holds.
  static int GetFileSize(const std::string& path);
  // Empty when the file can't be read.
  static std::string ReadFileFromPath(const std::string& path);
  // Writes the file in its place; true when all of it is written.
  static bool WriteFileToPath(const std::string& path, const std::string& content);
  // The same for files that matter: written beside their place and renamed, so that the path holds
  // the old content or the new one, whatever happens. One writer a path at a time. The
  // file keeps its permissions, and one that is read-only stays as it is.
  static bool ReplaceFileAtPath(const std::string& path, const std::string& content);
  static std::string GetBaseName(const std::string& path);
  static std::string GetDirName(const std::string& path);
  // Joins two parts of a URL with one "/".
  static std::string ConcatenateUrlPath(const std::string& base, const std::string& path);
  // Copies a file or a folder with all it holds; refuses to copy a folder into itself.
  static bool Copy(const std::string& from, const std::string& to);

  // ---- Distances in metres between points in degrees
  static double GeoDistance(double lat1, double lon1, double lat2, double lon2);
  // From P to the segment AB on a flat plane; the foot is the nearest point of the segment.
  static double GetDistanceToLine(double px, double py, double ax, double ay, double bx, double by,
                                  double& footX, double& footY);
};

}  // namespace Qz::Common
