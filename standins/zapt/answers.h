// Puts what a scene holds into the records that callers read.
#pragma once

#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "phone/zapt.h"
#include "standins/zapt/scene.h"
#include "standins/zapt/script.h"

// The records of one answer and everything that they point to.
struct ZAPTResult {
  const void* record(uint32_t identifier) const {
    const auto found = records_.find(identifier);
    return found == records_.end() ? nullptr : found->second;
  }

  template <class Record>
  void add(uint32_t identifier, const Record& record) {
    records_[identifier] = keep(std::vector{record});
  }

  template <class T>
  const T* keep(std::vector<T> list) {
    const auto kept = std::make_shared<std::vector<T>>(std::move(list));
    kept_.push_back(kept);
    return kept->data();
  }

 private:
  std::vector<std::shared_ptr<const void>> kept_;
  std::map<uint32_t, const void*> records_;
};

namespace kelo::zapt {

// The input is that of the ability. False for an ability that the library doesn't have.
bool answer(uint32_t ability, const void* input, Scene& scene, const Script& script, ZAPTResult& result);

}  // namespace kelo::zapt
