// Plays the host's part of an acquisition: calls the module step by step and makes whole rows of
// the bands that it hands over, in whatever order they come.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "engine/image/finished_rows.h"
#include "engine/image/spooled_rows.h"
#include "engine/session/acquire_record.h"

namespace qm {

class ReceivedImage : public FinishedRows {
 public:
    // `temporaryFolder` is for large images whose bands don't come from top to bottom. The
    // signature tells the module who the host is.
    explicit ReceivedImage(std::string temporaryFolder,
                           uint32_t signature = MakeFourCharCode("QMDv"));
    // Ends the acquisition.
    ~ReceivedImage() override;
    ReceivedImage(const ReceivedImage&) = delete;
    ReceivedImage& operator=(const ReceivedImage&) = delete;

    // Tells the module that something new begins, so that it doesn't go on with a batch that was
    // interrupted.
    void Prepare() { Call(kPrepareStep); }
    // The module offers help with itself when it starts.
    void AskForSupport() { m_record.serviceRequest = MakeFourCharCode("QMSD"); }
    // False when there is nothing to receive.
    bool Start();
    // Ends the acquisition. True when the module wants to begin another one.
    bool Finish();
    const AcquireRecord& Record() const { return m_record; }
    std::vector<uint8_t> Profile() const;

    const FinalImageFormat& Format() const override { return m_format; }
    std::string Read(int32_t count, RowBlock& rows) override;
    const ProgressImage& Pictures() const override { return *m_pictures; }

 private:
    int16_t Call(HostStep step);
    std::string ReceiveBand();
    bool HoldsNextRows() const;
    // For bands that don't come from top to bottom.
    std::string CollectBands();
    template <class Sample>
    void PlaceBand();
    template <class Sample>
    void TakeRows(int32_t count, RowBlock& rows);
    void TakeBitRows(int32_t count, RowBlock& rows);

    const std::string m_temporaryFolder;
    AcquireRecord m_record;
    HostDataBlock* m_data = nullptr;
    bool m_isStarted = false;
    FinalImageFormat m_format;
    std::optional<ProgressImage> m_pictures;
    int32_t m_rowsRead = 0;
    std::optional<SpooledRows> m_whole;  // line art has a byte for each pixel here
};

}  // namespace qm
