// A whole picture at its own resolution, for looking at it closely: the preview of the light table
// and the full-screen view cut their parts from it.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/color/color_profile.h"
#include "engine/image/packed_bitmap.h"
#include "engine/image/spooled_rows.h"

namespace qm {

class ZoomImage {
 public:
    // Any thread. In the colours of the monitor. `goesOn` hears how much is done, 0 to 1, and
    // answers false to give up. Null then, and for files that can't be read. Camera raw files are
    // converted into the cache first.
    static std::shared_ptr<const ZoomImage> Read(const std::string& path,
                                                 const ColorProfile& monitor,
                                                 const std::function<bool(double done)>& goesOn);

    // As it lies in the file, with square pixels.
    SIZE Size() const { return {m_rows.Width(), m_rows.Count()}; }
    // The rectangle lies inside the image.
    PackedDib CopyPart(const RECT& part) const;
    // As large as it fits into the size, but not enlarged.
    PackedDib CopyReduced(SIZE largest) const;

 private:
    explicit ZoomImage(SpooledRows rows) : m_rows(std::move(rows)) {}
    SpooledRows m_rows;  // red, green, blue
};

}  // namespace qm
