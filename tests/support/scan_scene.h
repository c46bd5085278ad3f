// Scans made in code, with originals whose corners are known.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <random>
#include <vector>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/row_block.h"
#include "support/tiff_fixture.h"

namespace qm::test {

using SceneColor = std::array<float, 3>;

// A rectangle in millimetres, turned about its centre.
struct Placed {
    // Counted from the left top of the scan with y growing downwards, so a positive angle turns
    // clockwise to the eye.
    double x = 0;  // centre
    double y = 0;
    double width = 0;
    double height = 0;
    double degrees = 0;  // clockwise

    // A rectangle given relative to this one's centre and turned with it.
    Placed Inside(double dx, double dy, double innerWidth, double innerHeight) const {
        const double angle = degrees * std::numbers::pi / 180;
        // The offset is turned before it is added: at 90 degrees a point 10 mm to the right of the
        // centre lands 10 mm below it. The angle is passed on, so pieces can be nested.
        return {x + dx * std::cos(angle) - dy * std::sin(angle),
                y + dx * std::sin(angle) + dy * std::cos(angle), innerWidth, innerHeight, degrees};
    }
    // Left top, right top, right bottom, left bottom.
    std::array<std::array<double, 2>, 4> Corners() const {
        std::array<std::array<double, 2>, 4> corners;
        // Signs of the half sides. Their order belongs to the rectangle itself: turned by 90
        // degrees, its first corner lies right top in the scan.
        constexpr int kSides[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
        for (size_t i = 0; i < 4; ++i) {
            const Placed corner = Inside(kSides[i][0] * width / 2, kSides[i][1] * height / 2, 0, 0);
            corners[i] = {corner.x, corner.y};
        }
        return corners;
    }
};

// A canvas of float colours on which a later shape covers an earlier one. Places stay in
// millimetres until `Draw` finds their pixels. `Scan` leaves the canvas as it is, so more can be
// drawn afterwards.
class ScanScene {
 public:
    // Fractions of a pixel are dropped: 100 mm at 300 dpi are 1181.1 pixels and give 1181.
    ScanScene(double widthMm, double heightMm, double dpi, const SceneColor& background)
        : m_scale(dpi / 25.4),
          m_width(static_cast<int32_t>(widthMm * m_scale)),
          m_height(static_cast<int32_t>(heightMm * m_scale)),
          m_pixels(size_t{1} * m_width * m_height, background) {}

    void Fill(const Placed& place, const SceneColor& color) {
        Draw(place, [&](double, double) { return color; });
    }
    // A photograph of soft shapes and fine detail; its tones lie between both colours.
    void DrawPicture(const Placed& place, const SceneColor& dark, const SceneColor& bright,
                     int seed) {
        std::mt19937 random(static_cast<unsigned>(seed));
        std::array<double, 12> waves;
        // From 0.1 to just under 0.77 radians per millimetre, which makes waves of about 8 to 63
        // mm. Each colour takes four values: for x, for the phase, for y and for a slant. The same
        // seed gives the same picture.
        for (double& wave : waves) wave = 0.1 + double(random() % 1000) / 1500;
        Draw(place, [&](double x, double y) {
            SceneColor color;
            for (size_t i = 0; i < 3; ++i) {
                const double soft = std::sin(x * waves[i] + waves[i + 3] * 9) +
                                    std::sin(y * waves[i + 6] + x * waves[i + 9]);
                const double fine = std::sin(x * 3.1 + i) * std::sin(y * 2.7) * 0.4;
                // `soft` stays within 2 of zero and `fine` within 0.4, so their sum divided by 4.8
                // moves the share by 0.5 at most. The clamp only catches rounding.
                const double share = std::clamp(0.5 + (soft + fine) / 4.8, 0.0, 1.0);
                color[i] = static_cast<float>(dark[i] + share * (bright[i] - dark[i]));
            }
            return color;
        });
    }

    // As a scanner would see it: a little soft, with noise.
    RowBlock Scan(double noise = 1.5) const {
        RowBlock scan;
        scan.Reset(m_width, m_height, 3, 1);
        const Rows<uint8_t> pixels = scan.As<uint8_t>();
        // The seed is fixed, so scans of an unchanged scene with the same `noise` are equal.
        std::minstd_rand random(7);
        std::normal_distribution<float> distribution;
        std::vector<float> grain(4096);
        for (float& value : grain) value = static_cast<float>(noise) * distribution(random);
        for (int32_t y = 0; y < m_height; ++y)
            for (int32_t x = 0; x < m_width; ++x)
                for (int plane = 0; plane < 3; ++plane) {
                    // The weights add up to 1 in each direction, so even areas keep their tone. At
                    // the border the outermost pixels are repeated.
                    constexpr float kWeights[3] = {0.25f, 0.5f, 0.25f};
                    float tone = 0;
                    for (int dy = -1; dy <= 1; ++dy)
                        for (int dx = -1; dx <= 1; ++dx)
                            tone += kWeights[dy + 1] * kWeights[dx + 1] *
                                    At(std::clamp(x + dx, 0, m_width - 1),
                                       std::clamp(y + dy, 0, m_height - 1))[size_t(plane)];
                    // The cast cuts fractions off, hence the 0.5: a tone of 100 with a grain of
                    // 1.2 becomes 101.7 and is stored as 101. The clamp must come before the cast,
                    // because converting a float outside the type's range is undefined.
                    pixels.At(x, y, plane) = static_cast<uint8_t>(std::clamp(
                        tone + grain[random() / 16 % grain.size()] + 0.5f, 0.0f, 255.0f));
                }
        return scan;
    }

    // A piece of 35 mm film with perforations and a picture every 38 mm, which lie along its longer
    // side. Answers their places.
    std::vector<Placed> DrawStrip(const Placed& strip, int pictures, const SceneColor& base,
                                  const SceneColor& dark, const SceneColor& bright) {
        constexpr SceneColor kLight{254, 254, 254};
        const bool isStanding = strip.height > strip.width;
        // Maps lengths along and across the film to the strip's own x and y. On a standing strip
        // the answered places are therefore 24 wide and 36 high.
        const auto place = [&](double along, double across, double length, double breadth) {
            return isStanding ? strip.Inside(across, along, breadth, length)
                              : strip.Inside(along, across, length, breadth);
        };
        Fill(strip, base);
        std::vector<Placed> places;
        for (int i = 0; i < pictures; ++i) {
            // Centred on the strip: four pictures stand at -57, -19, 19 and 57 mm, with 2 mm
            // between them. The strip has to be long enough, as nothing cuts off what reaches
            // beyond it.
            places.push_back(place((i - (pictures - 1) / 2.0) * 38, 0, 36, 24));
            DrawPicture(places.back(), dark, bright, i + 1);
        }
        // The holes start 2 mm from one end. Across the film they cover 13.8 to 16.6 mm from the
        // middle, clear of the pictures, which end at 12.
        const double end = std::max(strip.width, strip.height) / 2 - 2;
        for (double along = -end; along < end; along += 4.75)
            for (const double side : {-15.2, 15.2}) Fill(place(along, side, 2, 2.8), kLight);
        return places;
    }

    double PixelsPerMm() const { return m_scale; }
    // Taken from the whole pixels, so it can be slightly less than the width given to the
    // constructor.
    double WidthCm() const { return m_width / m_scale / 10; }
    double HeightCm() const { return m_height / m_scale / 10; }

 private:
    const SceneColor& At(int32_t x, int32_t y) const {
        return m_pixels[ptrdiff_t{y} * m_width + x];
    }
    // Calls `paint` with millimetres from the place's own left top corner, before turning, so a
    // pattern turns with its rectangle and keeps its size at any resolution.
    template <class Painter>
    void Draw(const Placed& place, Painter paint) {
        const double angle = place.degrees * std::numbers::pi / 180;
        // Half the diagonal: no corner is farther from the centre, whatever the angle.
        const double reach = std::hypot(place.width, place.height) / 2;
        // Clamped to the canvas, so a place may lie partly or wholly outside it.
        const auto pixel = [&](double mm, int32_t size) {
            return static_cast<int32_t>(std::clamp(mm * m_scale, 0.0, double(size)));
        };
        for (int32_t y = pixel(place.y - reach, m_height); y < pixel(place.y + reach, m_height);
             ++y)
            for (int32_t x = pixel(place.x - reach, m_width); x < pixel(place.x + reach, m_width);
                 ++x) {
                const double dx = (x + 0.5) / m_scale - place.x;
                const double dy = (y + 0.5) / m_scale - place.y;
                // Turns the pixel's centre back by the angle, the reverse of `Inside`, so that the
                // test below is one for an upright rectangle.
                const double u = dx * std::cos(angle) + dy * std::sin(angle) + place.width / 2;
                const double v = dy * std::cos(angle) - dx * std::sin(angle) + place.height / 2;
                if (u >= 0 && v >= 0 && u < place.width && v < place.height)
                    m_pixels[ptrdiff_t{y} * m_width + x] = paint(u, v);
            }
    }

    // Must stay the first member: the sizes are computed from it, and the pixels from the sizes,
    // in the order of declaration.
    double m_scale;
    int32_t m_width;
    int32_t m_height;
    std::vector<SceneColor> m_pixels;
};

// As a file for `WriteTiff`.
inline TestPicture MakePicture(const RowBlock& scan) {
    const Rows<const uint8_t> pixels = scan.As<uint8_t>();
    TestPicture picture(pixels.width, pixels.count, 3, 8);
    for (int32_t y = 0; y < pixels.count; ++y)
        for (int32_t x = 0; x < pixels.width; ++x)
            for (int plane = 0; plane < 3; ++plane)
                picture.At(x, y, plane) = pixels.At(x, y, plane);
    return picture;
}

// How far the corners of a quad lie from those of an original at most, in millimetres. The quad may
// begin at any corner and run either way.
inline double MeasureError(const PointList& quad, const Placed& original, double pixelsPerMm) {
    // Larger than any real distance, so a shape without four corners fails every sensible limit.
    if (quad.size() != 4) return 1e9;
    double error = 0;
    for (const auto& corner : original.Corners()) {
        double nearest = 1e9;
        // The quad is in pixels, the original in millimetres. At 10 pixels per mm, the point (103,
        // 204) is 0.3 and 0.4 mm off the corner (10, 20), which makes 0.5.
        for (const POINT& point : quad)
            nearest = std::min(nearest, std::hypot(point.x / pixelsPerMm - corner[0],
                                                   point.y / pixelsPerMm - corner[1]));
        error = std::max(error, nearest);
    }
    return error;
}

// The largest error of all originals; very large when there are more or fewer quads.
inline double MeasureError(const QuadList& quads, const std::vector<Placed>& originals,
                           double pixelsPerMm) {
    // Quads may come in any order, since each original looks for its nearest. Two empty lists give
    // 0.
    if (quads.size() != originals.size()) return 1e9;
    double error = 0;
    for (const Placed& original : originals) {
        double nearest = 1e9;
        for (const PointList& quad : quads)
            nearest = std::min(nearest, MeasureError(quad, original, pixelsPerMm));
        error = std::max(error, nearest);
    }
    return error;
}

}  // namespace qm::test
