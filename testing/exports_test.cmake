# What the library exports takes the place of the same names in programs that link to it, so it is only what the headers
# declare: cmake -DLIBRARY=... -DNM=... -P exports_test.cmake
file(GLOB headers ${CMAKE_CURRENT_LIST_DIR}/../include/kelo/*.h)
set(declared "")
foreach(header ${headers})
  file(READ ${header} text)
  string(APPEND declared "${text}")
endforeach()

# Names that begin with an underscore are C++ ones, which carry their namespace, or the platform's.
execute_process(COMMAND ${NM} -D --defined-only ${LIBRARY} OUTPUT_VARIABLE symbols COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL " [A-Za-z][A-Za-z0-9_]*\n" names "${symbols}")
if(NOT names)
  message(SEND_ERROR "no names in ${LIBRARY}")
endif()
# C++ callers link to these by the types of their records.
foreach(name _ZN6tavrin21TavrinFilterInterface15setFaceOutlinesEPK21TAVRIN_OUTLINE_OUTPUTiii
             _ZN6tavrin21TavrinFilterInterface17getFaceOutlineRltEP22TAVRIN_FB_FACEOUTLINES)
  if(NOT symbols MATCHES " ${name}\n")
    message(SEND_ERROR "${name} isn't exported")
  endif()
endforeach()

foreach(name ${names})
  string(STRIP "${name}" name)
  if(NOT declared MATCHES "[^A-Za-z0-9_]${name}[^A-Za-z0-9_]")
    message(SEND_ERROR "no header declares ${name}")
  endif()
endforeach()
