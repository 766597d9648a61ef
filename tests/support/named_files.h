#pragma once

/// While it lives, every new file has a name from its beginning, as on the disks of many servers.
class NamedFiles
{
public:
    NamedFiles();
    ~NamedFiles();
};
