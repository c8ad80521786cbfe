/*
 * Turns one product into the texts that bills and reports show: its name, type, number, attributes
 * and the path of a file that cannot be found. The names rest on the checks of the legacy model
 * files, which look at the default representation and search for each of its documents.
 * PrdAttributeValues reads a row column by column from lists that it fetches at the first request,
 * and PrdDistinctNames remembers the titles it has given out.
 */
#include "product/bom/PrdBomValues.h"

#include "platform/document/KIVDocLocatorManager.h"
#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIType.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "product/bom/PrdBomSettings.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

std::optional<KIVUnicodeString> ModelFileOf(const KIVIPrsRep_var& representation) {
  // ListPaths hands over both lists, and the unique_ptrs below delete them on each way out. Its
  // result can be ignored because a list that was not delivered stays null and is tested.
  // Positions in these lists count from 1.
  KIVListValKIVUnicodeString *pathList = nullptr, *typeList = nullptr;
  if (representation) (void)representation->ListPaths(pathList, typeList);
  const std::unique_ptr<KIVListValKIVUnicodeString> paths(pathList), types(typeList);
  if (!paths || !types || paths->IsEmpty() || types->IsEmpty() || (*types)[1] != "model") return {};
  return (*paths)[1];
}

}  // namespace

// In doubt the component counts: it is left out just when its flag can be read and is not 1.
bool PrdIsInBill(const KIVIProduct_var& component) {
  const KIVIPrdProperties_var properties(component);
  unsigned char flag = 0;
  return !properties || FAILED(properties->GetActivateBOM(flag)) || flag == 1;
}

KIVUnicodeString PrdBillNameOf(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  // Without a reference the product counts as missing, and the model files are then not searched.
  const bool isFound =
      reference && AreModelDocumentsRetrievable(reference, PrdDocumentOf(reference));
  return isFound ? product->GetPartNumber() : PrdNotFoundText(product);
}

KIVUnicodeString PrdDistinctNames::Take(const KIVUnicodeString& name,
                                        const KIVIProduct_var& product) {
  KIVUnicodeString distinct = name, place;
  // The insert comes before the test of `at`, so the name made from the topmost product is entered
  // too. If "Frame" and "Frame (Frame.1)" are taken, the second pass puts the father in front and
  // gives "Frame (Line.2/Frame.1)".
  for (KIVIProduct_var at = product; !m_taken.insert(distinct).second && at;
       at = at->GetFatherProduct()) {
    place = PrdInstanceNameOf(at) + (place.IsEmpty() ? "" : "/") + place;
    distinct = name + " (" + place + ")";
  }
  return distinct;
}

KIVUnicodeString PrdTypeNameOf(const KIVIProduct_var& product) {
  const KIVIInstance_var instance(product);
  const KIVIType_var type = instance ? instance->Type() : nullptr;
  return type ? type->NLSName() : "";
}

// The path of the model file goes first; when there is none to show, the path of the reference
// stands in.
KIVUnicodeString PrdNotFoundText(const KIVIProduct_var& product) {
  const KIVUnicodeString model = PrdShownModelFile(product);
  return PrdBomTexts::Get().notFound + (model.IsEmpty() ? KIVPrdReferencePath(product) : model);
}

// Returns nothing both for an object that has no numbering and for one whose number cannot be
// read, so callers need a single test.
std::optional<KIVUnicodeString> PrdNumberOf(const KIVBaseUnknown_var& product) {
  const KIVIAccessNumbering_var numbering(product);
  KIVICkeParm_var number;
  if (!numbering || FAILED(numbering->GetNumber(number))) return {};
  return number->AsString();
}

void PrdAttributeValues::List() {
  // Set before anything can fail, so that a product without a description is not asked again for
  // each further column.
  m_isListed = true;
  const KIVIAttributesDescription_var description(m_product);
  if (!description || FAILED(description->List(&m_attributes, 1))) return;
  KIVListValKIVBaseUnknown_var found;
  (void)KIVIPrdProperties_var(m_product)->FilterPropertiesByName(m_columns, found, /*userOnly=*/1);
  // `found` runs parallel to the columns, with the property of column i at position i. Places that
  // hold no parameter are skipped. The columns are a reference to the caller's list, which must
  // therefore outlive this object.
  for (int i = 1; i <= found.Size(); ++i) {
    if (const KIVICkeParm_var property = found[i]) m_ofUser.try_emplace(m_columns[i], property);
  }
}

KIVUnicodeString PrdAttributeValues::Of(const KIVUnicodeString& column) {
  if (!m_isListed) List();
  for (const KIVAttributeInfos& attribute : m_attributes) {
    // The name that the user sees need not be unique. A match that yields no value does not end
    // the search; the next attribute of that name gets its turn.
    if (attribute.NLSName() != column) continue;
    if (const auto own = m_ofUser.find(column); attribute.IsDynamic() && own != m_ofUser.end()) {
      return own->second->AsString();
    }
    // Compares the internal name, which stays the same in each language, while the column is
    // compared by its translated name.
    const bool ofReference = m_definitionOfReference && attribute.Name() == "Definition";
    const KIVIInstanceAttributes_var values =
        ofReference ? m_product->GetReferenceProduct() : m_product;
    if (const KIVIValue_var value = values ? values->GetValue(attribute.Name()) : nullptr) {
      return value->AsString();
    }
  }
  return "";
}

KIVUnicodeString PrdShownModelFile(const KIVIProduct_var& product) {
  // The setting is tested first, so that no representation is looked up when the user does not
  // want these names.
  if (!KIVPrdSettings::ModelInBOM()) return "";
  return ModelFileOf(PrdDefaultRepOf(product->GetReferenceProduct())).value_or("");
}

bool AreModelDocumentsRetrievable(const KIVIProduct_var& product, const KIVDocument* from) {
  const KIVIPrsRep_var representation = PrdDefaultRepOf(product);
  // Anything but a legacy model passes without a search. Past this line the representation cannot
  // be null, since ModelFileOf finds a path just in one that exists.
  if (!ModelFileOf(representation)) return true;

  const std::unique_ptr<KIVListValKIVBaseUnknown_var> files(representation->ListDocIds());
  const KIVIDocId_var origin = from ? from->GetDocId() : nullptr;
  // No list, or an empty one, counts as retrievable, but a single null entry or a single failed
  // search makes the answer false.
  return !files || std::all_of(files->begin(), files->end(), [&](const KIVIDocId_var& file) {
    KIVIDocDescriptor_var found;
    return file &&
           SUCCEEDED(KIVDocLocatorManager::GetDocLocatorManager()->Retrieve(file, origin, found));
  });
}
