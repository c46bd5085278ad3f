// Tests with the companion library of tests/support/companion/.
#pragma once

#include <dlfcn.h>

#include <array>
#include <vector>

#include "main_session.h"
#include "platform/dialog.h"
#include "windows/companion/companion_protocol.h"
#include "windows/main/companion/companion_library.h"

namespace qm {

// Points the program at the companion library named by QM_COMPANION_2 and opens the same file for
// the test, which steers and questions it through functions found by name. Pending messages are
// pumped after a command is sent.
class OtherCompanionTest : public MainWindowTest {
 protected:
    OtherCompanionTest() {
        LoadCompanionLibrary(QM_COMPANION_2);
        m_library = dlopen(QM_COMPANION_2, RTLD_NOW);
        TakeTold();
    }
    ~OtherCompanionTest() override {
        // This has to come before dlclose, as it calls a function inside the library.
        Throw(false);
        dlclose(m_library);
        LoadCompanionLibrary("none");
    }

    void Throw(bool throws) { Find<void(bool)>("throwFromNowOn")(throws); }
    void Send(const CompanionCommand& command) {
        Find<void(const CompanionCommand*)>("sendCommand")(&command);
        test::Pump();
    }
    void Send(int code, double value = 0) { Send(CompanionCommand{code, 0, value}); }
    std::vector<int> TakeTold() { return *Find<std::vector<int>*()>("takeTold")(); }
    const std::vector<std::array<float, 3>>& Colors() {
        return *Find<const std::vector<std::array<float, 3>>*()>("getColors")();
    }

 private:
    // Function is a plain function type, and the name must exist, since callers call the result at
    // once.
    template <class Function>
    Function* Find(const char* name) {
        return reinterpret_cast<Function*>(dlsym(m_library, name));
    }
    void* m_library;
};

}  // namespace qm
