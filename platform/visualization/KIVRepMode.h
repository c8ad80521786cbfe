#pragma once

/// Which bag of representations of a product is meant. Other values are legal.
enum KIVRepMode : int { KIVRep3D = 0, KIVRep2D = 1, KIVRepText = 2 };
