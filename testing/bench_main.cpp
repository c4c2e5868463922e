// The main function of the benchmarks. What they time logs nothing: the log would cost time and drown their results.
#include <benchmark/benchmark.h>

#include "imagelib/base/log.h"

int main(int argc, char** argv) {
  kelo::setEngineLogLevel(0);
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  benchmark::RunSpecifiedBenchmarks();
}
