# What the library needs of others when it is built alone, for a phone.
set(KELO_PHONE_LIBRARIES "" CACHE PATH "The phone's own libraries; for those that aren't there, stubs are built")
set(KELO_HEADERS /usr/include CACHE PATH "Where the headers of Eigen, gemmlowp, Highway, stb and OpenCL are")
set(KELO_CJSON "" CACHE PATH "Where cJSON.c and cJSON.h are; phones have no such library, so it is compiled in")

# Only these: the other headers there are the desk's own.
set(headers ${CMAKE_BINARY_DIR}/headers)
file(MAKE_DIRECTORY ${headers}/cjson)
foreach(library CL eigen3 gemmlowp hwy stb)
  if(NOT EXISTS ${KELO_HEADERS}/${library})
    message(FATAL_ERROR "KELO_HEADERS has no ${library}")
  endif()
  file(CREATE_LINK ${KELO_HEADERS}/${library} ${headers}/${library} SYMBOLIC)
endforeach()
if(NOT EXISTS ${KELO_CJSON}/cJSON.c)
  message(FATAL_ERROR "KELO_CJSON has no cJSON.c")
endif()
file(COPY ${KELO_CJSON}/cJSON.h DESTINATION ${headers}/cjson)
include_directories(SYSTEM ${headers})

add_library(cjson STATIC ${KELO_CJSON}/cJSON.c)
target_compile_options(cjson PRIVATE -w)
add_library(Eigen3::Eigen INTERFACE IMPORTED)
target_include_directories(Eigen3::Eigen INTERFACE ${headers}/eigen3)
