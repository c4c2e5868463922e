// The JSON settings of a stored image, as fenx_tool's users write them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct cJSON;

namespace kelo {

class Settings {
 public:
  // Throws std::runtime_error that names, a line each, all that the library's schema doesn't know, or that there is
  // nothing to do.
  explicit Settings(const std::string& path);

  // The single changes that are asked for, such as "beautyParam.BeautyParams[0].eyeShine".
  const std::vector<std::string>& wishes() const { return wishes_; }
  // Whether the only entry of BeautyParams names no place. The library would give it to one of the people.
  bool isForAnybody() const;
  // From now on, so many people have that entry's wishes.
  void repeatFor(size_t people) { people_ = people; }
  // The settings with only the first wishes, for the picture at another size.
  std::string withWishes(size_t count, double scale = 1) const;
  // Whether they change faces before the first wish joins: a gtrParam does, whatever its levels.
  bool retouchWithoutWishes() const;

  struct Place {
    std::string name;
    int64_t left, top, right, bottom;  // in pixels
  };
  std::vector<Place> facePlaces() const;

  // An error about these settings, a line for each complaint.
  std::string lines(const std::vector<std::string>& complaints) const;

 private:
  struct Delete {
    void operator()(cJSON* tree) const;
  };

  std::string path_;
  std::unique_ptr<cJSON, Delete> tree_;
  std::vector<std::string> wishes_;
  size_t people_ = 1;
};

}  // namespace kelo
