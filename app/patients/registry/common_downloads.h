#pragma once

class CSLDataPatient;

/// What two patients have in common. Each reading of a device makes a file of its own, which never changes:
/// only a copy brings the same one to another place.
enum class CommonDownloads {
    Some,
    None,         ///< though both have downloads
    OneIsEmpty,   ///< one of the two has none
    BothAreEmpty, ///< nor has the other
    Unknown       ///< a folder or a file cannot be read at this moment
};

/// Looks into the folders of both.
CommonDownloads commonDownloads(const CSLDataPatient &one, const CSLDataPatient &other);
