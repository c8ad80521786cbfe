// How a bag feature answers KIVIProductRep, as far as its stored data allow. The product that owns
// the bag answers the whole interface.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIProductRep.h"

/// What bags of the present version and of older data share. The bag asks its product which
/// representation is active, and leaves changes that reach beyond the bag to the product.
class KIVEBag : public KIVIProductRep {
  KIV_CLASS(KIVEBag)

 public:
  HRESULT AddShape(const _SEQUENCE_octet&, const KIVUnicodeString&) override { return E_FAIL; }
  HRESULT AddShape(KIVILinkableObject_var&, const KIVUnicodeString&, const KIVUnicodeString&,
                   const KIVUnicodeString&, unsigned char) override {
    return E_FAIL;
  }
  HRESULT SetActiveRep(const KIVUnicodeString&) override { return E_FAIL; }
  HRESULT Rename(const KIVUnicodeString&, const KIVUnicodeString&) override { return E_FAIL; }
  HRESULT SwapActiveShapeRep(KIVListValKIVBaseUnknown_var*&, KIVListValKIVBaseUnknown_var*&, int,
                             unsigned char) override {
    return E_FAIL;
  }
  HRESULT SwapActiveShapeRep(int) override { return E_FAIL; }

  KIVILinkableObject_var GetActiveShapeRep() override {
    const KIVIProductRep_var product = Product();
    return product ? product->GetActiveShapeRep() : nullptr;
  }

  HRESULT GetActiveRep(KIVIPrdRepresentation_var& representation) override {
    // Cleared first, so that the caller keeps no earlier representation when the bag has no
    // product.
    representation = nullptr;
    const KIVIProductRep_var product = Product();
    return product ? product->GetActiveRep(representation) : E_FAIL;
  }

  KIVUnicodeString GetActiveName() override {
    const KIVIProductRep_var product = Product();
    return product ? product->GetActiveName() : "";
  }

  HRESULT IsActive(const KIVUnicodeString& name) override {
    const KIVIProductRep_var product = Product();
    return product ? product->IsActive(name) : E_FAIL;
  }

  HRESULT IsAssociated(const KIVUnicodeString& name) override {
    const KIVListValKIVUnicodeString names = Names();
    // "Default" is accepted as soon as the bag has an entry, even when no representation bears
    // that name. With names {A}, both "A" and "Default" give S_OK; in an empty bag both give
    // E_FAIL.
    return names.Locate(name) || (name == "Default" && !names.IsEmpty()) ? S_OK : E_FAIL;
  }

  KIVListValKIVUnicodeString* ListShapeRep() override {
    return new KIVListValKIVUnicodeString(Names());
  }

  int GetSize() override { return Names().Size(); }

 protected:
  // The names in stored order, with empty names kept. IsAssociated, ListShapeRep and GetSize rest
  // on this list alone, so a derived class gets them by supplying it.
  virtual KIVListValKIVUnicodeString Names() = 0;

 private:
  // May be null, so each caller has its own answer for a bag without a product.
  KIVIProductRep_var Product() const { return KIVISpecObject_var(this)->GetFather(); }
};

KIV_DEFINE_CLASS(KIVEBag, KIVBaseUnknown, KIVCodeExtension)

class KIVEBagOfReps final : public KIVEBag {
  KIV_CLASS(KIVEBagOfReps)

 public:
  int GetVersion() override { return 3; }

  HRESULT RemoveShape(const KIVUnicodeString& name) override {
    KIVIPrdRepresentation_var removed;
    const int position = GetRep(name, removed, 1);
    if (!position) return E_FAIL;
    // Asked before the removal: afterwards the stored default is out of the list, and
    // DefaultPosition would answer for the first remaining one instead.
    const bool wasDefault = position == DefaultPosition();
    const KIVISpecAttrAccess_var bag(this);
    const HRESULT result = bag->RemoveElement(bag->GetAttrKey("_Reps"), position);
    // At(1) is now the first of those that remain. With {A, B, C} and default B, removing B stores
    // A as the default, while removing A leaves B stored. A failed removal leaves the default as
    // it is.
    return FAILED(result) || !wasDefault ? result : StoreDefault(At(1));
  }

  int GetRep(const KIVUnicodeString& name, KIVIPrdRepresentation_var& representation,
             unsigned char fallback) override {
    const KIVListValKIVUnicodeString names = Names();
    // "Default" is taken as the alias here, even if a representation bears that name;
    // SetDefaultRep therefore looks for a real name first.
    int position = name == "Default" ? DefaultPosition() : names.Locate(name);
    // A lone unnamed representation stands in for a name that is not found: with names {""},
    // asking for "A" gives 1, but with {"B"} it stays 0.
    if (!position && fallback && names.Size() == 1 && names[1].IsEmpty()) position = 1;
    representation = At(position);
    return position;
  }

  HRESULT GetDefaultRep(KIVIPrdRepresentation_var& representation) override {
    representation = At(DefaultPosition());
    return representation ? S_OK : E_FAIL;
  }

  KIVUnicodeString GetDefaultName() override {
    const KIVIPrdRepresentation_var representation = At(DefaultPosition());
    return representation ? representation->GetName() : "";
  }

  HRESULT SetDefaultRep(const KIVUnicodeString& name) override {
    // The name "Default" stands for the present default, unless a representation really has that
    // name.
    KIVIPrdRepresentation_var representation = At(Names().Locate(name));
    // GetRep runs only when no representation bears the name, and fills `representation` before
    // StoreDefault reads it. With names {A, Default} and A as the default, "Default" picks the
    // second one, where GetRep alone would give A.
    return representation || GetRep(name, representation, 1) ? StoreDefault(representation)
                                                             : E_FAIL;
  }

  HRESULT GetListOfRep(KIVListValKIVBaseUnknown_var*& representations) override {
    const KIVISpecAttrAccess_var bag(this);
    representations = bag->ListValues(bag->GetAttrKey("_Reps"));
    return representations ? S_OK : E_FAIL;
  }

 private:
  KIVListValKIVUnicodeString Names() override {
    const KIVISpecAttrAccess_var bag(this);
    KIVListValKIVUnicodeString names;
    for (int i = 1, count = bag->GetListSize(bag->GetAttrKey("_Reps")); i <= count; ++i) {
      const KIVIPrdRepresentation_var representation = At(i);
      // A null entry still gets a name, so that an index in this list is also a position in
      // "_Reps".
      names.Append(representation ? representation->GetName() : "");
    }
    return names;
  }

  // GetDefaultRep, GetDefaultName and SetDefaultRep may pass 0 for "not found" and count on null
  // for it: they test the handle, not the position.
  KIVIPrdRepresentation_var At(int position) {
    const KIVISpecAttrAccess_var bag(this);
    return bag->GetSpecObject(bag->GetAttrKey("_Reps"), position);
  }

  // The position of the stored default, else of the first representation; 0 in an empty bag.
  int DefaultPosition() {
    const KIVISpecAttrAccess_var bag(this);
    const KIVISpecObject_var stored = bag->GetSpecObject(bag->GetAttrKey("_DftRep"));
    const int position = stored ? bag->GetPosition(bag->GetAttrKey("_Reps"), stored) : 0;
    // A default that is missing, or has no position in the list, gives way to the first
    // representation: the comparison yields 1 when there is one, else 0.
    return position ? position : At(1) != nullptr;
  }

  HRESULT StoreDefault(KIVBaseUnknown* representation) {
    const KIVISpecAttrAccess_var bag(this);
    return bag->SetSpecObject(bag->GetAttrKey("_DftRep"), representation);
  }
};

KIV_DEFINE_CLASS(KIVEBagOfReps, KIVEBag, KIVCodeExtension, "PRDBAGREP")
KIV_TIE(KIVIProductRep, KIVEBagOfReps)

/// A bag of older data holds names and links, and no representation features. It is only read, to
/// be converted.
class KIVEOlderBagOfReps final : public KIVEBag {
  KIV_CLASS(KIVEOlderBagOfReps)

 public:
  int GetVersion() override { return 2; }
  HRESULT RemoveShape(const KIVUnicodeString&) override { return E_FAIL; }
  HRESULT SetDefaultRep(const KIVUnicodeString&) override { return E_FAIL; }

  int GetRep(const KIVUnicodeString&, KIVIPrdRepresentation_var& representation,
             unsigned char) override {
    // Older data have no representation feature to hand out, so the answer is the same for each
    // name.
    representation = nullptr;
    return 0;
  }

  HRESULT GetDefaultRep(KIVIPrdRepresentation_var& representation) override {
    representation = nullptr;
    return E_FAIL;
  }

  HRESULT GetListOfRep(KIVListValKIVBaseUnknown_var*& representations) override {
    representations = nullptr;
    return E_FAIL;
  }

  KIVUnicodeString GetDefaultName() override {
    const KIVISpecAttrAccess_var bag(this);
    const KIVUnicodeString name = bag->GetString(bag->GetAttrKey("_DftName"));
    if (!name.IsEmpty()) return name;
    // Without a name of its own, the default is found by position: with "_ShapeNames" {A, B} and
    // "_DefaultShape" 2, the answer is B.
    return bag->GetString(bag->GetAttrKey("_ShapeNames"),
                          bag->GetInteger(bag->GetAttrKey("_DefaultShape")));
  }

 private:
  // The names are stored as plain strings here, so the look-ups by name in KIVEBag work without
  // representation features.
  KIVListValKIVUnicodeString Names() override {
    const KIVISpecAttrAccess_var bag(this);
    KIVISpecAttrKey* const key = bag->GetAttrKey("_ShapeNames");
    KIVListValKIVUnicodeString names;
    for (int i = 1; i <= bag->GetListSize(key); ++i) names.Append(bag->GetString(key, i));
    return names;
  }
};

KIV_DEFINE_CLASS(KIVEOlderBagOfReps, KIVEBag, KIVCodeExtension, "PRDBAGOFREPS")
KIV_TIE(KIVIProductRep, KIVEOlderBagOfReps)
