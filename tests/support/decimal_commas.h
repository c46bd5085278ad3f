// A host may write numbers as its person does. While this lives, the process has decimal commas.
#pragma once

#include <clocale>
#include <cstdlib>
#include <fstream>

#include "support/temp_folder.h"

namespace qm::test {

class DecimalCommas {
 public:
    DecimalCommas() {
        std::ofstream(m_folder.File("source"))
            << "LC_NUMERIC\ndecimal_point \",\"\n"
               "thousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
        // It answers 1, since a language has more than this.
        const std::string make = "localedef -c -i " + m_folder.File("source") + " -f UTF-8 " +
                                 m_folder.File("commas") + " >/dev/null 2>&1";
        const int result = std::system(make.c_str());
        setenv("LOCPATH", m_folder.Path().c_str(), 1);
        m_isThere = result != -1 && std::setlocale(LC_NUMERIC, "commas");
        unsetenv("LOCPATH");
    }
    ~DecimalCommas() { std::setlocale(LC_NUMERIC, "C"); }
    DecimalCommas(const DecimalCommas&) = delete;
    DecimalCommas& operator=(const DecimalCommas&) = delete;

    // Not without localedef.
    bool IsThere() const { return m_isThere; }

 private:
    const TempFolder m_folder;
    bool m_isThere = false;
};

}  // namespace qm::test
