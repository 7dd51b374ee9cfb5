#include "positioning/log/NAVLogWriter.h"

#include <filesystem>
#include <utility>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/LogRecords.h"
#include "positioning/log/LogText.h"
#include "positioning/log/QzCommonFunc.h"
#include "positioning/tiles/QzSolution.h"

namespace CPNL {

using LogText::Join;

namespace {

std::string Element(std::string_view name, std::string_view content) {
  return Join("<", name, ">", content, "</", name, ">");
}

// The line break at its start leaves a line empty.
std::string FormatDescription() {
  constexpr std::string_view fix =
      "m_nLat,m_nLon,m_nSecTimeTag,m_nVe,m_nVn,m_nSpeed,m_nHeading,m_nErrSize,m_NumSats,"
      "m_nIncMilliSec,m_bIsValid,m_nAltitude,m_nPdop,m_nVdop,m_nHdop,m_nActualVsInferPos,"
      "m_nCompassDirection,m_nDimension";
  return Join(
      "\n<!--  format description LocalBuildDate=2013.MM.DD"
      "\n\t<Navigation_session solution=\"SDK\" version=\"XXX\" interval=\"1000\" "
      "bGPSfilter=\"1/0\">"
      "\n\t<Nav_loop NM = 6>"
      "\n\t\t<NewRoute> [Route Id] </NewRoute> <NewTile> [Tile Id] </NewTile>"
      "\n\t\t",
      Element("Fix", fix), "\n\t\t", Element("DRFix", fix),
      "\n\t\t<Ind>Lat,Lon,m_NavStatus,route_index,segment_index,edge_index,point_index,range,"
      "tile_index,feature_index,heading</Ind>"
      "\n\t</Nav_loop>"
      "\n\t-->");
}

}  // namespace

NAVLogWriter& NAVLogWriter::GetInstance() {
  static NAVLogWriter& instance = *new NAVLogWriter;
  return instance;
}

void NAVLogWriter::SetNavlog_Path(std::string path) {
  if (path.ends_with('/') || path.ends_with('\\')) path.pop_back();
  m_strPath = std::move(path);
}

void NAVLogWriter::Start(const Head& head) {
  if (IsOn()) return;
  CreateLogFolder(head.m_bRegressionMode);
  m_pWriter = std::make_unique<QzNavlogWriter>(m_strFolder + "/Navlog.xml");
  TxTileManager& tiles = TxTileManager::GetInstance();
  for (const auto& [id, tile] : tiles.GetTiles()) TileAdded(*tile);
  tiles.SetLog(this);

  m_pWriter->WriteToLog(QzLogNode(xmlHead));
  m_pWriter->WriteToLog(QzLogNode(FormatDescription()));
  m_pWriter->WriteToLog(QzLogNode(
      "<Navigation_session " +
      LogText::Attributes("solution", QzSolution::solutionType() == SOLUTION_AUTO ? "Auto" : "SDK",
                          "version", "NavEngine-branch-11082013-v1", "interval", head.m_nInterval,
                          "bGPSfilter", head.m_bGPSfilter) +
      ">"));
}

void NAVLogWriter::Stop() {
  if (!IsOn()) return;
  TxTileManager::GetInstance().SetLog(nullptr);
  m_pWriter->WriteToLog(QzLogNode("</Navigation_session>"));
  m_pWriter.reset();
}

void NAVLogWriter::CreateLogFolder(bool reuse) {
  QzCommonFunc::CreateDir(m_strPath);
  const std::string folder = m_strPath + "/Nav" + QzCommonFunc::GetDateTimeName();
  m_strFolder = folder;
  std::error_code ignored;
  for (int i = 0; !reuse && std::filesystem::exists(m_strFolder, ignored); ++i)
    m_strFolder = Join(folder, "_", i);
  QzCommonFunc::CreateDir(m_strFolder);
}

void NAVLogWriter::SetUser(int mode) {
  if (!IsOn()) return;
  m_bSetUser = true;
  m_nNeMode = mode;
}

void NAVLogWriter::SetRoutes(const TxRouteManager& routes, int fixTime) {
  if (!IsOn()) return;
  m_bRoutesChanged = true;
  m_nRoutesNumber = fixTime;
  QzLogOneSeparateClass::LogNominalRoute(Join(m_strFolder, "/Route_", fixTime, ".xml"), routes, 0);
}

void NAVLogWriter::SelectRoad(const TxIndex& road) {
  m_bUserSelect = true;
  m_UserSelectFID = road;
}

void NAVLogWriter::TileAdded(const TxTile& tile) {
  m_vTileChanges.push_back(tile.m_nTileID);
  QzLogOneSeparateClass::LogMMTile(Join(m_strFolder, "/MM_", tile.m_nTileID, ".xml"), tile);
}

void NAVLogWriter::TileDeleted(int64_t id) { m_vTileChanges.push_back(-id); }

bool NAVLogWriter::BeNewRouteOrNewTile() const {
  return m_bSetUser || m_bRoutesChanged || !m_vTileChanges.empty() || m_bUserSelect;
}

std::string NAVLogWriter::TakeFlowData() {
  std::string line;
  if (std::exchange(m_bSetUser, false)) line += Element("SetUser", Join(m_nNeMode));
  if (!m_vTileChanges.empty()) {
    std::string ids;
    for (const int64_t id : std::exchange(m_vTileChanges, {}))
      ids += Join(ids.empty() ? "" : ",", id);
    line += Element("NewTile", ids);
  }
  if (std::exchange(m_bRoutesChanged, false)) line += Element("NewRoute", Join(m_nRoutesNumber));
  if (std::exchange(m_bUserSelect, false)) line += Element("UserSelect", TextOf(m_UserSelectFID));
  return line;
}

void NAVLogWriter::NavLog(const QzLogCycle& cycle) {
  const TxIndicator& indicator = cycle.m_Indicator;
  if (!IsOn() || (cycle.m_bPredicted && !BeNewRouteOrNewTile())) return;

  QzLogNode record = QzLogNavloopBracket(indicator, cycle.m_nDevCount);
  if (BeNewRouteOrNewTile()) record.AddChild(QzLogNode(TakeFlowData()));
  record.AddChild(QzLogFix("Fix", indicator.m_RawLocation));
  if (cycle.m_pDRFix) record.AddChild(QzLogFix("DRFix", *cycle.m_pDRFix));
  if (cycle.m_pRawDRFix) record.AddChild(QzLogFix("RawDR", *cycle.m_pRawDRFix));
  if (cycle.m_pFilteredFix) record.AddChild(QzLogFix("KFFix", *cycle.m_pFilteredFix));
  record.AddChild(QzLogIndicator(indicator));
  m_pWriter->WriteToLog(record);
}

}  // namespace CPNL
