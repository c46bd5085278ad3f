#include "engine/raw/camera_tables.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/text/text_table.h"
#include "engine/raw/camera_matrix.h"

namespace qm {
namespace {

template <class T>
T ToNumber(std::string_view text) {
    T value{};
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

struct CameraName {
    int32_t makerId;
    int32_t modelId;
    std::string name;
    bool isBeginning;  // fits every name that begins so

    bool Fits(const std::string& model) const {
        return isBeginning ? model.starts_with(name) : model == name;
    }
};

struct CameraNames {
    std::vector<std::pair<int32_t, std::string>> makers;
    std::vector<CameraName> models;
};

CameraNames LoadCameraNames() {
    CameraNames names;
    for (const std::vector<std::string>& row : ReadTextTable("raw/cameras.txt")) {
        if (row.size() == 3 && row[0] == "maker") {
            names.makers.emplace_back(ToNumber<int32_t>(row[1]), row[2]);
        } else if (row.size() == 4 && row[0] == "model") {
            CameraName model{ToNumber<int32_t>(row[1]), ToNumber<int32_t>(row[2]), row[3], false};
            if (model.name.ends_with('*')) {
                model.name.pop_back();
                model.isBeginning = true;
            }
            names.models.push_back(model);
        }
    }
    return names;
}

CameraParameterRow ReadParameters(const std::vector<std::string>& row) {
    CameraParameterRow camera;
    camera.modelId = ToNumber<int32_t>(row[0]);
    for (const std::string& field : SplitText(row[2], ' ')) {
        const size_t equals = field.find('=');
        if (equals == std::string::npos) continue;
        const std::string name = field.substr(0, equals), text = field.substr(equals + 1);
        const int32_t number = ToNumber<int32_t>(text);
        if (name == "height") camera.height = number;
        if (name == "width") camera.width = number;
        if (name == "rawHeight") camera.rawHeight = number;
        if (name == "rawWidth") camera.rawWidth = number;
        if (name == "top") camera.topMargin = number;
        if (name == "left") camera.leftMargin = number;
        if (name == "black") camera.black = number;
        if (name == "maximum") camera.maximum = number;
        if (name == "colors") camera.colors = number;
        if (name == "filters") {
            std::from_chars(text.data(), text.data() + text.size(), camera.filters, 16);
        }
        if (name == "shown") {
            camera.shownAspect = number / ToNumber<double>(text.substr(text.find(':') + 1));
        }
        if (name == "pre") {
            const std::vector<std::string> values = SplitText(text, ',');
            for (size_t i = 0; i < values.size() && i < 4; ++i) {
                camera.preMultipliers[i] = ToNumber<double>(values[i]);
            }
        }
        if (name == "loader") camera.loader = static_cast<RawLoader>(number);
    }
    return camera;
}

std::vector<CameraParameterRow> LoadParameters() {
    std::vector<CameraParameterRow> cameras;
    for (const std::vector<std::string>& row : ReadTextTable("raw/parameters.txt")) {
        if (row.size() == 3) cameras.push_back(ReadParameters(row));
    }
    return cameras;
}

struct CameraColorMatrixRow {
    int32_t modelId;
    XyzToCamera matrix;
};

std::vector<CameraColorMatrixRow> LoadMatrices() {
    std::vector<CameraColorMatrixRow> matrices;
    for (const std::vector<std::string>& row : ReadTextTable("raw/matrices.txt")) {
        if (row.size() < 3) continue;  // still to be measured
        CameraColorMatrixRow camera{ToNumber<int32_t>(row[0]), {}};
        const std::vector<std::string> values = SplitText(row[2], ' ');
        for (size_t i = 0; i < values.size() && i < 12; ++i) {
            camera.matrix[i / 3][i % 3] = ToNumber<int32_t>(values[i]) / 10000.0;
        }
        matrices.push_back(camera);
    }
    return matrices;
}

// Blanks, control characters and bytes from 128 on at the end; the first character always stays.
void TrimName(std::string& name) {
    while (name.size() > 1 && static_cast<signed char>(name.back()) < 33) name.pop_back();
}

// Makers write their names in several ways.
std::string UsualMakerName(const std::string& make) {
    const std::string start = make.substr(0, 7);
    if (start == "OLYMPUS") return "OLYMPUS CORPORATION";
    if (start == "NIKON" || start == "NIKON C") return "Nikon";
    if (start == "Minolta" || start == "Konica " || start == "KONICA " || start == "Konica") {
        return "Minolta";
    }
    if (start == "Canon I") return "Canon";
    if (start == "EASTMAN" || start == "Eastman" || start == "KODAK  ") return "Kodak";
    if (start == "CASIO C") return "CASIO";
    if (start == "PENTAX ") return "PENTAX";
    if (start == "TOVEK C") return "TOVEK";
    if (start == "PELLAND") return "PELLAND BORWICK";
    return make;
}

}  // namespace

void ClassifyCamera(RawDescription& raw) {
    static const CameraNames names = LoadCameraNames();
    TrimName(raw.make);
    TrimName(raw.model);
    const std::string make = UsualMakerName(raw.make);
    const auto maker =
        std::ranges::find(names.makers, make, &std::pair<int32_t, std::string>::second);
    if (maker == names.makers.end()) return;
    raw.makerId = maker->first;
    const auto model = std::ranges::find_if(names.models, [&](const CameraName& name) {
        return name.makerId == raw.makerId && name.Fits(raw.model);
    });
    if (model != names.models.end()) raw.modelId = model->modelId;
}

const CameraParameterRow* FindCameraParameters(int32_t modelId) {
    static const std::vector<CameraParameterRow> cameras = LoadParameters();
    const auto found = std::ranges::find(cameras, modelId, &CameraParameterRow::modelId);
    return found == cameras.end() ? nullptr : &*found;
}

void LookupColorMatrix(RawDescription& raw) {
    static const std::vector<CameraColorMatrixRow> matrices = LoadMatrices();
    const auto found = std::ranges::find(matrices, raw.modelId, &CameraColorMatrixRow::modelId);
    if (found == matrices.end()) return;
    raw.daylightMatrix = found->matrix;
    SetCameraXyzMatrix(raw, found->matrix);
}

}  // namespace qm
