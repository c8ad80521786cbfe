/*
 * Turns a legacy session file into a product structure. PrdImportLegacySession opens the reader
 * and makes the top reference, and SessionImport then walks the link elements twice: first until
 * one link yields the unit of length, then to add a component for each placement related to a
 * link. Resolve turns the data of a link into a Model, which says where the geometry lies and
 * which reference stands for it. AddComponent fills in that reference at the first placement, so
 * that later placements of the same link reuse it.
 */
#include "product/documents/PrdLegacyImport.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVLegacyReader.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVObject.h"
#include "product/documents/PrdLegacyLinks.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITorvelLOQServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

constexpr int kLinkElement = 1003;
constexpr int kPlacement = 40;
constexpr int kLinkDataKey = 16381;
constexpr const char* kUntitled = "TEST_SYMBOL";

/// The model at which a link in the session file points. Any of these members may be empty.
struct Model {
  KIVUnicodeString name;
  // Where the model is expected. The file need not exist, since ModelInFile also fills this in
  // when its search finds nothing.
  KIVUnicodeString path;
  // Set only by ManagedModel. Where it is set, UnitOf and AddComponent prefer it to the path.
  KIVDocument* document = nullptr;
  KIVIProduct_var reference;  ///< The product that was made for this model.
};

KIVUnicodeString Trimmed(std::string_view text) {
  // For text of blanks alone, the search answers npos, and npos + 1 wraps to 0, which gives an
  // empty string. "AB  " gives 1 + 1 = 2 characters.
  return KIVUnicodeString(text.substr(0, text.find_last_not_of(' ') + 1));
}

// Looks at the first character only, so " AB" counts as blank here although Trimmed would keep it.
bool BeginsBlank(std::string_view text) { return text.empty() || text.front() == ' '; }

Model ManagedModel(const PrdLegacyLink& link) {
  Model model;
  // All four parts are needed to identify the document. Without them, or when it does not open,
  // the answer is an empty model and not a skipped link, so its placements still get components.
  if (!link.coid || !link.comp || !link.env || !link.tab) return model;
  KIVIDocId_var id;
  if (const auto services = KIVInstantiate<KIVITorvelLOQServices>("QveLOQServices")) {
    (void)services->GetDocId(link.coid->c_str(), link.comp->c_str(), link.env->c_str(),
                             link.tab->c_str(), nullptr, nullptr, id.Out());
  }
  if (id && SUCCEEDED(KIVDocumentServices::Open(id, model.document))) model.name = kUntitled;
  return model;
}

/// The import of one session file, which the reader has opened. Closes the reader at the end.
class SessionImport {
 public:
  SessionImport(KIVLegacyReader* reader, KIVIContainer* container, const KIVUnicodeString& folder)
      : m_reader(reader), m_container(container), m_folder(folder) {}
  ~SessionImport() { m_reader->Close(); }

  /// Adds a component for each placement of a model. Adds none when no link tells the unit of
  /// length.
  void AddComponentsTo(const KIVIAProducts_var& top) {
    // 0 means that the unit is still unknown. The first link with another answer ends the walk,
    // and its unit then serves for the placements of all links.
    double scale = 0;
    ForEachLink([&](int element, const Model& model) {
      scale = UnitOf(element, model);
      return scale == 0;
    });
    if (scale == 0) return;

    ForEachLink([&](int element, Model& model) {
      // Starts from 0 and ends at 0. `model` is the same object for all placements of this link,
      // which lets AddComponent hand its reference from one to the next.
      for (int related = 0; (related = m_reader->GetNextRelated(element, related)) != 0;) {
        if (!IsOfType(related, kPlacement)) continue;
        if (const KIVIMovable_var component = AddComponent(top, model)) {
          Place(component, related, scale);
        }
      }
      return true;
    });
  }

 private:
  bool IsOfType(int element, int wanted) const {
    int type = 0, subtype = 0;
    return SUCCEEDED(m_reader->GetType(element, type, subtype)) && type == wanted && subtype == 1;
  }

  /// Calls `visit` with each link element and its model, as long as `visit` answers true.
  template <class Visit>
  void ForEachLink(Visit visit) const {
    for (int element = 0; (element = m_reader->GetNextElement(element)) != 0;) {
      std::optional<Model> model =
          IsOfType(element, kLinkElement) ? Resolve(element) : std::nullopt;
      // A skipped element does not end the walk; only a visitor that answers false does.
      if (model && !visit(element, *model)) return;
    }
  }

  /// The model to which a link element leads. Empty when the element has to be skipped.
  std::optional<Model> Resolve(int element) const {
    const unsigned char* bytes = nullptr;
    int length = 0;
    // A length that is not positive has to stop here, because the cast below would turn a negative
    // one into a huge size.
    if (FAILED(m_reader->GetData(element, kLinkDataKey, bytes, length)) || length <= 0) return {};
    const auto link = PrdParseLegacyLink({bytes, static_cast<std::size_t>(length)});
    if (!link || link->type.starts_with("INIT")) return {};
    if (link->type.starts_with("DBMS")) return ManagedModel(*link);
    if (link->type.starts_with("FILE")) return ModelInFile(*link, /*isOfSession=*/false);
    if (link->type.starts_with("SPOL") && link->identification.starts_with("MODSESMO")) {
      return ModelInFile(*link, /*isOfSession=*/true);
    }
    // A link of another kind is not skipped: its placements get components without a name or
    // geometry from the link.
    return Model();
  }

  Model ModelInFile(const PrdLegacyLink& link, bool isOfSession) const {
    Model model;
    std::vector<KIVUnicodeString> folders;
    if (!BeginsBlank(link.dataSet)) {
      model.path = Trimmed(link.dataSet) + "/";
      KIVUnicodeString logical;
      // Only a link to a file may name its folder by a logical name. The folder found this way is
      // searched before that of the session.
      if (!isOfSession) KIVGetDLName(Trimmed(link.dataSet), logical);
      if (!logical.IsEmpty()) folders.push_back(logical);
    }
    folders.push_back(m_folder);

    const KIVUnicodeString title = Trimmed(link.title);
    if (isOfSession ? BeginsBlank(link.title) : title.IsEmpty()) {
      model.name = kUntitled;
      return model;
    }
    model.name = PrdWithoutForbiddenSymbols(title);
    // A product that already has this part number is used again. So two links with the same title
    // share one reference, even though each has its own Model.
    model.reference =
        KIVIProduct_var::Adopt(PrdGetRefProductByNameInContainer(m_container, model.name));
    for (const KIVUnicodeString& folder : folders) {
      // Tries each spelling in one folder before going on to the next folder. The search uses the
      // original title, not the name that was rid of forbidden symbols.
      for (const KIVUnicodeString& spelling : KIVQ8NamingFilter(title)) {
        if (FindDocumentPath(folder, spelling + ".model", model.path)) return model;
      }
    }
    // Nothing was found, so the path names the place in the session's folder. For the title BOLT
    // it ends in BOLT.model, or in BOLT.session for a link of the session kind.
    model.path = KIVMakePath(m_folder, title + (isOfSession ? ".session" : ".model"));
    return model;
  }

  /// The millimetres in a unit of the linked model; 0 when this link does not tell.
  double UnitOf(int element, const Model& model) const {
    double values[KIVMathTransformation::kCoefficients] = {};
    int property = 0;
    if (FAILED(m_reader->GetDefinition(element, values, property))) return 0;
    if (values[0] == 0 || property != 1) return 0;
    KIVIDocRoots_var document = model.document;
    // Opens the model's file if necessary, since the unit is read from the roots of the document.
    if (!document && !model.path.IsEmpty()) document = PrdFindDocument(model.path, /*open=*/1, 0);
    if (!document) return 0;
    const KIVIUnitInfo_var unit = PrdFirstOf(TakeList(document->GiveDocRoots()));
    return unit ? unit->GetUnitFactor() : 0;
  }

  /// Adds a component for a model. The first one also makes the reference. Empty when the component
  /// is refused.
  static KIVIProduct_var AddComponent(KIVIAProducts* top, Model& model) {
    KIVIAProduct_var added;
    KIVPrdPrivateServices::ReleaseError(
        model.reference ? top->AddComponent(KIVIAProduct_var(model.reference), added.Out())
                        : top->AddNewProduct(model.name, added.Out()));
    const KIVIProduct_var component(added);
    // A reference that was there before keeps the geometry it has. Only one made just now goes on
    // to get a shape below.
    if (!component || model.reference) return component;

    model.reference = component->GetReferenceProduct();
    if (model.document) {
      component->AddShapeRepresentation(KIVILinkableObject_var(model.document), "");
    } else if (!model.path.IsEmpty()) {
      component->AddShapeRepresentation("model", model.path, "");
    }
    return component;
  }

  void Place(KIVIMovable* component, int placement, double scale) const {
    double values[KIVMathTransformation::kCoefficients] = {};
    int isDefined = 0;
    if (FAILED(m_reader->GetDefinition(placement, values, isDefined)) || !isDefined) return;
    // Only the last three values are lengths; the others stay as they are. With a scale of 25.4, a
    // translation of 2 becomes 50.8.
    for (double& translation : std::span(values).last(3)) translation *= scale;
    const auto isNumber = [](double value) { return std::isfinite(value); };
    // Checked after scaling, so that a product that overflows is caught as well. The component
    // then stays where it was added.
    if (!std::all_of(std::begin(values), std::end(values), isNumber)) return;
    (void)component->SetPosition(KIVMathTransformation(values), nullptr);  // refused when singular
  }

  const KIV_var<KIVLegacyReader> m_reader;
  KIVIContainer* const m_container;
  const KIVUnicodeString m_folder;
};

}  // namespace

HRESULT PrdImportLegacySession(KIVIContainer* container, KIVIProduct*, const KIVUnicodeString& path,
                               KIVBaseUnknown*& topProduct) {
  // Cleared first, so that the caller finds null after each failure.
  topProduct = nullptr;
  const KIVIAsmPiecesFactory_var factory(container);
  KIVUnicodeString folder, name, extension;
  if (!factory || !KIVPrdFileSplit(path, 0, folder, name, extension)) return E_FAIL;

  auto top = KIVIProduct_var::Adopt(PrdGetRefProductByNameInContainer(container, name));
  if (!top) {
    KIVLegacyReader* const reader = KIVLegacyReader::GetReader();
    if (!reader || FAILED(reader->Open(path))) return E_FAIL;
    // Made before the reference, so that its destructor closes the reader even when
    // CreateReferenceProduct fails.
    SessionImport import(reader, container, folder);
    top = factory->CreateReferenceProduct(name, /*uniqueName=*/1, nullptr);
    if (!top) return E_FAIL;
    import.AddComponentsTo(top);
  }
  // Detach gives up the handle's hold without releasing it, which leaves the release to the
  // caller.
  topProduct = KIVBaseUnknown_var(top).Detach();
  return S_OK;
}
