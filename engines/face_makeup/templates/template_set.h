// Owns a set of makeup templates with all that they point to.
#pragma once

#include <cstdlib>
#include <span>
#include <utility>

#include "imagelib/base/status.h"
#include "kelo/makeup_template.h"

namespace kelo {

class TemplateSet {
 public:
  TemplateSet() = default;
  explicit TemplateSet(const MakeupTemplateSet& released) : set_(released) {}
  TemplateSet(TemplateSet&& other) noexcept : set_(std::exchange(other.set_, {})) {}
  TemplateSet& operator=(TemplateSet&& other) noexcept {
    std::swap(set_, other.set_);
    return *this;
  }
  ~TemplateSet();

  // As the engines take them. A set that was read has an address even without templates.
  std::span<const MakeupTemplate> templates() const {
    return {set_.pTemplates, static_cast<size_t>(set_.iTemplateNum)};
  }
  // Leaves them to a caller who frees them himself.
  MakeupTemplateSet release() { return std::exchange(set_, {}); }

  // For those who fill it. Only finished templates belong to the set.
  Status create();
  MakeupTemplate* unfinished() const;  // null when there is no room for another one
  void finish() { ++set_.iTemplateNum; }
  void discardUnfinished();

 private:
  MakeupTemplateSet set_ = {};
};

// Gives a template's field an empty list. kFailed where it has one already: then its file is damaged.
template <class T>
Status allocate(T*& field, size_t count) {
  if (field) return Cause::kFailed;
  field = static_cast<T*>(calloc(count, sizeof(T)));
  return field ? Cause::kNone : Cause::kNoMemory;
}

}  // namespace kelo
