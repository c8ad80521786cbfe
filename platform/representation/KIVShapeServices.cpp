/*
 * Makes and changes shapes, features that own named elements, each holding its triangles as one
 * flat list of doubles. The calls that change something check their input first, and a refusal is
 * also left as the last error. Views or listeners are told once the data are stored. The box
 * functions rest on the general ones: MakeBox goes through MakeShape and AddElement, ResizeBox
 * through FindElement and SetTriangles. The two share the face names and the order of corners, by
 * which a face is found again and compared.
 */
#include "platform/representation/KIVShapeServices.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/system/KIVError.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"

namespace {

constexpr int BoxFaces = 6;

// The result may be empty; both callers test it before use.
KIVISpecObject_var NewFeature(const char* type, const KIVUnicodeString& name,
                              KIVIContainer* container) {
  return KIVOsmSUHandler(type, "", "Shapes.feat").Instanciate(name, container);
}

constexpr char kCatalog[] = "KIVShapeServices";

HRESULT Refuse(const char* key, const char* catalog, const KIVUnicodeString& name = "") {
  const auto error = KIVNew<KIVInputError>(key, catalog);
  error->SetNLSRequestParams({name});
  return KIVError::KIVSetLastError(error, nullptr, E_INVALIDARG);
}

HRESULT RefuseTriangles() { return Refuse("ShapeERR_2", kCatalog); }
HRESULT RefuseSize() { return Refuse("ShapeERR_3", kCatalog); }
HRESULT RefuseAbsent() { return Refuse("ShapeERR_4", kCatalog); }

// A pointer that is not null may still answer true to IsNull, so both are tested before the type
// is asked for.
bool IsLive(const KIVBaseUnknown* feature, const char* type) {
  return feature && !feature->IsNull() && feature->IsAKindOf(type);
}

// An empty list passes, as 0 % 9 is 0; 18 numbers are two triangles, and 10 are refused. A NaN
// never equals itself, so SetTriangles would take unchanged data for a change.
bool AreTriangles(std::span<const double> corners) {
  return corners.size() % KIV3DMeshRep::NumbersPerTriangle == 0 &&
         std::all_of(corners.begin(), corners.end(), [](double x) { return std::isfinite(x); });
}

HRESULT StoreTriangles(const KIVISpecAttrAccess_var& element, std::span<const double> corners) {
  return element->SetDoubleList(element->GetAttrKey("Triangles"), corners.data(),
                                static_cast<int>(corners.size()));
}

// The feature is marked out of date first, so that Update has something to do. Listeners come last
// and find the finished result.
void AnnounceNewResult(const KIVISpecObject_var& feature) {
  feature->SetUpToDate(0);
  feature->Update();
  KIVIModelEvents_var(feature)->Dispatch(KIVResultCompletedNotification(feature));
}

// A NaN fails x > 0, an infinity fails isfinite. BoxFace multiplies sizes by 0, which would turn
// an infinity into a NaN.
bool IsBoxSize(const double* size) {
  return size && std::all_of(size, size + 3, [](double x) { return x > 0 && std::isfinite(x); });
}

KIVUnicodeString FaceName(int face) { return "Face." + std::to_string(face + 1); }

// The two triangles of a face of a box, counterclockwise as seen from outside.
std::array<double, 18> BoxFace(const double size[3], int face) {
  // Faces come in pairs, low side first: face 3 gives axis 1 (y) and the high side.
  const int axis = face / 2;
  const bool isHigh = face % 2;
  // The order of u and v depends on the side, so that u × v points outward. Face 0 (low x) has u =
  // z and v = y, and z × y = -x; face 3 (high y) has u = z and v = x, and z × x = +y.
  const int u = (axis + (isHigh ? 1 : 2)) % 3, v = (axis + (isHigh ? 2 : 1)) % 3;
  constexpr int square[6][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
  std::array<double, 18> corners;
  for (int corner = 0; corner < 6; ++corner) {
    // isHigh counts as 0 or 1, so a low face lies at 0. For size {2, 3, 4}, corner 1 of face 0 is
    // (0, 0, 4).
    corners[3 * corner + axis] = isHigh * size[axis];
    corners[3 * corner + u] = square[corner][0] * size[u];
    corners[3 * corner + v] = square[corner][1] * size[v];
  }
  return corners;
}

}  // namespace

HRESULT KIVShapeServices::MakeShape(KIVIContainer* container, const KIVUnicodeString& name,
                                    KIVISpecObject_var& shape) {
  shape = container ? NewFeature("SHAPE", name, container) : nullptr;
  if (!shape) return RefuseAbsent();
  KIVDocument* const document = KIVILinkableObject_var(shape)->GetDocument();
  if (const auto view = KIVI3DGeoVisu_var::Existing(document)) {
    view->ModifyRep(KIVCreate(shape, document));
  }
  return S_OK;
}

HRESULT KIVShapeServices::AddElement(KIVISpecObject* shape, const KIVUnicodeString& name,
                                     std::span<const double> corners, KIVISpecObject_var& element) {
  element = nullptr;
  if (!IsLive(shape, "SHAPE")) return RefuseAbsent();
  if (!AreTriangles(corners)) return RefuseTriangles();
  // FindElement goes by name, so names must be unique within a shape. SearchSubString gives a
  // position, and 0 is a hit, too.
  if (name.IsEmpty() || name.SearchSubString("!") >= 0 || FindElement(shape, name)) {
    return Refuse("ShapeERR_1", kCatalog, name);
  }
  const KIVISpecObject_var made = NewFeature("SHAPEELEMENT", name, shape->GetFeatContainer());
  if (!made) return E_FAIL;
  const KIVISpecAttrAccess_var attributes(shape);
  HRESULT result = StoreTriangles(made, corners);
  if (SUCCEEDED(result))
    result = attributes->AppendSpecObject(attributes->GetAttrKey("Elements"), made);
  if (FAILED(result)) {
    // The feature is in the container already. Removing it keeps a failed call from leaving an
    // element that no shape lists.
    made->remove(0);
    return result;
  }
  element = made;
  // Sent only now that "Elements" holds the new element, so a listener that lists the elements
  // finds it.
  KIVIModelEvents_var(shape)->Dispatch(KIVCreate(element, shape));
  return S_OK;
}

HRESULT KIVShapeServices::SetTriangles(KIVISpecObject* element, std::span<const double> corners) {
  if (!IsLive(element, "SHAPEELEMENT")) return RefuseAbsent();
  if (!AreTriangles(corners)) return RefuseTriangles();
  const std::vector<double> present = KIVGeometry_var(element)->GetTriangles();
  // Compares the lengths, too. Returning before anything is stored keeps stamps and listeners
  // untouched, which ResizeBox needs for faces that stay as they are.
  if (std::equal(present.begin(), present.end(), corners.begin(), corners.end())) return S_FALSE;
  if (const HRESULT result = StoreTriangles(element, corners); FAILED(result)) return result;
  KIVIModelEvents_var(element)->Dispatch(KIVModify(element, IID_KIVBaseUnknown));
  AnnounceNewResult(element);
  // The shape follows its element, so its own update comes after the new triangles are in place.
  if (const KIVISpecObject_var shape = element->GetFather()) AnnounceNewResult(shape);
  return S_OK;
}

KIVISpecObject_var KIVShapeServices::FindElement(KIVISpecObject* shape,
                                                 const KIVUnicodeString& name) {
  const KIVISpecAttrAccess_var attributes(shape);
  KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey("Elements") : nullptr;
  return key ? KIVSpecStructure::ElementOf(shape, key, name) : nullptr;
}

KIVListValKIVBaseUnknown_var KIVShapeServices::ListShapes(KIVBaseUnknown* shapeOrDocument) {
  if (IsLive(shapeOrDocument, "SHAPE")) return {shapeOrDocument};
  const KIVDocument_var document(shapeOrDocument);
  const KIVIContainer_var container(document ? document->GetRootContainer("KIVIContainer")
                                             : nullptr);
  KIVListValKIVBaseUnknown_var shapes;
  if (!container) return shapes;
  container->VisitMembers("KIVI3DGeoVisu", [&](KIVBaseUnknown* member) {
    // Elements answer KIVI3DGeoVisu as well, so the type has to be checked to keep them out.
    if (member->IsAKindOf("SHAPE")) shapes.Append(member);
    return true;
  });
  return shapes;
}

KIVListValKIVBaseUnknown_var KIVShapeServices::ListElements(KIVBaseUnknown* shapeOrDocument) {
  KIVListValKIVBaseUnknown_var elements;
  for (const KIVISpecObject_var shape : ListShapes(shapeOrDocument)) {
    // The list returned belongs to the caller, hence the unique_ptr; it may be null.
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> own(shape->ListComponents("KIVGeometry"));
    if (own) elements.Append(*own);
  }
  return elements;
}

HRESULT KIVShapeServices::MakeBox(KIVIContainer* container, const KIVUnicodeString& name,
                                  const double size[3], KIVISpecObject_var& shape) {
  shape = nullptr;
  if (!IsBoxSize(size)) return RefuseSize();
  HRESULT result = MakeShape(container, name, shape);
  // Stops at the first failure, including that of MakeShape, so AddElement never gets an empty
  // shape.
  for (int face = 0; face < BoxFaces && SUCCEEDED(result); ++face) {
    KIVISpecObject_var element;
    result = AddElement(shape, FaceName(face), BoxFace(size, face), element);
  }
  return result;
}

HRESULT KIVShapeServices::ResizeBox(KIVISpecObject* box, const double size[3]) {
  if (!IsBoxSize(size)) return RefuseSize();
  KIVISpecObject_var faces[BoxFaces];
  for (int face = 0; face < BoxFaces; ++face) {
    // All six faces are looked up before the first is changed, so a shape that lacks one is
    // refused unaltered.
    faces[face] = FindElement(box, FaceName(face));
    if (!faces[face]) return RefuseAbsent();
  }
  for (int face = 0; face < BoxFaces; ++face) {
    // From {1, 2, 3} to {4, 2, 3}, Face.1 stays, Face.2 moves and the other four stretch. S_FALSE
    // counts as success, so the loop goes on, and an unchanged box gives S_OK.
    const HRESULT result = SetTriangles(faces[face], BoxFace(size, face));
    if (FAILED(result)) return result;
  }
  return S_OK;
}
