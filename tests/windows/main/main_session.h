// A session of the program's own host in a main window, without a display.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

#include "engine/base/bytes/four_char_code.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/view_records.h"
#include "engine/host/entry_point.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/source/preview_orientation.h"
#include "platform/resources.h"
#include "platform/test.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/main_dialog.h"

namespace qm {

// Runs one, which begins with the sample picture.
class MainWindowTest : public testing::Test {
 protected:
    // The body runs before the members are destroyed, so the data folder of m_home still exists
    // while the session is ended. Window positions and orientation are globals and are reset for
    // the next test.
    ~MainWindowTest() override {
        std::free(m_data);
        test::EndSession();
        WritableDialogPositions() = {};
        SetPreviewOrientation({});
    }

    // The function is registered first because the start step runs the modal main dialog and
    // returns after it has closed. If act has closed it already, the second close changes nothing:
    // a delivery still gives kHostDone. The same m_data goes into later sessions of a test.
    int16_t RunSession(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND) {
            test::Pump();
            act(GetMainWindow());
            CloseMainDialog();
        });
        AcquireRecord record;
        record.serviceRequest = m_serviceRequest;
        record.hostSignature = m_hostSignature;
        ShowPictureAtStart();
        int16_t result = kHostDone;
        ENTRYPOINT(kStartStep, &record, &m_data, &result);
        ENTRYPOINT(kFinishStep, &record, &m_data, &m_finishResult);
        return result;
    }
    // The copy keeps the JPEG's bytes whatever extension the name has. An existing file of that
    // name makes copy_file throw.
    std::string CopySample(const std::string& name) const {
        const std::string path = (m_home.Folder().Path() / name).string();
        std::filesystem::copy_file(ResourceFolder() + "/images/sample.jpg", path);
        return path;
    }

    test::DataHome m_home;
    uint32_t m_serviceRequest = 0;
    uint32_t m_hostSignature = MakeFourCharCode("QMAp");

 private:
    HostDataBlock* m_data = nullptr;
    int16_t m_finishResult = 0;
};

}  // namespace qm
