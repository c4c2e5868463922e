/*
 * Sets up a temporary model directory for tests: a description in the newer format, and a small
 * text file for each of its two networks. The folder is a member, so path() is of use while the
 * object lives.
 */
#pragma once

#include <fstream>

#include "testing/temp_folder.h"

namespace kelo::testing {

// A model directory with networks of 256 and 512 pixels. The strength is how much they smooth, 0 to 100.
class TestModels {
 public:
  explicit TestModels(int strength = 100) {
    write("AISkin_config.json", R"({"version_model": "1", "version_platform": "1", "release data": "x", "device": 2,
      "power_mode": 0, "supp_resolution": [512, 256],
      "model01": {"net_size": 512, "model_name": "skin512.model", "node_info":
        {"input_node": "in", "output_node": "out", "out_scales": 3921569, "out_zeps": 0}},
      "model02": {"net_size": 256, "model_name": "skin256.model", "node_info":
        {"input_node": "in", "output_node": "out", "out_scales": 7843138, "out_zeps": 0}}})");
    // The scales repeat those of the description, where they are whole billionths: 3921569 there
    // is 0.003921569 here. The smaller network's is twice as large.
    for (const auto& [size, scale] : {std::pair("512", "0.003921569"), std::pair("256", "0.007843138")})
      write("skin" + std::string(size) + ".model", "zorp model 1\ninput in output out size " + std::string(size) +
                                                       " scale " + scale + " zero 0 radius 4 strength " +
                                                       std::to_string(strength) + "\n");
  }
  // Writing a name again replaces the file, so a test can put another description in place.
  void write(const std::string& name, const std::string& text) const { std::ofstream(folder_.file(name)) << text; }
  const char* path() const { return folder_.path().c_str(); }

 private:
  TempFolder folder_;
};

}  // namespace kelo::testing
