#pragma once

// The other system of a merge: it knows products by their part numbers.

#include <functional>

#include "product/documents/KIVPrdGraph.h"
#include "product/interfaces/KIVIPrdGraphDecode.h"
#include "product/testing/TestAssembly.h"

/// Merges the graph into the container. `load` has what the graph names without describing it.
bool MergeGraph(KIVPrdGraph& graph, const KIVIContainer_var& container,
                std::function<KIVIProduct_var(KIVPrdReferenceNode*)> load);

/// For the graphs that MergeGraph gets.
inline constexpr char kTestGraph[] = "TestGraph";
