#pragma once

class RecordingAnalysis;
class ReportWriter;

/// Fills both reports of a loaded recording anew, titles included: that of the device, and that of the
/// polygraphy accessory, which stays without a group when the recording was made without it.
void UpdateReportContent(ReportWriter &device, ReportWriter &cordix, RecordingAnalysis &recording);
