/*
 * Checks the choice of the library's file with temporary files, the list of paths by its length
 * and contents, and the passed-on functions first without and then with a library. The last test
 * depends on the current folder, where the bare name at the end of the list is looked for.
 */
#include "engines/face_beauty/soften/opencl/runtime_loader.h"

#include <gmock/gmock.h>

#include <fstream>

#include "phone/opencl.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::Each;
using ::testing::HasSubstr;
using ::testing::Not;
using testing::TempFolder;

TEST(OpenCLLoader, takesTheFirstLibraryThatExists) {
  const TempFolder folder;
  const std::vector<std::string> paths = {folder.file("a"), folder.file("b"), folder.file("c")};
  EXPECT_EQ(firstExisting(paths), "");
  // The files appear from last to first, so that the second check shows that order in the list
  // counts and not age.
  std::ofstream(paths[2]) << "c";
  EXPECT_EQ(firstExisting(paths), paths[2]);
  std::ofstream(paths[1]) << "b";
  EXPECT_EQ(firstExisting(paths), paths[1]);
}

TEST(OpenCLLoader, looksIntoAnAppsFolderOnlyWhenToldTo) {
  EXPECT_EQ(openCLLibraries("").size(), 9u);
  EXPECT_THAT(openCLLibraries(""), Each(Not(HasSubstr("/data/"))));
  const std::vector<std::string> paths = openCLLibraries("org.example");
  EXPECT_EQ(paths.size(), 11u);
  // Fifth, right after the four system paths of lib64.
  EXPECT_EQ(paths[4], "/data/data/org.example/files/lib64/libpocl.so");
}

// Without a library the functions would find themselves in the program.
TEST(OpenCLLoader, callsFailWithoutALibraryAndWorkOnceThereIsOne) {
  const TempFolder folder;
  // An empty folder, so the bare libOpenCL.so isn't found. This half has to come first: once a
  // library is open, it stays so for the whole process.
  std::filesystem::current_path(folder.path());
  cl_int error = 7;
  cl_platform_id platform = nullptr;
  EXPECT_EQ(clGetPlatformIDs(1, &platform, nullptr), CL_INVALID_PLATFORM);
  EXPECT_EQ(clFlush(nullptr), CL_INVALID_PLATFORM);
  EXPECT_EQ(clCreateContext(nullptr, 0, nullptr, nullptr, nullptr, &error), nullptr);
  // The error is left as it was, which is why callers set it to a failure beforehand.
  EXPECT_EQ(error, 7);

  std::filesystem::current_path(OPENCL_FOLDER);
  EXPECT_EQ(clGetPlatformIDs(1, &platform, nullptr), CL_SUCCESS);
  EXPECT_NE(platform, nullptr);
}

}  // namespace
}  // namespace kelo
