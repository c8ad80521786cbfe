#pragma once

// Kinds of object in the tree.

#include "platform/tree/KIVINavigateObject.h"

/// A product, a discipline or a broken feature.
KIV_INTERFACE(KIVIAsmNavigateStruct, "", KIVINavigateObject)
class KIVIAsmNavigateStruct : public KIVINavigateObject {};

/// An object that a graph window can show as its root. Answered by applications.
KIV_INTERFACE(KIVINavigateConnectable, "", KIVINavigateObject)
class KIVINavigateConnectable : public KIVINavigateObject {};

/// A member of an application's container that the tree shows.
KIV_INTERFACE(KIVIPrdNavigateObject, "", KIVINavigateObject)
class KIVIPrdNavigateObject : public KIVINavigateObject {};
