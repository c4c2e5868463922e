/*
 * Checks both network choices of toolEntry against a table of scenes and types, including values
 * out of range.
 */
#include "fenx/gtr/power_tool.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(PowerTool, choosesTheNetworksByScene) {
  struct Case {
    int32_t scene, hdNetType, faceNetType, hdNet, faceNet;
  };
  // Scene 3 with type -1 has no detail network, so the caller's face type 1 holds; with face type
  // 9 in scene 0, both come out as -1.
  for (const Case& c : {Case{5, 7, 0, 2, 3}, Case{4, 2, 0, 0, 3}, Case{1, 0, 1, 3, 0}, Case{9, 0, 2, -1, 2},
                        Case{0, 7, 9, -1, -1}, Case{3, -1, 1, -1, 1}}) {
    KeloFenxGtrParam param = {};
    param.hdNetParam.scene = c.scene;
    param.hdNetParam.hdNetType = c.hdNetType;
    param.faceNetParam.faceNetType = c.faceNetType;
    const PowerToolEntry entry = toolEntry(param);
    EXPECT_EQ(entry.hdNet, c.hdNet) << c.scene << ", " << c.hdNetType;
    EXPECT_EQ(entry.faceNet, c.faceNet) << c.scene << ", " << c.hdNetType;
  }
}

}  // namespace
}  // namespace kelo
