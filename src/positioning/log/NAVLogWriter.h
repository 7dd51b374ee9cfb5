#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "positioning/log/QzNavlogWriter.h"
#include "positioning/tiles/TxTileManager.h"

namespace CPNL {

class TxRouteManager;
struct TxIndicator;

// What one cycle adds to the navigation log.
struct QzLogCycle {
  const TxIndicator& m_Indicator;
  int32_t m_nDevCount = 0;  // of the current step
  // Null where the engine doesn't use them.
  const TxVehicleLocation* m_pDRFix = nullptr;
  const TxVehicleLocation* m_pRawDRFix = nullptr;
  const TxVehicleLocation* m_pFilteredFix = nullptr;
  bool m_bPredicted = false;  // no fix came: the last one was carried forward
};

// The navigation log: a folder for each run of the engine with its cycles, its routes and the tiles
// that it worked on, for replays and comparisons. It exists once for the whole process.
//
// It has no lock. Start and Stop: hold the engine's lock and its user's. SetUser: the engine's.
// Everything else: the user's.
class NAVLogWriter : private TxTileLog {
 public:
  struct Head {
    uint32_t m_nInterval = 1000;
    bool m_bGPSfilter = true;
    // Writes into the run's folder even if it is there already.
    bool m_bRegressionMode = false;
  };

  static NAVLogWriter& GetInstance();

  // The folder of all runs, kept until the next call.
  void SetNavlog_Path(std::string path);
  const std::string& GetNavlog_Path() const { return m_strPath; }
  // Makes the run's folder and logs the tiles that are in memory.
  void Start(const Head& head);
  // Ends the run. Does nothing while the log is off.
  void Stop();
  bool IsOn() const { return m_pWriter != nullptr; }

  // ---- What the next cycle's record tells, too. The first two do nothing while the log is off.

  void SetUser(int mode);
  // New routes are followed from this cycle on, whose fix has this time in seconds.
  void SetRoutes(const TxRouteManager& routes, int fixTime);
  // The user picked a road.
  void SelectRoad(const TxIndex& road);

  // Does nothing while the log is off, and when neither the fix nor anything else is new.
  void NavLog(const QzLogCycle& cycle);

 private:
  NAVLogWriter() = default;

  void TileAdded(const TxTile& tile) override;
  void TileDeleted(int64_t id) override;

  void CreateLogFolder(bool reuse);
  // Whether anything below is new.
  bool BeNewRouteOrNewTile() const;
  // Writes what is new, and forgets it.
  std::string TakeFlowData();

  std::string m_strPath;
  std::string m_strFolder;  // of the current run, with its path
  std::unique_ptr<QzNavlogWriter> m_pWriter;

  bool m_bSetUser = false;
  int32_t m_nNeMode = 0;
  std::vector<int64_t> m_vTileChanges;  // ids, negative for deleted tiles
  bool m_bRoutesChanged = false;
  int32_t m_nRoutesNumber = 0;
  bool m_bUserSelect = false;
  TxIndex m_UserSelectFID;
};

}  // namespace CPNL
