// Messages and questions to the person at the screen. Any room may raise them; who shows them is
// the `AlertSink` that the windows install at start-up and that tests replace. Without one (a
// command line, a batch on a server) texts go to standard error and questions get their careful
// answer.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

namespace qm {

enum class AlertIcon { Error = 0, Information = 1, Question = 2 };

// Buttons of the program's own alert. The answer counts the buttons as listed: 1, 2, 3.
enum class AlertButtons {
    Ok = 0,
    OkCancel = 1,
    YesNo = 2,
    NewCancelOverlap = 3,
    YesCancelNo = 4,
    RetryCancel = 5,
    CancelReplace = 6,
};

struct AlertRequest {
    std::string caption;
    std::string text;
    std::string secondText;
    AlertIcon icon = AlertIcon::Error;
    AlertButtons buttons = AlertButtons::Ok;
    uintptr_t owner = 0;       // window handle, 0: the active window
    bool isOwnDialog = false;  // the program's own alert, not a message box of the desktop
};

class AlertSink {
 public:
    virtual ~AlertSink() = default;
    // Answers the number of the pressed button, or 0 when nothing could be shown.
    virtual int Show(const AlertRequest& request) = 0;
};

// Answers the sink that was installed before; null stands for the one that writes to standard
// error.
AlertSink* InstallAlertSink(AlertSink* sink);

// Answers of `ShowAlert`, as system message boxes give them.
constexpr int kAlertOk = 1;
constexpr int kAlertYes = 6;
constexpr int kAlertNo = 7;

// While the count of true calls exceeds that of false ones, the `ShowAlert` family shows nothing
// and answers 0, so that a batch never stops at a message.
void SuppressAlerts(bool suppress);
// For as long as it lives.
class NoAlerts {
 public:
    NoAlerts() { SuppressAlerts(true); }
    ~NoAlerts() { SuppressAlerts(false); }
    NoAlerts(const NoAlerts&) = delete;
    NoAlerts& operator=(const NoAlerts&) = delete;
};

// Titles of alerts, which are texts.
constexpr int kErrorTitle = 100, kWarningTitle = 500, kNoteTitle = 550;

// Texts are given by their numbers, or as they are. The owner is a window, as in `AlertRequest`.
void ShowError(int textId, uintptr_t owner = 0);
void ShowError(const std::string& text, uintptr_t owner = 0);
void ShowWarning(int textId, uintptr_t owner = 0);
void ShowWarning(const std::string& text, uintptr_t owner = 0);
// Asks whether to do something. Enter and Escape answer false, after which nothing may change.
bool Confirm(int textId, uintptr_t owner = 0);
bool Confirm(const std::string& text, uintptr_t owner = 0);

// With any title. Caption and text are numbers of texts; 0 is an empty text.
int ShowAlert(int captionId, int textId, AlertButtons buttons = AlertButtons::Ok,
              uintptr_t owner = 0);
int ShowAlertWithText(int captionId, const std::string& text);
// The four texts are joined without separators.
int ShowAlertFromStrings(int captionId, int text1, int text2 = 0, int text3 = 0, int text4 = 0);

// What an exception means to a person, nearly always that the memory is too small.
std::string TextOfException(const std::exception& problem);

// The program's own alert: answers 1, 2 or 3 for the button, 0 when it could not be shown. It is
// shown also while alerts are suppressed.
int RunCustomAlert(uintptr_t owner, AlertIcon icon, const std::string& text,
                   const std::string& secondText, AlertButtons buttons);

}  // namespace qm
