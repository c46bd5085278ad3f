/*
 * Writes a PDF front to back, without going back to fill anything in. Begin writes the fixed
 * objects and the head of the picture, WriteRows sends the pixels through one zlib stream, and
 * Finish ends that stream and adds the picture's length, the profile and the table of positions.
 * BeginObject notes where each object starts, and that list becomes the table. References to
 * objects that come later use the numbers of the enum, so the calls of BeginObject must keep its
 * order.
 */
#include "engine/formats/pdf_writer.h"

#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "engine/base/product_version.h"
#include "engine/base/text/number_text.h"
#include "engine/formats/output_file.h"

namespace qm {
namespace {

constexpr int kPdfNotPossible = 1646;   // text
constexpr double kLargestPage = 14400;  // units; larger pages have larger units

// The objects of a file, in their order. The length of the picture is known behind it.
enum Object { kCatalog = 1, kPages, kPage, kContents, kInfo, kImage, kImageLength, kProfile };

template <class... Values>
std::string Format(const char* format, Values... values) {
    // Longer results are cut off at 511 characters, so texts of unknown length are appended
    // outside.
    char text[512];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

}  // namespace

// Constructor and destructor stand here because the header only declares z_stream_s, and
// unique_ptr needs the whole type to delete it.
PdfWriter::PdfWriter() = default;

PdfWriter::~PdfWriter() {
    if (m_stream) deflateEnd(m_stream.get());
}

int PdfWriter::FindObstacle(const FinalImageFormat& format, const WriteRequest&) const {
    const bool isKindKnown = format.kind == PixelKind::Grey || format.kind == PixelKind::Rgb;
    return format.bits == 8 && isKindKnown ? kNoWriteProblem : kPdfNotPossible;
}

bool PdfWriter::Write(OutputFile& file, const std::string& text) {
    return file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

bool PdfWriter::BeginObject(OutputFile& file) {
    // The position is taken before the number is written, as the table must point at the number
    // itself. The first object gets 1.
    m_objects.push_back(file.Size());
    return Write(file, std::to_string(m_objects.size()) + " 0 obj\n");
}

bool PdfWriter::Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    const FinalImageFormat& format = image.Format();
    double width = 72.0 * format.width / request.xResolution;
    double height = 72.0 * format.height / request.yResolution;
    // 30000 pixels at 72 per inch are 30000 units; 30000 / 14400 rounded up is 3, so the page is
    // 10000 units wide with a UserUnit of 3. Pages within the limit keep 1.
    const double unit = std::max(1.0, std::ceil(std::max(width, height) / kLargestPage));
    width /= unit;
    height /= unit;
    const std::string widthText = FormatStoredDecimal(width, 6);
    const std::string heightText = FormatStoredDecimal(height, 6);

    const bool isGrey = format.kind == PixelKind::Grey;
    std::string colors = isGrey ? "/DeviceGray" : "/DeviceRGB";
    // The profile is written last, in Finish, and only under this same condition; otherwise the
    // reference would lead nowhere.
    if (!request.profile.empty()) colors = Format("[/ICCBased %d 0 R]", kProfile);
    // A picture fills a square of 1 by 1 unit, which this matrix stretches over the page.
    const std::string place = "q " + widthText + " 0 0 " + heightText + " 0 0 cm /Image Do Q\n";
    // The second line tells programs that the file isn't a text.
    const bool isBegun =
        Write(file, "%PDF-1.6\n%\xE2\xE3\xCF\xD3\n") && BeginObject(file) &&
        Write(file, Format("<</Type/Catalog/Pages %d 0 R>>\nendobj\n", kPages)) &&
        BeginObject(file) &&
        Write(file, Format("<</Type/Pages/Count 1/Kids[%d 0 R]>>\nendobj\n", kPage)) &&
        BeginObject(file) &&
        Write(file,
              Format("<</Type/Page/Parent %d 0 R/MediaBox[0 0 %s %s]/UserUnit %.0f"
                     "/Contents %d 0 R/Resources<</XObject<</Image %d 0 R>>>>>>\nendobj\n",
                     kPages, widthText.c_str(), heightText.c_str(), unit, kContents, kImage)) &&
        BeginObject(file) &&
        Write(file,
              Format("<</Length %zu>>\nstream\n", place.size()) + place + "endstream\nendobj\n") &&
        BeginObject(file) && Write(file, "<</Producer(" + GetVersionString() + ")>>\nendobj\n") &&
        BeginObject(file) &&
        Write(file, Format("<</Type/XObject/Subtype/Image/Width %d/Height %d/BitsPerComponent 8"
                           "/Filter/FlateDecode/Length %d 0 R/ColorSpace ",
                           format.width, format.height, kImageLength) +
                        colors + ">>\nstream\n");
    // Finish subtracts this from the size to get the length of the compressed data, so nothing may
    // be written between here and the first row.
    m_imageData = file.Size();
    // The parentheses set all fields to zero, which makes zlib use its own memory functions.
    m_stream = std::make_unique<z_stream>();
    return isBegun && deflateInit(m_stream.get(), Z_BEST_SPEED) == Z_OK;
}

bool PdfWriter::Compress(std::span<const uint8_t> bytes, bool isLast, OutputFile& file) {
    m_packed.resize(1 << 20);
    m_stream->next_in = const_cast<uint8_t*>(bytes.data());
    m_stream->avail_in = static_cast<uInt>(bytes.size());
    do {
        m_stream->next_out = m_packed.data();
        m_stream->avail_out = static_cast<uInt>(m_packed.size());
        if (deflate(m_stream.get(), isLast ? Z_FINISH : Z_NO_FLUSH) == Z_STREAM_ERROR) return false;
        const size_t count = m_packed.size() - m_stream->avail_out;
        if (!file.Write({m_packed.data(), count})) return false;
    } while (m_stream->avail_out == 0);
    return true;
}

bool PdfWriter::WriteRows(const PackedRows& rows, OutputFile& file) {
    return Compress(rows.bytes, false, file);
}

bool PdfWriter::Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    // The flush must come before the length is measured, as zlib still holds back data.
    if (!Compress({}, true, file)) return false;
    const int64_t length = file.Size() - m_imageData;
    if (!Write(file, "\nendstream\nendobj\n") || !BeginObject(file) ||
        !Write(file, std::to_string(length) + "\nendobj\n"))
        return false;
    if (!request.profile.empty()) {
        const bool isWritten =
            BeginObject(file) &&
            Write(file, Format("<</N %d/Length %zu>>\nstream\n", image.Format().Planes(),
                               request.profile.size())) &&
            file.Write(request.profile) && Write(file, "\nendstream\nendobj\n");
        if (!isWritten) return false;
    }
    const int64_t table = file.Size();
    // Entry 0 is the fixed head of the list of free objects, hence one more than there are
    // objects: 8 without a profile, 9 with one.
    std::string end = Format("xref\n0 %zu\n0000000000 65535 f \n", m_objects.size() + 1);
    for (const int64_t position : m_objects)
        end += Format("%010lld 00000 n \n", static_cast<long long>(position));
    end += Format("trailer\n<</Size %zu/Root %d 0 R/Info %d 0 R>>\nstartxref\n%lld\n%%%%EOF\n",
                  m_objects.size() + 1, kCatalog, kInfo, static_cast<long long>(table));
    return Write(file, end);
}

}  // namespace qm
