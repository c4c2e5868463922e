// What a phone's library is given by address and reads again later. A stand-in remembers how it was, and refuses to
// work when it has changed or ended since:
//
//   struct Session : Living {
//     Given settings;
//   };
//   session.settings.add(param);                      // when it comes; addText for a text
//   if (!session.settings.intact()) return kBadCall;  // in each later call for which the library needs it
//
// `session.settings = {}` forgets it, say for the next frame. A test fails without a sanitizer too, if our code heeds
// the result of that call. If it doesn't, as when a handle goes, leave the handle alive: tests ask for livingHandles().
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <string>
#include <vector>

namespace kelo::standins {

class Given {
 public:
  template <class T>
  void add(const T* values, std::size_t count = 1) {
    const char* address = reinterpret_cast<const char*>(values);
    values_.push_back({address, {address, count * sizeof(T)}});
  }
  void addText(const char* text) { add(text, std::strlen(text) + 1); }

  bool intact() const {
    overwriteEndedFrames();
    return std::ranges::all_of(values_, [](const Value& value) {
      return std::memcmp(value.address, value.bytes.data(), value.bytes.size()) == 0;
    });
  }

 private:
  struct Value {
    const char* address;
    std::string bytes;
  };

  // Else values of functions that have returned could still be there. The heap marks what is freed by itself.
  [[gnu::noinline]] static void overwriteEndedFrames() {
    volatile char below[16384];
    for (volatile char& byte : below) byte = '?';
  }

  std::vector<Value> values_;
};

}  // namespace kelo::standins
