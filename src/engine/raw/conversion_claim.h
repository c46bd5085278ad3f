// Who converts which camera raw file at the moment. Image readers and the light table's background
// converter may want the copy of the same file: the second one waits for the first, or leaves the
// file to it.
#pragma once

#include <functional>
#include <string>

namespace qm {

class ConversionClaim {
 public:
    // From any thread. Take it before looking whether a copy is there.
    explicit ConversionClaim(std::string path);
    ~ConversionClaim();
    ConversionClaim(const ConversionClaim&) = delete;
    ConversionClaim& operator=(const ConversionClaim&) = delete;

    // False while somebody else converts the file.
    bool IsMine() const { return m_isMine; }
    // Tries again until the other one is done. False when `isStopped`, which is asked every tenth
    // of a second, says so.
    bool Wait(const std::function<bool()>& isStopped);

 private:
    const std::string m_path;
    bool m_isMine;
};

}  // namespace qm
