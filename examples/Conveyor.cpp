/*
 * Designs a roller conveyor from two tables and saves it as one document for each part and each
 * assembly. Designer turns a row into a document through Make, which creates it, fills its root
 * product inside a transaction and saves it. Each root is kept under its number, and Place looks
 * it up there when an assembly needs an instance, so parts come first and assemblies follow in
 * table order. The documents stay open until the Designer goes. ShapeLikeConveyorPart uses the
 * same table to give shape and colour to a product of the caller's.
 */
#include "examples/Conveyor.h"

#include <cmath>
#include <map>
#include <numbers>
#include <vector>

#include "examples/Must.h"

namespace {

// Millimetres. The belt runs along x, its width is y, and z points up.

enum Form { kBox, kCylinderY, kCylinderZ };

// `size` is the full extent along x, y and z for every form. The tube's {60, 500, 60} with
// kCylinderY is thus 60 across and 500 long.
struct Part {
  const char *number, *name;
  KivProductSource source;
  Form form;
  KIVMathVector size;
  unsigned colour;
};

constexpr auto kMade = KivProductSourceMade, kBought = KivProductSourceBought;
constexpr unsigned kBlue = 0x2F5D9E, kSteel = 0xB8BEC6, kDark = 0x3C4046, kYellow = 0xE8B820,
                   kGreen = 0x3F7D58, kRed = 0xC03028;

// A number is both file name and lookup key, so it must be unique among parts and assemblies
// together. The row count must match kConveyorParts: a surplus row does not compile, while a
// lacking one leaves a Part with null strings.
const Part kParts[kConveyorParts] = {
    {"Rail", "Side rail 1200", kMade, kBox, {1200, 30, 90}, kBlue},
    {"Guide", "Side guide 1200", kMade, kBox, {1200, 8, 40}, kYellow},
    {"Tube", "Roller tube 60", kMade, kCylinderY, {60, 500, 60}, kSteel},
    {"Axle", "Roller axle 14", kMade, kCylinderY, {14, 620, 14}, kDark},
    {"Bearing", "Ball bearing 6202", kBought, kCylinderY, {35, 11, 35}, kDark},
    {"Leg", "Square tube 50", kMade, kBox, {50, 50, 640}, kBlue},
    {"Brace", "Cross brace", kMade, kBox, {40, 500, 40}, kBlue},
    {"Foot", "Foot plate", kMade, kBox, {160, 110, 10}, kDark},
    {"Bolt", "Hex bolt M12", kBought, kCylinderZ, {20, 20, 22}, kSteel},
    {"Motor", "Motor 0.75 kW", kBought, kCylinderY, {170, 280, 170}, kGreen},
    {"Gearbox", "Worm gear 1 to 20", kBought, kBox, {170, 150, 190}, kGreen},
    {"Console", "Drive console", kMade, kBox, {300, 500, 12}, kDark},
    {"Guard", "Chain guard", kMade, kBox, {200, 30, 330}, kYellow},
    {"Cabinet", "Control cabinet", kBought, kBox, {300, 130, 380}, kSteel},
    {"Stop button", "Emergency stop", kBought, kCylinderY, {50, 30, 50}, kRed},
    {"End stop", "End stop", kMade, kBox, {15, 600, 150}, kRed},
};

/// `count` instances: the first at `at`, each further one a `step` on.
struct Row {
  // The number of a part, or of an assembly designed earlier.
  const char* number;
  KIVMathVector at{};
  int count = 1;
  KIVMathVector step{};
};

struct Assembly {
  const char *number, *name;
  std::vector<Row> components;
};

// Each stands after what it uses.
const Assembly kAssemblies[] = {
    {"Roller",
     "Carrying roller",
     {{"Tube", {0, 50, 0}}, {"Axle", {23, -10, 23}}, {"Bearing", {12, 38, 12}, 2, {0, 513, 0}}}},
    {"Stand",
     "Floor stand",
     {{"Leg", {0, 0, 10}, 2, {0, 550, 0}},
      {"Brace", {5, 50, 200}},
      {"Foot", {-55, -30, 0}, 2, {0, 550, 0}},
      {"Bolt", {-40, 15, 10}, 2, {110, 0, 0}},
      {"Bolt", {-40, 565, 10}, 2, {110, 0, 0}}}},
    {"Bay",
     "Conveyor bay 1200",
     {{"Stand", {150, 0, 0}, 2, {850, 0, 0}},
      {"Rail", {0, 0, 650}, 2, {0, 570, 0}},
      {"Guide", {0, 0, 740}, 2, {0, 592, 0}},
      {"Roller", {30, 0, 690}, 10, {120, 0, 0}}}},
    {"Drive",
     "Drive unit",
     {{"Console"},
      {"Gearbox", {65, 20, 12}},
      {"Motor", {65, 170, 22}},
      {"Guard", {50, -85, 60}},
      {"Bolt", {15, 30, 12}, 2, {250, 0, 0}},
      {"Bolt", {15, 450, 12}, 2, {250, 0, 0}}}},
    {"Conveyor",
     "Roller conveyor 3600",
     {{"Bay", {}, 3, {1200, 0, 0}},
      {"Drive", {220, 50, 330}},
      {"Cabinet", {2600, -130, 260}},
      {"Stop button", {2810, -160, 550}},
      {"End stop", {3600, 0, 690}}}},
};

/// A prism of 24 sides that fills the box from the origin to `size`.
std::vector<double> CylinderTriangles(const KIVMathVector& size, Form form) {
  constexpr int kSides = 24;
  std::vector<double> corners;
  const auto add = [&](int side, double radius, double height) {
    const double angle = 2 * std::numbers::pi * side / kSides;
    // Around the centre 0.5, a radius of 0.5 makes u and v run from 0 to 1, and the scaling by
    // `size` then fills the box. With 24 sides there are corners at 0, 90, 180 and 270 degrees, so
    // the prism touches all four sides.
    const double u = 0.5 + radius * std::cos(angle), v = 0.5 + radius * std::sin(angle);
    // For an axis along y the coordinates are rotated in a cycle, not just two of them swapped,
    // which would mirror the prism and turn its triangles inside out.
    const KIVMathVector p =
        form == kCylinderZ ? KIVMathVector(u, v, height) : KIVMathVector(v, height, u);
    corners.insert(corners.end(),
                   {p.GetX() * size.GetX(), p.GetY() * size.GetY(), p.GetZ() * size.GetZ()});
  };
  // In the last turn `next` is 24, a full circle, which closes the prism at side 0.
  for (int side = 0, next = 1; side < kSides; ++side, ++next) {
    // Two triangles for the wall, then one each for the bottom and the top, with corners
    // counter-clockwise seen from outside. That makes 24 * 4 * 9 = 864 numbers.
    add(side, 0.5, 0), add(next, 0.5, 0), add(next, 0.5, 1);
    add(side, 0.5, 0), add(next, 0.5, 1), add(side, 0.5, 1);
    add(side, 0, 0), add(next, 0.5, 0), add(side, 0.5, 0);
    add(side, 0, 1), add(side, 0.5, 1), add(next, 0.5, 1);
  }
  return corners;
}

void GiveShape(const KIVIProduct_var& product, const Part& part) {
  const KIVIContainer_var container = KIVISpecObject_var(product)->GetFeatContainer();
  KIVISpecObject_var shape, skin;
  if (part.form == kBox) {
    const double size[] = {part.size.GetX(), part.size.GetY(), part.size.GetZ()};
    Must(KIVShapeServices::MakeBox(container, "Body", size, shape));
  } else {
    // The body starts without geometry and gets the triangles as its skin.
    Must(KIVShapeServices::MakeShape(container, "Body", shape));
    Must(
        KIVShapeServices::AddElement(shape, "Skin", CylinderTriangles(part.size, part.form), skin));
  }
  product->AddShapeRepresentation(KIVILinkableObject_var(shape), "Default");

  KIVVisPropertiesValues look;
  look.SetValue(KIVVisColor, part.colour);
  Must(KIVIVisProperties_var(product)->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
}

class Designer {
 public:
  Designer(KIVApplication& application, std::filesystem::path folder)
      : m_application(application), m_folder(std::move(folder)) {}

  ~Designer() {
    // Last made, first removed: an assembly goes before the documents it refers to. A destructor
    // has no way to report a failure, so the result is dropped.
    for (auto document = m_documents.rbegin(); document != m_documents.rend(); ++document) {
      (void)KIVDocumentServices::Remove(*document);
    }
  }

  void Design(const Part& part) {
    Make("KIVPart", part.number, [&](const KIVIProduct_var& product) {
      Must(KIVIPrdProperties_var(product)->SetNomenclature(part.name));
      Must(KIVIPrdProperties_var(product)->SetSource(part.source));
      GiveShape(product, part);
    });
  }

  void Design(const Assembly& assembly) {
    Make("KIVProduct", assembly.number, [&](const KIVIProduct_var& product) {
      Must(KIVIPrdProperties_var(product)->SetNomenclature(assembly.name));
      for (const Row& row : assembly.components) Place(product, row);
    });
  }

  std::filesystem::path LastFile() const {
    // Needs at least one designed document, as back() on an empty vector is undefined.
    return m_documents.back()->StorageName().ConvertToChar();
  }

 private:
  /// A new document, whose root takes its name; `fill` is one command, and one step of undo.
  void Make(const std::string& type, const std::string& number,
            const std::function<void(const KIVIProduct_var&)>& fill) {
    const std::string file = number + "." + type;
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::New(type.c_str(), document, file.c_str()));
    // Recorded before it is filled, so the destructor also removes it when a later step throws.
    m_documents.push_back(document);
    const KIVIProduct_var root = m_references[number] = PrdGiveDocRootProduct(document);
    Must(m_application.Transaction([&] {
      Must(KIVIPrdProperties_var(root)->SetRevision("A"));
      fill(root);
    }));
    // Saved after the transaction, so the file holds the filled product.
    Must(KIVDocumentServices::SaveAs(document, (m_folder / file).c_str()));
  }

  void Place(const KIVIAProducts_var& father, const Row& row) {
    // at() throws for a number not designed yet, where [] would quietly add an empty handle.
    const KIVIAProduct_var reference = m_references.at(row.number);
    for (int i = 0; i < row.count; ++i) {
      KIVIAProduct_var component;
      Must(father->AddComponent(reference, component.Out()));
      // The ten rollers of a bay start at x = 30 with a step of 120, so they stand at 30, 150 and
      // so on up to 1110.
      Must(KIVIMovable_var(component)->SetPosition({{}, row.at + row.step * i}, nullptr));
    }
  }

  KIVApplication& m_application;
  const std::filesystem::path m_folder;
  std::vector<KIVDocument*> m_documents;
  std::map<std::string, KIVIProduct_var> m_references;
};

}  // namespace

// `which` is an unchecked index from 0 to kConveyorParts - 1, so reordering kParts changes what
// callers get.
void ShapeLikeConveyorPart(const KIVIProduct_var& part, int which) {
  GiveShape(part, kParts[which]);
}

std::filesystem::path DesignConveyor(KIVApplication& application,
                                     const std::filesystem::path& folder) {
  // SaveAs writes into this folder; one that exists already is no error.
  std::filesystem::create_directories(folder);
  Designer designer(application, folder);
  for (const Part& part : kParts) designer.Design(part);
  for (const Assembly& assembly : kAssemblies) designer.Design(assembly);
  // The path is copied out before the Designer's destructor removes the documents. The last row of
  // kAssemblies decides it, so the whole conveyor must stay last.
  return designer.LastFile();
}
