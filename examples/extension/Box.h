#pragma once

// Parts to try the extensions on.

#include <platform/feature/KIVISpecAttrAccess.h>
#include <platform/representation/KIVGeometry.h>
#include <product/KIVProductStructure.h>

#include <stdexcept>

inline void Must(HRESULT code) {
  if (SUCCEEDED(code)) return;
  if (const KIVError_var reason = KIVError::KIVGetLastError(code)) reason->raise();
  throw std::runtime_error("the library refused a step");
}

/// Gives the reference a shape: a box with "Face.5" below and "Face.6" on top.
inline void ShowBox(const KIVIProduct_var& reference, double height) {
  const double size[] = {50, 50, height};
  const KIVIContainer_var container = KIVISpecObject_var(reference)->GetFeatContainer();
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(container, "Body", size, box));
  reference->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
}

/// Adds a part that shows a box.
inline KIVIProduct_var AddBox(const KIVIAProducts_var& assembly, const char* partNumber,
                              double height) {
  KIVIAProduct_var component;
  Must(assembly->AddNewComponent("Part", partNumber, component.Out()));
  ShowBox(KIVIProduct_var(component)->GetReferenceProduct(), height);
  return component;
}

inline KIVISpecObject_var BoxOf(const KIVIProduct_var& component) {
  return component->GetShapeRep(0);
}

inline KIVILinkableObject_var FaceOf(const KIVIProduct_var& component, const char* name) {
  return KIVShapeServices::FindElement(BoxOf(component), name);
}

inline void SetHeight(const KIVIProduct_var& component, double height) {
  const double size[] = {50, 50, height};
  Must(KIVShapeServices::ResizeBox(BoxOf(component), size));
}

/// A corner of the face, in the axes of its part.
inline KIVMathVector CornerOf(const KIVGeometry_var& face) {
  const std::vector<double> corners = face->GetTriangles();
  return {corners[0], corners[1], corners[2]};
}

inline KIVIProduct_var Find(const KIVIAProducts_var& assembly, const char* instanceName) {
  KIVIAProduct_var component;
  Must(assembly->Item(instanceName, component.Out()));
  return component;
}

/// Saves what has changed, closes everything, and opens one file.
inline KIVDocument* StartAgainWith(const char* file) {
  const KIVSession* const session = KIVSession::GetPtrSession();
  Must(KIVDocumentServices::SaveAll());
  while (!session->GetDocuments().IsEmpty()) {
    Must(KIVDocumentServices::Remove(session->GetDocuments()[1], /*force=*/1));
  }
  KIVDocument* opened = nullptr;
  Must(KIVDocumentServices::Open(file, opened));
  return opened;
}
