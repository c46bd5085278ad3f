#include <dlfcn.h>
#include <gtest/gtest.h>

#include "engine/host/entry_point.h"

namespace qm {
namespace {

// Host editors know nothing but the module's file and the name of the function.
TEST(Module, HasTheEntryPoint) {
    void* const module = dlopen(QM_MODULE, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(module) << dlerror();
    EXPECT_EQ(dlsym(module, "ENTRYPOINT"), reinterpret_cast<void*>(&ENTRYPOINT));
    dlclose(module);
}

}  // namespace
}  // namespace qm
