#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVVariant;

/// The components of a product, edited as a command edits them. Every product answers it.
///
/// Each operation runs the insertion checks, changes the structure, tells the listeners and updates
/// the views; all of it is undoable. A failure leaves a pending error (KIVError::KIVGetLastError)
/// that says why. The product of a part document takes no components.
KIV_INTERFACE(KIVIAProducts, "")
class KIVIAProducts : public virtual KIVBaseUnknown {
 public:
  /// The direct component of that instance name, active or not; E_FAIL when there is none.
  virtual HRESULT Item(const KIVVariant& instanceName, KIVIAProduct*& component) = 0;

  /// Adds an instance of the reference of `reference`, which may lie in another document. Refused
  /// with "ProductERR_34" when a part number of that other document is taken in this one.
  virtual HRESULT AddComponent(KIVIAProduct* reference, KIVIAProduct*& component) = 0;

  /// Makes a document ("Part" or "Product") and inserts its root. An empty part number stands for
  /// the default one.
  virtual HRESULT AddNewComponent(const KIVUnicodeString& documentType,
                                  const KIVUnicodeString& partNumber, KIVIAProduct*& component) = 0;

  /// Makes a new reference inside the father's document, and inserts it. When the part number is
  /// taken, a number is appended.
  virtual HRESULT AddNewProduct(const KIVUnicodeString& partNumber, KIVIAProduct*& component) = 0;

  /// Replaces `old` (`allInstances` 0) or every instance of its reference in this structure (-1),
  /// also in sub-assemblies with documents of their own, which other assemblies may use.
  /// The new instance keeps the old name, unless the environment variable "ChangeNameOnReplace" is
  /// "1". The new reference may have the part number of the old one if no instance of the old one
  /// stays.
  virtual HRESULT ReplaceProduct(KIVIAProduct* old, KIVIAProduct* reference, short allInstances,
                                 KIVIAProduct*& component) = 0;

  /// Does the same as ReplaceProduct, with the root product of a file.
  virtual HRESULT ReplaceComponent(KIVIAProduct* old, const KIVUnicodeString& path,
                                   short allInstances, KIVIAProduct*& component) = 0;

  /// Removes a component, given as an object or by its instance name. Listeners are told first,
  /// while the component still answers.
  virtual HRESULT Remove(const KIVVariant& component) = 0;
};
