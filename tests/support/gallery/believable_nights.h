#pragma once

class CNightCalendar;

/// The colour scale of pressures from 4 to 20 cmH2O.
void setPressureScale(CNightCalendar &calendar);
/// A patient who mostly sleeps with the device, with naps, gaps, recordings and changes of settings.
/// The nights begin on 1 January 2024 and are the same each time.
void addBelievableNights(CNightCalendar &calendar, int nights);
