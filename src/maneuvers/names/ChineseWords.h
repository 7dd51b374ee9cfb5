#pragma once

#include <string_view>

// The Chinese words that guidance looks for or says, in UTF-8.
namespace ruvadav::chinese {

inline constexpr char ramp[] = "匝道";
inline constexpr char sideRoad[] = "辅路";
inline constexpr char sideWay[] = "辅道";
inline constexpr char bridge[] = "桥";
inline constexpr char tunnel[] = "隧道";
inline constexpr char underpass[] = "地道";
inline constexpr char expressway[] = "高速";
inline constexpr char elevatedRoad[] = "高架";
inline constexpr char unnamedRoad[] = "无名路";
inline constexpr char serviceArea[] = "服务区";
inline constexpr char entrance[] = "入口";
inline constexpr char exit[] = "出口";
inline constexpr char exitPinyin[] = " chu1 kou3";
inline constexpr char direction[] = "方向";
inline constexpr char directionPinyin[] = " fang1 xiang4";
inline constexpr char shanghai[] = "上海";

// Ramp, no name, roundabout, intersection.
inline constexpr std::string_view poorNames[] = {ramp, " ", "环岛", "路口"};
// North, south, east, west, middle.
inline constexpr std::string_view directions[] = {"北", "南", "东", "西", "中"};
// Road, street, way, lane, highway, avenue, boulevard, alley.
inline constexpr std::string_view roadSuffixes[] = {"路",   "街",   "道",   "弄",
                                                    "公路", "大街", "大道", "胡同"};

inline constexpr int tag = 7;  // of a name or sign in this language

}  // namespace ruvadav::chinese
