// Printers are profiled with an assistant of the companion library. It has the person print a chart
// and scan it; here the chart is found and measured, and the scanner is calibrated. The library
// that the program brings along has no such assistant.
#pragma once

#include "windows/companion/companion_protocol.h"

namespace qm {

void OpenPrinterWizard();
bool IsPrinterWizardOpen();

// What the assistant asks for. It hears when each is done.

// Reads the picture again and makes the chart on it the frame.
void ReadChart();
void MeasureChart(const CompanionChart& chart);
void CalibrateForWizard();
// Whether there is a calibration for the current kind of original.
void AnswerCalibrationQuestion();
void ShowWizardGuide();

}  // namespace qm
