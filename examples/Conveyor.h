#pragma once

#include <filesystem>

class KIVApplication;

/// Designs a roller conveyor, one document for each part and assembly, saves them all in the folder
/// and closes them. Answers the file of the whole machine.
std::filesystem::path DesignConveyor(KIVApplication& application,
                                     const std::filesystem::path& folder);
