// The first page of the layout's control panel: pictures, printer, the size of new pictures, and
// the size and resolution of the selected one.
#pragma once

#include <map>
#include <memory>

#include "engine/base/files/seen_files.h"
#include "engine/color/profile_folders.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/layout/image_list.h"

namespace qm {

class LayoutGeneralPage : public DialogPanelBase {
 public:
    struct Events {
        std::function<void()> paperChanged;
        std::function<void()> colorsChanged;
        std::function<void(const std::string& templateFile)> templateChosen;
    };
    LayoutGeneralPage(HWND owner, OpenLayout& open, Events events);

    void ShowLayout();
    void ShowPrinter();
    void FollowPrinter();  // after another printer or paper was chosen
    void SetUpPage();      // asks for paper and margins
    // When the printer profile has no effect; once for each window.
    void WarnPrinterProfile();
    ImageList& Pictures() { return *m_pictures; }
    void StepScale(int step);
    // False when no number waits until it has been typed.
    bool GiveUpTyping();

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override { return m_pictures && m_pictures->HandleKey(key); }
    bool OnMouse(const MouseInput& mouse) override {
        return m_pictures && m_pictures->HandleMouse(mouse);
    }
    bool OnMeasureItem(MEASUREITEMSTRUCT& item) override { return MeasureIconListItem(&item); }
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        return m_pictures && m_pictures->HandleDrawing(item);
    }

    // --- Numbers ---
    void AttachDefaults();
    void AttachSizeOfFrame();
    void ChooseUnit();
    void SetSide(bool isWidth, double mm);
    double OwnResolution(const LayoutFrame& frame) const;  // of the picture's file
    int ScaleOf(const LayoutFrame& frame, int resolution) const;
    void ApplyResolution(double resolution);
    void ApplyTypedNumber();

    // --- Pictures ---
    void ShowFrame();  // its size and resolution
    void ShowPicture(const std::string& path);
    void DrawPicture();

    // --- Printer (general_page_printer.cpp) ---
    bool HandlePrinterCommand(int control, int notification);
    void ShowProfiles();
    void ShowIntent();
    void ChangePrinter(const std::function<bool()>& change);

    OpenLayout& m_open;
    Events m_events;
    std::unique_ptr<ImageList> m_pictures;
    NumberFields m_defaults;   // sizes of new pictures
    NumberFields m_sizes;      // of the selected frame
    PageLayout m_typingStart;  // as it was when a size began to be typed
    bool m_isTyping = false;   // a size changes the layout
    uint32_t m_shownFrame = 0;
    int m_writing = 0;  // setting a text notifies like typing it
    int m_typed = 0;    // the field that waits until the person has typed it
    bool m_isSliding = false;
    std::string m_shownPicture;
    FileMark m_shownFile;  // as it was then
    // The picture with `m_ownResolution`.
    mutable std::pair<std::string, FileMark> m_resolutionOf;
    mutable double m_ownResolution = 300;
    std::vector<InstalledProfile> m_printerProfiles;
    std::map<std::string, std::vector<uint8_t>> m_printerSettings;  // by name, as they were last
    bool m_hasWarned = false;
};

}  // namespace qm
