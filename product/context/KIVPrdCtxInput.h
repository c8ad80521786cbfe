#pragma once

#include <optional>

#include "product/connectors/PrdConnectors.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/interfaces/KIVPrdCtxInputCalls.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVPrdCtxInput)

/// A contextual input ("PRDCTXINPUT"). It stores its context in "_Ctx", and its target in one of
/// three forms:
/// - published: in "_CntrName" a path from the context, such as "..!Pump.1!Flange";
/// - virtual: in "_TechnoPath" the path of its KIVIVirtualLink, from the root above the context;
/// - direct: in "_CntrPtr" the connector or feature itself.
///
/// A connector in one of the last two forms is also held through a proxy, in "_ToProxy".
class KIVPrdCtxInput final : public KIVPrdInputAdapter, public KIVPrdCtxInputCalls {
  KIV_CLASS(KIVPrdCtxInput)
  enum class Form { None, Published, Virtual, Direct };

 public:
  HRESULT GetContext(KIVIProduct*& context) override;
  /// E_FAIL when the input has a context already.
  HRESULT SetContext(KIVIProduct* context) override;
  HRESULT UnsetContext() override;
  HRESULT InputCanSwap(KIVIProduct* context) override;
  HRESULT SwapContext(KIVIProduct* context) override;
  /// The object that an input uses, and the product that has it. Make it while the input has its
  /// context.
  struct Neighbour {
    /// Sets `there` to this neighbour as `assembly` shows it; leaves it empty when the neighbour is
    /// deleted.
    void FindIn(const KIVIProduct_var& assembly);
    /// Whether the path reaches the neighbour, and does not break off above it.
    bool IsReached() const;
    /// The part of the path that comes after the product: a public name, or names that lead nowhere
    /// yet.
    KIVUnicodeString Rest() const;
    /// The document of `assembly` is closed, and the neighbour lies `levels` below it. Makes the
    /// path end at the assembly, where the input waits for the document.
    void WaitAt(const KIVIProduct_var& assembly, int levels);
    /// The name under which the neighbour publishes the object today; empty when it publishes none.
    KIVUnicodeString PublicName() const;

    Form form = Form::None;
    KIVUnicodeString path;    ///< As the input stores it.
    int depth = 0;            ///< How many names in it lead to the product.
    KIVIProduct_var product;  ///< The last one on the path, in the assembly around the context.
    KIVISpecAttrAccess_var publication;        ///< The one that the path names.
    KIVBaseUnknown_var connector;              ///< In the direct form, which has no path.
    std::optional<PrdConnectorTarget> target;  ///< Of that connector.
    KIVIProduct_var there;                     ///< What FindIn has found.
  };
  Neighbour FindNeighbour();
  /// The design was moved, or this input belongs to a part that was pasted as new. Gives the input
  /// another context, and the neighbour that FindIn has found there. A product that only has the
  /// same name as the neighbour is never used.
  void MoveTo(const KIVIProduct_var& context, const Neighbour& neighbour);
  /// Makes `context`, which stands in the place of the deleted one, the context of the input. Pass
  /// null when nothing stands there.
  void ReplaceContext(KIVIProduct* context);
  /// The context was deleted. The input stores `link`, by which it finds the context should it come
  /// back.
  void AwaitContext(const _SEQUENCE_octet& link);
  /// Drops the pointers into the context's document; a path stays, for a later context.
  void CutLoose();

  /// These functions store the target, as KIVPrdInputAdapter declares. They refuse a connector of
  /// the context's own reference.
  HRESULT Valuate(KIVIProduct* context, KIVILinkableObject* object,
                  KIVIConnectable* connectable) override;
  HRESULT Valuate(KIVIProduct* context, KIVIConnector* connector) override;
  HRESULT Valuate(KIVIProduct* context, KIVISpecObject* feature) override;
  HRESULT Valuate(KIVIProduct* context, KIVIPrdObjectPublisher* publisher,
                  KIVUnicodeString& publicName) override;
  HRESULT Init(KIVBaseUnknown** object, int strict) override;

  void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                    int& index) override;
  HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& oList, KIVBaseUnknown_var& relay,
                         int& index) override;

  void ChangePath(const KIVBaseUnknown_var& product, int level) override;
  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                     const KIVUnicodeString& oldName) override;
  KIVBaseUnknown* GetPublication() override;

  /// Registers with the target again, and replaces a proxy whose target was deleted.
  void FollowPath() override;

 private:
  struct PublicationPath;
  struct StoredTarget;

  KIVISpecAttrAccess_var Values();
  Form StoredForm();
  void Forget(KIVISpecAttrKey* key);
  /// Clears the proxy, and the attributes that store a target in any other form than `form`.
  void KeepOnly(Form form);
  void MakeProxy();
  bool HasProxy();
  HRESULT InitProxy();

  PublicationPath FollowPublicationPath(KIVIProduct_var context);
  HRESULT InitPublished(const KIVIProduct_var& context, KIVBaseUnknown** object);
  /// Notes the publication to which the path leads, and unregisters the input from any other one.
  void LeadTo(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName, int depth);
  /// Registers with the target, unless the input is registered already.
  HRESULT Register();
  /// Reads the target of an input that stores it as a virtual link or as a direct pointer, as
  /// `form` tells.
  HRESULT ReadTarget(Form form, KIVBaseUnknown_var& target);
  HRESULT GetPublishedModifiers(const KIVIProduct_var& context,
                                KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                                int& index);
  bool IsUnset();
  bool HasLostTarget() override;
  bool KnowsTarget() override;
  void AnnounceNewPath();

  /// The root of the assembly in which the input lies now. Empty when neither the context nor the
  /// target is loaded.
  KIVIProduct_var PresentRoot();
  static KIVUnicodeString FindVirtualPathFrom(const KIVIProduct_var& context,
                                              const Neighbour& neighbour);
  bool IsPublishedFrom(const KIVIProduct_var& context);
  static KIVUnicodeString FindPublicPathFrom(const KIVIProduct_var& context,
                                             const Neighbour& neighbour);
  HRESULT FindTargetFrom(const KIVIProduct_var& context, StoredTarget& found);
  HRESULT Store(const KIVIProduct_var& context, const StoredTarget& target, Form form);
};
