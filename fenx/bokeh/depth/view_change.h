// One of the two ways in which the library for pairs of cameras moves pictures: into a common view, or back into that
// of the main camera. Both are called alike.
#pragma once

#include <span>

#include "fenx/bokeh/depth/capture_records.h"
#include "fenx/bokeh/depth/library_handle.h"
#include "imagelib/base/status.h"

namespace kelo {

struct ViewFunctions {
  const char* prefix;  // of their names
  const char* createFailure;
  void* (*create)();
  int32_t (*init)(void* view, const DualCamRectifyInitParam* param);
  int32_t (*setParam)(void* view, const void* value, uint32_t key);
  int32_t (*process)(void* view);
  int32_t (*getParam)(void* view, void* value, uint32_t key);
  int32_t (*unInit)(void* view);
  int32_t (*destroy)(void* view);
};

class ViewChange {
 public:
  explicit ViewChange(const ViewFunctions& functions) : functions_(functions) {}

  struct Setting {
    uint32_t key;
    const char* name;
    const void* value;
  };

  // The first setting is the one that the library needs before it begins.
  Status init(const Setting& first, const DualCamRectifyInitParam& param);
  Status run(std::span<const Setting> settings);
  Status get(uint32_t key, const char* name, void* value) const;
  Status get(uint32_t key, const char* name, const VImage& image) const;

 private:
  Status set(const Setting& setting) const;
  Status outcome(int32_t code, const char* function, const char* key = nullptr) const;

  ViewFunctions functions_;
  LibraryHandle view_;
};

}  // namespace kelo
