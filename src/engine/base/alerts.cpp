#include "engine/base/alerts.h"

#include <cstdio>
#include <new>
#include <system_error>

#include "platform/base/string_table.h"

namespace qm {
namespace {

// Nobody is there to answer, so nothing is replaced, deleted or repeated.
class StandardErrorSink : public AlertSink {
 public:
    int Show(const AlertRequest& request) override {
        std::string line = request.caption.empty() ? "" : request.caption + ": ";
        line += request.text;
        if (!request.secondText.empty()) line += " " + request.secondText;
        for (char& c : line) {
            if (c == '\n') c = ' ';
        }
        std::fprintf(stderr, "%s\n", line.c_str());
        switch (request.buttons) {
            case AlertButtons::Ok:
            case AlertButtons::CancelReplace:
                return 1;
            default:
                return 2;
        }
    }
};

StandardErrorSink gStandardErrorSink;
AlertSink* gSink = &gStandardErrorSink;
int gSuppressCount = 0;

std::string TextOf(int id) { return id == 0 ? std::string() : LoadString(id); }

int Show(const AlertRequest& request) {
    if (gSuppressCount != 0) return 0;
    const int button = gSink->Show(request);
    if (button == 0) return 0;
    if (request.buttons == AlertButtons::Ok) return kAlertOk;
    return button == 1 ? kAlertYes : kAlertNo;
}

}  // namespace

AlertSink* InstallAlertSink(AlertSink* sink) {
    AlertSink* const previous = gSink;
    gSink = sink ? sink : &gStandardErrorSink;
    return previous;
}

void SuppressAlerts(bool suppress) { gSuppressCount += suppress ? 1 : -1; }

void ShowError(const std::string& text, uintptr_t owner) {
    Show({.caption = TextOf(kErrorTitle), .text = text, .owner = owner});
}
void ShowError(int textId, uintptr_t owner) { ShowError(TextOf(textId), owner); }

void ShowWarning(const std::string& text, uintptr_t owner) {
    Show({.caption = TextOf(kWarningTitle), .text = text, .owner = owner});
}
void ShowWarning(int textId, uintptr_t owner) { ShowWarning(TextOf(textId), owner); }

bool Confirm(const std::string& text, uintptr_t owner) {
    return Show({.caption = TextOf(kWarningTitle),
                 .text = text,
                 .buttons = AlertButtons::YesNo,
                 .owner = owner}) == kAlertYes;
}
bool Confirm(int textId, uintptr_t owner) { return Confirm(TextOf(textId), owner); }

int ShowAlert(int captionId, int textId, AlertButtons buttons, uintptr_t owner) {
    return Show(
        {.caption = TextOf(captionId), .text = TextOf(textId), .buttons = buttons, .owner = owner});
}

int ShowAlertWithText(int captionId, const std::string& text) {
    return Show({.caption = TextOf(captionId), .text = text});
}

int ShowAlertFromStrings(int captionId, int text1, int text2, int text3, int text4) {
    return Show({.caption = TextOf(captionId),
                 .text = TextOf(text1) + TextOf(text2) + TextOf(text3) + TextOf(text4)});
}

std::string TextOfException(const std::exception& problem) {
    constexpr int kNoMemory = 210;
    const auto* const system = dynamic_cast<const std::system_error*>(&problem);
    const bool isShort = dynamic_cast<const std::bad_alloc*>(&problem) ||
                         // for another thread
                         (system && system->code() == std::errc::resource_unavailable_try_again);
    return isShort ? LoadString(kNoMemory) : problem.what();
}

int RunCustomAlert(uintptr_t owner, AlertIcon icon, const std::string& text,
                   const std::string& secondText, AlertButtons buttons) {
    return gSink->Show({"Quillomere", text, secondText, icon, buttons, owner, true});
}

}  // namespace qm
