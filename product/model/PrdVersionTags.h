#pragma once

// The version tags of a product container in its file.

/// Written by this release.
inline constexpr char kPrdCurrentTag[] = "Product ZYN4";

/// Written by earlier releases.
inline constexpr char kPrdTag2[] = "Product ZYN2";
inline constexpr char kPrdTag3[] = "Product ZYN3";

/// Written through data management. It tells nothing about the version of the products.
inline constexpr char kPrdDataManagementTag[] = "KIVLoq ZYN1";
