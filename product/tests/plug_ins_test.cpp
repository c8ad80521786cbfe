/*
 * Loads two plug-ins with the same class names into one process and lets each check that it
 * reaches its own code. Both builds, both orders and both symbol scopes are tried, which makes 2 x
 * 2 x 2 = 8 runs. Every run has a new process, so no library from an earlier run is left in it.
 */
#include <dlfcn.h>
#include <gmock/gmock.h>

#include "platform/system/KIVLog.h"
#include "platform/testing/NewProcess.h"
#include "product/testing/TestAssembly.h"

namespace {

/// Two companies that don't know each other: plug_ins/ has their code, which is built with a
/// namespace for each, and without.
TEST(PlugIns, WorkTogetherThoughTheyUseTheSameNames) {
  for (const std::string kind : {"named", "bare"}) {
    using Order = std::vector<std::string>;
    for (const Order& companies : {Order{"acme", "beta"}, Order{"beta", "acme"}}) {
      for (const int mode : {RTLD_LOCAL, RTLD_GLOBAL}) {
        SCOPED_TRACE(kind + ", first " + companies[0] + (mode == RTLD_GLOBAL ? ", global" : ""));
        EXPECT_TRUE(InNewProcess([&] {
          const TestPart part;
          std::vector<void*> libraries;
          for (const std::string& company : companies) {
            libraries.push_back(dlopen((company + "_" + kind + ".so").c_str(), RTLD_NOW | mode));
            ASSERT_TRUE(libraries.back()) << dlerror();
          }
          // Both libraries are loaded before the first is asked, so a clash would show in either.
          for (void* const library : libraries) {
            const auto works = reinterpret_cast<bool (*)(KIVIProduct*)>(dlsym(library, "Works"));
            EXPECT_TRUE(works(part.Root()));
          }
          for (const char* const told : {"start-up RESULT", "answer KIVIBuild for ASMPRODUCT"}) {
            EXPECT_THAT(KIVGetLog(), testing::Contains(testing::HasSubstr(told)));
          }
        }));
      }
    }
  }
}

}  // namespace
