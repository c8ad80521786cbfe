/*
 * Turns a tree of representations into VRML text in memory and writes the file in one step at the
 * end. The walk goes from the top down and hands each node the look gathered above it. A shared
 * node is remembered together with that look: met again with the same look it becomes a USE, with
 * another look it is written anew. Triangles are remembered without the look, so differently
 * coloured shapes can still share them.
 */
#include "platform/visualization/KIVWriteVrml.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>

#include "platform/system/KIVFiles.h"
#include "platform/visualization/KIVRep.h"

namespace {

// The colour and opacity that a bag hands down to its children. VRML inherits no material, so each
// shape is written with its own.
struct Look {
  std::optional<unsigned> color, opacity;
  bool colorIsImposed = false;

  // The nearest opacity wins, but a colour imposed from above stays. Below a red bag that imposes
  // its colour, a blue mesh is red; without the imposing it is blue. A representation imposes just
  // a colour that it sets itself.
  Look Below(const KIVRep& rep) const {
    Look look = *this;
    unsigned value = 0;
    if (SUCCEEDED(rep.GetValues().GetValue(KIVVisOpacity, value))) look.opacity = value;
    if (!colorIsImposed && SUCCEEDED(rep.GetValues().GetValue(KIVVisColor, value))) {
      look.color = value;
      look.colorIsImposed = rep.GetInheritanceMode() & KIVRep::ImposesColor;
    }
    return look;
  }
  // The map of written nodes needs an order for its keys, and the look is part of the key.
  auto operator<=>(const Look&) const = default;
};

// The axes of a matrix as VRML wants them: a rotation about one axis, after x was mirrored if need
// be.
struct Turn {
  double axis[3] = {0, 0, 1};
  double angle = 0;
  bool mirrored = false;
};

// Takes the axes as perpendicular and of unit length. For a quarter turn about z, row 0 is (2, 0,
// 0, 2), which gives the axis z and the angle 2 * atan2(2, 2), a right angle.
Turn TurnOf(const std::array<float, 12>& c) {
  KIVMathVector x(c[0], c[1], c[2]);
  const KIVMathVector y(c[3], c[4], c[5]), z(c[6], c[7], c[8]);
  Turn turn;
  // A negative triple product means a left-handed system, which no rotation can produce. Turning x
  // round makes it right-handed.
  turn.mirrored = (x ^ y) * z < 0;
  if (turn.mirrored) x = x * -1;

  // Each row is the quaternion (w, x, y, z) times four times one of its entries. The row with the
  // largest such entry is the exact one, also for a half turn.
  const double xx = x.GetX(), yy = y.GetY(), zz = z.GetZ();
  const double wx = y.GetZ() - z.GetY(), wy = z.GetX() - x.GetZ(), wz = x.GetY() - y.GetX();
  const double xy = x.GetY() + y.GetX(), xz = x.GetZ() + z.GetX(), yz = y.GetZ() + z.GetY();
  const double rows[4][4] = {{1 + xx + yy + zz, wx, wy, wz},
                             {wx, 1 + xx - yy - zz, xy, xz},
                             {wy, xy, 1 - xx + yy - zz, yz},
                             {wz, xz, yz, 1 - xx - yy + zz}};
  int best = 0;
  for (int i = 1; i < 4; ++i) {
    if (rows[i][i] > rows[best][best]) best = i;
  }
  const double* const q = rows[best];
  const double length = std::hypot(q[1], q[2], q[3]);
  // Without a turn the vector part is zero and has no direction to divide out. Written this way
  // round, the test also stops at a NaN.
  if (!(length > 1e-9)) return turn;
  for (int i = 0; i < 3; ++i) turn.axis[i] = q[i + 1] / length;
  turn.angle = 2 * std::atan2(length, q[0]);
  return turn;
}

class VrmlWriter {
 public:
  VrmlWriter() {
    for (const char* keyword : {"DEF", "EXTERNPROTO", "FALSE", "IS", "NULL", "PROTO", "ROUTE", "TO",
                                "TRUE", "USE", "eventIn", "eventOut", "exposedField", "field"}) {
      // Counting the keywords as used once makes an object called "DEF" come out as "DEF-2".
      m_nameCounts[keyword] = 1;
    }
  }

  const std::string& GetText() const { return m_text; }

  void Write(const KIVRep& rep, const Look& above, int depth) {
    // Leaving before a name is taken drops the whole branch without a trace in the text.
    if (rep.GetValues().IsHidden()) return;
    const Look look = above.Below(rep);
    m_text.append(depth, ' ');
    std::string unshared;
    // A node with a single parent is met again just when that parent is written in another look,
    // so it needs no entry in the map.
    if (!Define(rep.GetNbParents() > 1 ? m_written[{&rep, look}] : unshared, rep.GetModelName())) {
      m_text += '\n';
    } else if (const auto* const mesh = dynamic_cast<const KIV3DMeshRep*>(&rep)) {
      WriteShape(*mesh, look);
    } else {
      // What is neither a mesh nor a bag gives null here and becomes a Transform without children.
      WriteTransform(dynamic_cast<const KIV3DBagRep*>(&rep), look, depth);
    }
  }

 private:
  // Writes "DEF name" and returns true when the node is new; `name` is then set. Else writes "USE
  // name".
  bool Define(std::string& name, const KIVUnicodeString& wanted) {
    // An empty string marks a node not yet written. The reference leads into the caller's map, so
    // setting the name also records the node.
    const bool isNew = name.empty();
    if (isNew) name = FreeName(wanted);
    m_text.append(isNew ? "DEF " : "USE ").append(name);
    return isNew;
  }

  std::string FreeName(const KIVUnicodeString& wanted) {
    std::string plain;
    for (const KIVWChar unit : wanted.View()) {
      // The limit of 128 comes first because isalnum accepts no larger character code than a byte
      // holds.
      plain += unit < 128 && std::isalnum(unit) ? static_cast<char>(unit) : '_';
    }
    // A VRML name may not begin with a digit: "1st line" becomes "_1st_line", and an empty name
    // becomes "_".
    if (plain.empty() || std::isdigit(plain[0])) plain.insert(0, "_");
    // No plain name holds a "-", so no other node has the name with "-" and a number.
    const int count = ++m_nameCounts[plain];
    return count == 1 ? plain : plain + '-' + std::to_string(count);
  }

  void WriteTransform(const KIV3DBagRep* bag, const Look& look, int depth) {
    m_text += " Transform {";
    if (bag) WritePlace(bag->GetMatrix().GetCoefficients());
    m_text += " children [\n";
    if (bag) bag->ForEachChild([&](const KIVRep& child) { Write(child, look, depth + 1); });
    m_text.append(depth, ' ').append("] }\n");
  }

  void WritePlace(const std::array<float, 12>& c) {
    if (c[9] != 0 || c[10] != 0 || c[11] != 0) WriteField(" translation", {c[9], c[10], c[11]});
    const Turn turn = TurnOf(c);
    if (turn.angle != 0) {
      WriteField(" rotation", {turn.axis[0], turn.axis[1], turn.axis[2], turn.angle});
    }
    // VRML scales first, then turns, then moves, whatever the order of the fields. So the
    // mirroring of x comes before the rotation, as TurnOf assumes.
    if (turn.mirrored) m_text += " scale -1 1 1";
  }

  void WriteShape(const KIV3DMeshRep& mesh, const Look& look) {
    m_text += " Shape { appearance Appearance { material Material {";
    if (look.color) {
      const auto part = [&](int shift) { return (*look.color >> shift & 0xFF) / 255.0; };
      WriteField(" diffuseColor", {part(16), part(8), part(0)});
    }
    // VRML counts the other way: opacity 255 gives transparency 0, and 0 gives 1. Larger values
    // count as 255.
    if (look.opacity) WriteField(" transparency", {1 - std::min(*look.opacity, 255u) / 255.0});
    m_text += " } } geometry ";
    // The triangles do not depend on the look, so a second shape of this mesh refers to the first
    // one's geometry.
    if (Define(m_geometries[&mesh], "Mesh")) WriteFaces(mesh);
    m_text += " }\n";
  }

  void WriteFaces(const KIV3DMeshRep& mesh) {
    // With solid FALSE a viewer draws both sides of the faces.
    m_text += " IndexedFaceSet { solid FALSE coord Coordinate { point [";
    const std::vector<float>& c = mesh.GetCorners();
    for (std::size_t i = 0; i < c.size(); i += 3) {
      WriteField(i ? "," : "", {c[i], c[i + 1], c[i + 2]});
    }
    m_text += " ] } coordIndex [";
    for (int corner = 0; corner < 3 * mesh.GetNbTriangles(); ++corner) {
      // Corners are not shared between triangles, so the indices just count up, with -1 closing
      // each face: 0 1 2 -1 3 4 5 -1.
      m_text.append(" ").append(std::to_string(corner)).append(corner % 3 == 2 ? " -1" : "");
    }
    m_text += " ] }";
  }

  void WriteField(const char* name, std::initializer_list<double> numbers) {
    m_text += name;
    for (const double number : numbers) {
      char digits[32];
      // VRML has no notation for infinity or NaN, so they become 0. Minus zero takes the same way
      // and loses its sign.
      const float plain = std::isfinite(number) && number != 0 ? static_cast<float>(number) : 0;
      // to_chars ignores the locale, so the decimal sign is a point, and it writes the shortest
      // digits that give the same float back.
      m_text.append(" ").append(digits, std::to_chars(digits, std::end(digits), plain).ptr);
    }
  }

  std::string m_text = "#VRML V2.0 utf8\n";
  std::map<std::pair<const KIVRep*, Look>, std::string> m_written;
  std::unordered_map<const KIVRep*, std::string> m_geometries;
  std::unordered_map<std::string, int> m_nameCounts;
};

}  // namespace

int KIVWriteVrml(KIVRep* rep, KIV3DViewer*, const KIVUnicodeString& path, int) {
  if (!rep) return 1;
  VrmlWriter writer;
  writer.Write(*rep, Look(), 0);
  // The text is complete before the file is touched. A hidden root still gives a file, with the
  // header line alone.
  return FAILED(KIVWriteFile(KIVToPath(path), writer.GetText()));
}
