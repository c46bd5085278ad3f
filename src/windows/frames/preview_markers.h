// `PreviewMarkerSet` draws small pictures over the preview, each centred on a place of the image:
// the numbers of the fixed pipettes and of the grey-balance points. They stay upright when the
// preview is mirrored or turned.
#pragma once

#include <span>
#include <vector>

#include "platform/gdi.h"

namespace qm {

class ToneCurve;

class PreviewMarkerSet {
 public:
    explicit PreviewMarkerSet(std::span<const int> bitmapIds);

    void SetFromToneCurve(const ToneCurve& curve);
    struct Place {
        bool isVisible = false;
        POINT point;  // pixels of the unturned preview
    };
    // False, and nothing changed, for more places than there are markers.
    bool SetFromPixels(std::span<const Place> places);

    // On the preview as it is shown. Empty when the picture is missing.
    RECT GetMarkerRect(int index) const;
    // Of the first picture, 1 when it is missing.
    int GetMarkerHalfWidth() const;
    void Draw(HDC dc) const;

 private:
    // Places are fractions of the unturned preview.
    struct Marker {
        int bitmapId = 0;
        bool isVisible = false;
        double x = 0;
        double y = 0;
    };
    std::vector<Marker> m_markers;
};

// Without places yet.
PreviewMarkerSet MakeGreyBalanceMarkers();
// Of `gFixedPipettes`.
PreviewMarkerSet MakePipetteMarkers();

}  // namespace qm
