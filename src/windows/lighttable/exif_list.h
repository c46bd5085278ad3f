// Shows the notes of a picture file as a list with two columns.
#pragma once

#include <string>
#include <vector>

#include "engine/lighttable/exif_rows.h"
#include "windows/kit/panes/pane_control.h"

namespace qm {

// Rows that don't fit are left out; `skipped` pixels lie above the rectangle.
void DrawExifRows(HDC dc, const std::vector<ExifRow>& rows, const RECT& place, HWND pane,
                  int skipped = 0);

class ExifListPane : public PaneControl {
 public:
    ExifListPane(HWND parent, int item)
        : PaneControl(parent, item, PaneKind::kExifInfo, PaneBorder::kRaised) {}
    void ShowFile(const std::string& path);
    const std::vector<ExifRow>& Rows() const { return m_rows; }

 protected:
    void DrawContent(HDC dc) override;
    SIZE GetContentSize() const override;
    void ComputeScrollSteps() override;

 private:
    std::vector<ExifRow> m_rows;
};

}  // namespace qm
