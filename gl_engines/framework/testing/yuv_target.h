// A graphics processor that draws into buffers of luma and chroma (GL_EXT_YUV_target) while it lives, for tests that
// link `yuv_target`. Such a buffer is an ordinary texture here, with what shaders write as its red, green and blue.
#pragma once

namespace kelo::testing {

class YuvTarget {
 public:
  YuvTarget();
  ~YuvTarget();
  YuvTarget(const YuvTarget&) = delete;
  YuvTarget& operator=(const YuvTarget&) = delete;
};

}  // namespace kelo::testing
