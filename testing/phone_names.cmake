# The library calls no function that came to Android after API level 23, its oldest phones:
# cmake -DLIBRARY=... -P phone_names.cmake
set(too_new
  # 24
  fseeko64 ftello64 getgrgid_r getgrnam_r getifaddrs freeifaddrs if_nameindex lockf preadv pwritev pthread_barrier_wait
  pthread_spin_lock pthread_spin_trylock pthread_spin_unlock scandirat strchrnul tmpfile64
  # 26
  catopen ctermid futimes getdomainname getsubopt langinfo_l lutimes mblen msgget nl_langinfo pthread_getname_np semget
  semop shmat shmget strtod_l strtof_l strtol_l strtoul_l sync_file_range tcdrain
  # 28
  aligned_alloc endhostent fexecve fflush_unlocked fgets_unlocked fputc_unlocked fputs_unlocked fread_unlocked
  fwrite_unlocked getentropy getrandom glob globfree hcreate iconv iconv_open posix_spawn posix_spawnp
  pthread_attr_getinheritsched pthread_mutex_timedlock_monotonic_np pthread_setschedprio strptime_l swab syncfs wcsftime_l
  # 29 and later
  backtrace backtrace_symbols call_once close_range cnd_wait copy_file_range epoll_pwait64 explicit_bzero getloadavg
  memfd_create mlock2 mtx_lock pidfd_open pthread_cond_clockwait pthread_mutex_clocklock pthread_rwlock_clockrdlock
  pthread_rwlock_clockwrlock qsort_r reallocarray renameat2 sem_clockwait sigabbrev_np statx strerrordesc_np strlcat_chk
  thrd_create timespec_get timespec_getres tss_create)

find_program(READELF NAMES llvm-readelf-16 aarch64-linux-gnu-readelf readelf REQUIRED)
execute_process(COMMAND ${READELF} --wide --dyn-syms ${LIBRARY} OUTPUT_VARIABLE symbols COMMAND_ERROR_IS_FATAL ANY)
if(NOT symbols MATCHES " UND malloc")
  message(FATAL_ERROR "no names in ${LIBRARY}")
endif()
foreach(name ${too_new})
  if(symbols MATCHES " UND ${name}[@\n ]")
    message(SEND_ERROR "${LIBRARY} needs ${name}, which older phones lack")
  endif()
endforeach()

# Nor does it look for its files where they lie on the machine that built it.
file(STRINGS ${LIBRARY} schema REGEX "kelo_fenx_tool_schema")
if(NOT schema MATCHES "^/vendor/[^;]*$")
  message(SEND_ERROR "${LIBRARY} looks for its schema in ${schema}")
endif()
