#pragma once

#include <filesystem>

#include "product/interfaces/KIVIProduct.h"

class KIVApplication;

/// Designs a roller conveyor, one document for each part and assembly, saves them all in the folder
/// and closes them. Answers the file of the whole machine.
std::filesystem::path DesignConveyor(KIVApplication& application,
                                     const std::filesystem::path& folder);

inline constexpr int kConveyorParts = 16;

/// Gives a part the shape and the colour of one of those that the conveyor is made of.
void ShapeLikeConveyorPart(const KIVIProduct_var& part, int which);
