// The yardstick job in libvips, as one pipeline. The library is loaded at run time, so that it
// needs no headers. usage: vips_job PICTURE OUT.tif PROFILE
#include <dlfcn.h>

#include <cstdio>

namespace {

void* gLibrary = nullptr;

template <class Function>
Function Find(const char* name) {
    return reinterpret_cast<Function>(dlsym(gLibrary, name));
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 4) return 2;
    gLibrary = dlopen("libvips.so.42", RTLD_NOW);
    if (!gLibrary) {
        std::fprintf(stderr, "%s\n", dlerror());
        return 1;
    }
    // The operations take names and values of options up to a null pointer.
    constexpr int kSequential = 1;
    constexpr int kTrue = 1;
    const auto end = static_cast<void*>(nullptr);
    using Operation = int (*)(void* in, void** out, ...);
    void* image = nullptr;
    void* next = nullptr;
    const bool isDone =
        Find<int (*)(const char*)>("vips_init")(arguments[0]) == 0 &&
        Find<int (*)(const char*, void**, ...)>("vips_jpegload")(arguments[1], &image, "access",
                                                                 kSequential, end) == 0 &&
        Find<int (*)(void*, void**, double, ...)>("vips_resize")(image, &next, 0.5, end) == 0 &&
        Find<Operation>("vips_sharpen")(next, &image, end) == 0 &&
        Find<int (*)(void*, void**, const char*, ...)>("vips_icc_transform")(
            image, &next, arguments[3], "embedded", kTrue, "input_profile", "srgb", end) == 0 &&
        Find<int (*)(void*, const char*, ...)>("vips_tiffsave")(next, arguments[2], end) == 0;
    if (!isDone) std::fprintf(stderr, "%s", Find<const char* (*)()>("vips_error_buffer")());
    return isDone ? 0 : 1;
}
