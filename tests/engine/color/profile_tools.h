// The command-line tools of the colour-management library as a second opinion on profiles and
// conversions, where they are installed.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <span>
#include <string>
#include <vector>

#include "support/temp_folder.h"

namespace qm::test {

inline bool HasTransicc() { return std::system("command -v transicc >/dev/null 2>&1") == 0; }

// Converts colours one by one, without any precomputed tables. Values are as the tool has them: RGB
// and grey 0 ... 255 and beyond, inks in percent, Lab as L, a, b. Empty when it refuses the
// profiles.
inline std::vector<double> RunTransicc(const std::string& source, const std::string& destination,
                                       int intent, int planes, std::span<const double> values) {
    const TempFolder folder;
    std::ofstream input(folder.File("colors"));
    for (size_t i = 0; i < values.size(); ++i) {
        input << values[i] << ((i + 1) % planes == 0 ? '\n' : ' ');
    }
    input.close();
    const std::string command = "transicc -n '-i" + source + "' '-o" + destination + "' -t" +
                                std::to_string(intent) + " <" + folder.File("colors") +
                                " 2>/dev/null";
    std::vector<double> result;
    std::FILE* output = popen(command.c_str(), "r");
    double value = 0;
    while (output != nullptr && std::fscanf(output, "%lf", &value) == 1) result.push_back(value);
    if (output != nullptr) pclose(output);
    return result;
}

}  // namespace qm::test
