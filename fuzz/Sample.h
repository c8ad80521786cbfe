#pragma once

// The assembly that the readers work on, and what a user would do with it.
//
//     Line                 a connection, links of every sort, a publication, properties
//       Pump.1             flexible, with its Bolt.1 moved
//         Bolt.1           a part: a box that publishes a face and a parameter
//       Pump.2
//       Bracket.1          a part designed in the context of Pump.1
//       Frame.1            made inside the line, with an inactive component

#include <array>
#include <functional>

#include "product/KIVProductStructure.h"

/// Each before those that it places.
inline constexpr std::array kSampleFiles{"Line.KIVProduct", "Pump.KIVProduct", "Bolt.KIVPart",
                                         "Bracket.KIVPart"};

/// Puts these files into the working folder as they were first saved. They are designed once for a
/// folder, since inputs hold their random identifiers.
void RestoreSample();

/// The root of the line, or of another of these files; empty when the file is refused.
KIVIProduct_var OpenSample(const char* file = kSampleFiles[0]);

/// One command of the user. It may end in an error for the user; any other exception passes on.
void RunCommand(const std::function<void()>& work);
/// How many commands of this process have ended in an error.
int FailedCommands();

/// Asks every product below `root` for all that it has, and follows connections and links.
void Walk(const KIVIProduct_var& root);
/// The specification tree, the bills and the exports.
void Show(const KIVIProduct_var& root);
/// Some commands that change it, taken back and done again.
void Edit(const KIVIProduct_var& root);
/// Saves the changed documents and ends the session. Throws unless what was saved opens again.
void SaveAndReopen();
