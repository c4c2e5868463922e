# The phone's processor and its kind of compiler, clang with libc++; the tests run under user-mode emulation with the
# arm64 packages beside the host's.
set(CMAKE_SYSTEM_NAME Linux)
set(CMAKE_SYSTEM_PROCESSOR aarch64)
set(CMAKE_C_COMPILER clang-16)
set(CMAKE_CXX_COMPILER clang++-16)
set(CMAKE_C_COMPILER_TARGET aarch64-linux-gnu)
set(CMAKE_CXX_COMPILER_TARGET aarch64-linux-gnu)
set(CMAKE_ASM_COMPILER_TARGET aarch64-linux-gnu)
set(libcxx ${CMAKE_CURRENT_LIST_DIR}/../build/arm_libcxx)
# For compiling and for linking: each leaves some unused. The library of C++ finds its own parts by the path of whoever
# loads it, which the newer kind of path doesn't allow.
string(CONCAT CMAKE_CXX_FLAGS_INIT "-Wno-unused-command-line-argument "
  "-stdlib=libc++ -stdlib++-isystem ${libcxx}/include/c++/v1 "
  "-L${libcxx}/lib -Wl,--disable-new-dtags,-rpath,${libcxx}/lib")
set(CMAKE_LIBRARY_ARCHITECTURE aarch64-linux-gnu)
set(CMAKE_CROSSCOMPILING_EMULATOR qemu-aarch64-static -L /)
set(ENV{PKG_CONFIG_LIBDIR} /usr/lib/aarch64-linux-gnu/pkgconfig:/usr/share/pkgconfig)
