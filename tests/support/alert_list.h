// Takes the place of the person at the screen: keeps the texts of all alerts and gives each the
// same answer.
#pragma once

#include <string>
#include <vector>

#include "engine/base/alerts.h"

namespace qm::test {

class AlertList : public AlertSink {
 public:
    AlertList() : m_before(InstallAlertSink(this)) {}
    ~AlertList() override { InstallAlertSink(m_before); }
    AlertList(const AlertList&) = delete;
    AlertList& operator=(const AlertList&) = delete;

    int Show(const AlertRequest& request) override {
        texts.push_back(request.text);
        return answer;
    }

    std::vector<std::string> texts;
    int answer = 1;

 private:
    AlertSink* m_before;
};

}  // namespace qm::test
