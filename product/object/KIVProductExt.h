#pragma once

#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVPin.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIReferenceDocument.h"
#include "product/interfaces/KIVProductExtCalls.h"

KIV_DECLARE(KIVITransientModel)
KIV_DECLARE(KIVProductExt)

/// The product itself: the extension of every "ASMPRODUCT" feature. It keeps session state only;
/// what is saved lies in the feature's attributes. There is one for each occurrence that somebody
/// has looked at, so its data stay small.
///
/// The interfaces say what the operations mean; each heading here names their source file. The
/// feature operations that the class inherits are a short cut for reading. Changes go through a
/// KIVISpecObject_var, which another extension answers.
class KIVProductExt : public KIVSpecObjectExt,
                      public KIVIProductInSession,
                      public KIVIProductContext,
                      public KIVIReferenceDocument,
                      public KIVIPrdActivation,
                      public KIVIPrd3DVisuRepresentations,
                      public KIVIProductRep,
                      public KIVProductExtCalls {
  KIV_CLASS(KIVProductExt)

 public:
  // KIVProductExt.cpp: session state

  /// Written out, since the memory of a class without a constructor is cleared before its members
  /// get their values. That takes as long as all else in making one.
  KIVProductExt() {}
  /// The extension of a product, made when missing; empty for anything else.
  static KIVProductExt_var Of(const KIVBaseUnknown* product);

  HRESULT ChangeComponentState(int from, int to, const void* context) override;
  unsigned char GetStatus() override;
  void SetStatus(unsigned char handled) override;
  unsigned char ForceCompoundVisualization() override;
  void ForceCompoundVisualization(unsigned char force) override;
  void SetScanId(FilterMode mode, const GUID& id) override;
  GUID GetScanId(FilterMode mode) override;

  // KIVProductExtReference.cpp: reference or instance, and names

  KIVIProduct_var GetReferenceProduct() override;
  HRESULT IsReference() override;
  int GetReferenceFlag() override;
  void ResetReferenceFlag() override;
  KIVDocument* GetDocument() override;
  KIVIProduct_var FindInstance(const KIVIProduct_var& ancestor) override;
  KIVUnicodeString GetPartNumber() override;
  void SetPartNumber(const KIVUnicodeString& partNumber) override;
  HRESULT GetPrdInstanceName(KIVUnicodeString& name) override;
  HRESULT SetPrdInstanceName(const KIVUnicodeString& name) override;
  KIVNamingReference* GetNamingReference() const override;

  // KIVProductExtCompo.cpp: listing and adding components

  KIVIProduct_var GetFatherProduct() override;
  int GetChildrenCount() override;
  KIVListValKIVBaseUnknown_var* GetChildren(const char* interfaceName) override;
  KIVListValKIVBaseUnknown_var* GetAllChildren(const char* interfaceName) override;
  KIVListValKIVISpecObject_var* GetChild(const char* interfaceName) override;
  KIVIProduct_var AddProduct(const KIVUnicodeString& partNumber,
                             const KIVIContainer_var& container) override;
  KIVIProduct_var AddProduct(const KIVIProduct_var& reference,
                             const KIVIContainer_var& container) override;
  /// Makes a component from the reference of `product` or, with `asGiven`, from `product` itself.
  virtual KIVIProduct_var AddProduct(const KIVIProduct_var& product,
                                     const KIVIContainer_var& container, unsigned char asGiven);
  HRESULT AddProducts(const KIVListValKIVBaseUnknown_var& products, KIVIContainer_var& container,
                      KIVListValKIVBaseUnknown_var*& created) override;
  HRESULT PlugInstance(const KIVISpecObject_var& instance) override;

  /// How a replace keeps the rank of a component. It sets the index to kRankWanted, RemoveProduct
  /// then stores the rank that it freed, and components are added at that rank until the index is
  /// kAppend again. One index serves the session: hold it in a KIVScopedValue.
  static int& _CurrentReplaceIndex();
  static void ModifyCurrentReplaceIndex(int index) { _CurrentReplaceIndex() = index; }
  static constexpr int kAppend = 0;
  static constexpr int kRankWanted = -1;

  // KIVProductExtRemove.cpp

  void RemoveProduct(const KIVIProduct_var& child) override;

  // KIVProductExtReplace.cpp

  int ReplaceProduct(const KIVIProduct_var& oldInstance, const KIVIProduct_var& newReference,
                     KIVIProduct_var& newInstance) override;

  // KIVProductExtDisciplines.cpp: disciplines and connectors

  KIVIPrdDiscipline_var GetDiscipline(const KIVUnicodeString& typeName,
                                      unsigned char create) override;
  HRESULT AddDiscipline(const KIVUnicodeString& typeName, const KIVISpecObject_var& startUp,
                        KIVIPrdDiscipline_var& discipline) override;
  KIVListValKIVBaseUnknown_var* ListDisciplines() override;
  KIVIConnector_var AddConnector(const KIVILinkableObject_var& target,
                                 const KIVIConnector_var& model) override;
  KIVIConnector_var GetConnector(const KIVILinkableObject_var& target) override;

  // KIVProductExtContext.cpp: work mode, visit and design contexts

  void SetWorkMode(workMode mode, unsigned char unused) override;
  workMode GetWorkMode() override;
  void EmptyContextOperation() override {}
  void VisitChildren(KIVIVisitor* visitor) override;
  int GetContextCount() override;
  HRESULT GetContext(int index, KIVIProduct*& context) override;
  HRESULT AddContext(KIVIProduct* context, int& index) override;
  HRESULT RemoveContext(int index) override;
  HRESULT AddObjectToContext(int index, KIVBaseUnknown* object) override;
  HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* object) override;
  HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) override;

  // KIVProductExtProductRep.cpp: the product as its own main bag

  KIVPrdVersionInfo GetPrdVersion() override;
  int GetVersion() override;
  HRESULT AddShape(const _SEQUENCE_octet& link, const KIVUnicodeString& name) override;
  HRESULT AddShape(KIVILinkableObject_var& shape, const KIVUnicodeString& type,
                   const KIVUnicodeString& path, const KIVUnicodeString& name,
                   unsigned char force) override;
  HRESULT RemoveShape(const KIVUnicodeString& name) override;
  int GetRep(const KIVUnicodeString& name, KIVIPrdRepresentation_var& representation,
             unsigned char fallback) override;
  HRESULT GetDefaultRep(KIVIPrdRepresentation_var& representation) override;
  KIVUnicodeString GetDefaultName() override;
  HRESULT SetDefaultRep(const KIVUnicodeString& name) override;
  KIVListValKIVUnicodeString* ListShapeRep() override;
  HRESULT GetListOfRep(KIVListValKIVBaseUnknown_var*& representations) override;
  HRESULT SetActiveRep(const KIVUnicodeString& name) override;
  HRESULT GetActiveRep(KIVIPrdRepresentation_var& representation) override;
  KIVUnicodeString GetActiveName() override;
  /// Reads the name of the active representation. E_FAIL when none is active.
  HRESULT GetActiveName(KIVUnicodeString& name);
  HRESULT Rename(const KIVUnicodeString& oldName, const KIVUnicodeString& newName) override;
  HRESULT IsActive(const KIVUnicodeString& name) override;
  HRESULT IsAssociated(const KIVUnicodeString& name) override;
  int GetSize() override;
  HRESULT SwapActiveShapeRep(KIVListValKIVBaseUnknown_var*& in, KIVListValKIVBaseUnknown_var*& out,
                             int mode, unsigned char flag) override;
  HRESULT SwapActiveShapeRep(int mode) override;
  void RecordOwnBag() override;

  // KIVProductExtShape.cpp: representations by name and mode

  int AddShapeRepresentation(const KIVUnicodeString& s1, const KIVUnicodeString& s2,
                             const KIVUnicodeString& name, const KIVRepMode& mode,
                             unsigned char variant) override;
  int AddShapeRepresentation(const KIVILinkableObject_var& shape, const KIVUnicodeString& name,
                             const KIVRepMode& mode, unsigned char variant) override;
  HRESULT SetDefaultRep(const KIVUnicodeString& name, const KIVRepMode& mode,
                        unsigned char variant) override;
  HRESULT GetDefaultRepName(KIVUnicodeString& name, const KIVRepMode& mode,
                            unsigned char variant) override;
  int IsAssociatedToShape(int index) override;
  HRESULT IsAssociatedToShape(const KIVUnicodeString& name, const KIVRepMode& mode,
                              unsigned char variant) override;
  void RemoveShapeRep(int index) override;
  HRESULT RemoveShapeRep(const KIVUnicodeString& name, const KIVRepMode& mode,
                         unsigned char variant) override;
  KIVILinkableObject_var GetShapeRep(int index) override;
  HRESULT GetShapeRep(KIVILinkableObject_var& shape, const KIVUnicodeString& name,
                      const KIVRepMode& mode, unsigned char variant, unsigned char load) override;
  HRESULT ListShapeRep(KIVListValKIVUnicodeString*& names, const KIVRepMode& mode,
                       unsigned char variant) override;
  HRESULT GetRepresentation(KIVUnicodeString& name, KIVIPrdRepresentation_var& representation,
                            const KIVRepMode& mode, unsigned char variant) override;
  KIVListValKIVUnicodeString* ListAlternateShapeRep() override;

  // KIVProductExtInSession.cpp: the connection to the views

  void ConnectAndVisualize(KIVNotification* notification, unsigned char redraw,
                           unsigned char allInstances) override;

  // KIVProductExtActiveShape.cpp: which representation is shown

  void SetActiveShapeRep(int index, unsigned char redraw, unsigned char allInstances) override;
  HRESULT SetActiveShapeRep(const KIVUnicodeString& name, unsigned char redraw,
                            unsigned char allInstances, const KIVRepMode& mode,
                            unsigned char variant, unsigned char persist) override;
  HRESULT SetActiveShapeRep(const KIVILinkableObject_var& shape, unsigned char redraw,
                            unsigned char allInstances, const KIVRepMode& mode,
                            unsigned char variant, const KIVUnicodeString& name) override;
  KIVILinkableObject_var GetActiveShapeRep() override;
  HRESULT GetActiveShapeRep(KIVILinkableObject_var& shape, const KIVRepMode& mode,
                            unsigned char variant) override;
  int GetActiveShapeIndex() override;
  HRESULT GetActiveShapeName(KIVUnicodeString& name, const KIVRepMode& mode,
                             unsigned char variant) override;
  HRESULT LoadInsideVisuMode(unsigned char flag) override;

  // KIVProductExtActivation.cpp: activation for the session

  unsigned char IsActive() override;
  HRESULT SetActive() override;
  HRESULT SetInactive() override;
  unsigned char ShapeActivated() override;
  void SetShapeActivated() override;
  void SetShapeInactivated() override;
  int GetShapeActivated() override;
  PrdShownShapes GetShownShapes() override;
  void SettleShapes() override;
  void RestoreShownShapes(const PrdShownShapes& shapes, bool isOfScene) override;
  void ShowAsOnOpen() override;
  KIVIPrdRepresentation_var ActivateChosenRep() override;
  void ShowPutOffShapes(unsigned char atOnce) override;
  KIVBaseUnknown_var GetVirtualRep() override;
  bool ForgetVirtualRep() override;
  bool ShowsVirtualRep() override;
  HRESULT ListActiveRepLinks(KIVListValKIVBaseUnknown_var& links) override;
  HRESULT ListActiveRepLinksNames(KIVListValKIVUnicodeString& names) override;
  HRESULT ListAccessibleShapes(KIVListValKIVBaseUnknown_var& shapes) override;
  HRESULT ActivateRepLink(const KIVUnicodeString& name, unsigned char deactivateOthers) override;
  HRESULT DeactivateRepLink(const KIVIPrdRepresentation_var& representation) override;
  HRESULT DeactivateAllLinks() override;

 protected:
  /// The reference product as a feature. (KIVProductExtReference.cpp)
  virtual KIVISpecObject_var i_GetReferenceProduct();

  /// Find and make a discipline of this feature itself, not of its reference.
  /// (KIVProductExtDisciplines.cpp)
  KIVIPrdDiscipline_var FindDiscipline(const KIVUnicodeString& typeName);
  virtual KIVIPrdDiscipline_var CreateDiscipline(const KIVUnicodeString& typeName,
                                                 const KIVISpecObject_var& startUp);

 private:
  /// A handle of this product, made without an interface query.
  KIVIProduct_var Self() { return static_cast<KIVIProduct*>(this); }

  // KIVProductExtReference.cpp

  /// The feature to which "_RefProduct" points; empty when the attribute has no value.
  KIVBaseUnknown_var GetStoredReference();
  /// Finds out whether this is a reference, and sets m_referenceFlag. Returns the reference when it
  /// was found in doing so.
  KIVIProduct_var InitReferenceFlag();
  /// The part of InitReferenceFlag for a product that may store its reference, or be one.
  KIVIProduct_var InitFromStoredReference();

  // KIVProductExtCompo.cpp

  /// Completes `instance`, a component that PlugInstance has added, and sends the knowledge events
  /// about it. They name `product`, which the caller has asked to add. Answers the component as
  /// this product shows it.
  KIVIProduct_var Introduce(const KIVIProduct_var& product, const KIVISpecObject_var& instance);
  /// Links the document of `father`, a reference, to the document of `model`, from which it gets a
  /// component. Does nothing when they are linked already.
  static void Link(const KIVISpecObject_var& father, const KIVISpecObject_var& model);
  /// A component of this product's reference, as this product shows it.
  KIVIProduct_var AsSeenHere(const KIVISpecObject_var& component);

  // KIVProductExtReplace.cpp

  struct Replacement;
  /// The two ways to replace a component. Reconcile keeps it and adapts it to the new reference.
  /// Exchange removes it, and answers its successor.
  void Reconcile(const Replacement& replacement, const KIVIProduct_var& asSeen);
  KIVIProduct_var Exchange(const Replacement& replacement);

  // KIVProductExtShape.cpp

  /// Adds `shape` or, when that is empty, the file at `path`.
  int _AddShapeRepresentation(KIVILinkableObject_var shape, const KIVUnicodeString& type,
                              const KIVUnicodeString& path, const KIVUnicodeString& name,
                              KIVRepMode mode, unsigned char variant);

  // KIVProductExtProductRep.cpp

  KIVPrdVersionInfo FindVersion();
  /// Upgrades the stored data of this instance to the version of the product from which it was
  /// made.
  void FollowUpgradeOfReference();
  /// The stored feature of the main bag, and the stored representations in it; both may be empty.
  KIVBaseUnknown_var MainBagFeature();
  KIVListValKIVBaseUnknown_var StoredReps();
  /// The scene that holds the product; normally empty. It is asked before the product's own state.
  KIVITransientModel_var TransientModel();
  /// The active representations: those of the scene or, without a scene, m_activeReps.
  KIVListValKIVBaseUnknown_var ActiveReps();
  /// The first active representation; may be empty.
  KIVBaseUnknown_var FirstActiveRep();
  /// Makes the representation active. S_FALSE when it is active already.
  HRESULT AddActiveRep(const KIVIPrdRepresentation_var& representation);
  /// Whether the product is drawn through a virtual representation, its reference being unloaded.
  bool HasVirtualRep();
  /// The virtual representation, through which an unloaded part is drawn. It is made at the first
  /// call and kept until ForgetVirtualRep.
  KIVBaseUnknown_var MakeVirtualRep();
  /// Call it before a command looks for that representation. Loads an unloaded part, unless `name`
  /// is the default one, which alone is in the cache.
  void LoadForRep(const KIVUnicodeString& name);
  /// An instance shows the representations of its reference, so they are added, removed and renamed
  /// there. Answers the reference, which is loaded for that. Empty when this product is a reference
  /// itself, and when its reference is missing.
  KIVIProductRep_var BagOfAllInstances();
  /// The name for a new representation: the one given, else a free "Shape n".
  KIVUnicodeString CheckName(const KIVUnicodeString& name);
  void ForgetFormerName(const KIVUnicodeString& name);
  /// The representation of that name, made when missing; empty without a main bag.
  KIVIPrdRepresentation_var GetAndSetRep(const KIVUnicodeString& name, bool& isNew);
  KIVIPrdRepresentation_var GetStoredDefaultRep(const KIVBaseUnknown_var& bag);
  // A part in a million places asks these, so they take the bag that PrdMainBagToRead has found.
  bool OwnsBag(const KIVBaseUnknown* bag) const;
  int CountReps(const KIVBaseUnknown* bag);
  KIVIPrdRepresentation_var DefaultRepIn(const KIVBaseUnknown_var& bag);
  /// Whether the document says which representation the next open shows.
  bool HasStoredChoice(const KIVBaseUnknown* bag) const;
  /// The representation that the next open would show: the stored choice, which can be to show
  /// none, or else the default one.
  KIVIPrdRepresentation_var RepOnOpen(const KIVBaseUnknown_var& bag);
  /// The steps of SetActiveRep: the first deactivates the other representations, unless several may
  /// be active; the second activates the wanted one.
  void LeaveOtherReps();
  HRESULT Activate(const KIVIPrdRepresentation_var& representation);
  /// Adds an undo record. Call it before and after a change of the representations or their shapes.
  void RecordRepChange();
  void RecordChoiceBehindScene(const KIVUnicodeString& removed);
  /// Makes all instances show what they would show after an open.
  void FollowRepChange();
  /// Call it after representations or shapes were added or removed. Finds the inputs of the update
  /// again, and brings the default representation and all instances up to date.
  void EndRepChange();
  void KeepDefaultRep();
  HRESULT RemoveAllActiveReps();

  // KIVProductExtInSession.cpp

  /// ConnectAndVisualize for this product alone, without its other instances.
  void ConnectAndVisualizeOnElement(KIVNotification* notification, unsigned char redraw);
  void RedrawNodes(KIVNotification* notification);
  void FollowChange(KIVNotification* notification, unsigned char redraw);
  /// Whether the notification tells of a representation that is not active, and so must not be
  /// drawn. That can be a new representation, or one that was chosen in a scene that has ended,
  /// when an undo sends the notification again.
  bool IsOfHiddenRep(KIVNotification* notification);
  /// Connects the product and all below it to the views. `total` is the notification that asks for
  /// this; null for the first connection.
  void ConnectWhole(KIVNotification* total, unsigned char redraw);
  /// Whether the document of the active representation was loaded or closed, or the component got
  /// another part, unnoticed. A product that no window shows is not told of that.
  bool HasMissedAChange();
  void DisconnectWhatWent(KIVNotification* notification);
  void ResetVisualization(KIVNotification* reset, unsigned char redraw);
  void i_GlobalDisconnect(bool forgetActiveReps);
  void ForgetActiveReps();
  /// All active representations of the main bag, also of one with older data.
  KIVListValKIVBaseUnknown_var MainActiveReps();
  /// Show and hide a representation in this product's views, unless the session is in batch mode.
  void _AddVisuRep(const KIVIPrdRepresentation_var& representation, unsigned char redraw);
  void _RemoveVisuRep(const KIVIPrdRepresentation_var& representation, unsigned char redraw);
  /// Make the product's connectors watch their geometry anew, and make them stop.
  void RestartConnectorWatches();
  void StopConnectorWatches();

  // KIVProductExtActiveShape.cpp

  HRESULT SetActiveShapeRepOnElement(const KIVUnicodeString& name, unsigned char redraw,
                                     const KIVRepMode& mode, unsigned char variant,
                                     unsigned char persist);
  /// Call it after the active representations were changed; `before` are the former ones. Hides
  /// these, calls `store`, shows the new ones, and records that for undo. `store` writes the choice
  /// for the next open. An undo needs it between the two: there, the representations of an unloaded
  /// part are found by the stored choice.
  void ShowInstead(const PrdShownShapes& before, unsigned char redraw,
                   const std::function<void()>& store);
  /// The part of ShowInstead that hides the representations of `before`, calls `store` and shows
  /// those of `after`, without an undo record. Without `draws`, the new ones are drawn, and their
  /// shapes loaded, only when a window opens.
  void Exchange(const PrdShownShapes& before, const PrdShownShapes& after, unsigned char redraw,
                const std::function<void()>& store, bool draws = true);
  /// Calls `tell`, which tells subscribers and views of the change. An undo record stands before
  /// and behind it, so that undo and redo, too, restore the active representations before they
  /// tell.
  void TellOfShown(const PrdShownShapes& before, const std::function<void()>& tell);

  // KIVProductExtActivation.cpp

  /// Makes up for changes that nobody has told this product. It is told nothing of its document
  /// while no window shows it, and nothing at all while it is removed.
  void CatchUpOffView();
  /// When the part of a component on view is loaded, the view may still show the picture from the
  /// cache (see PrdShowsPicture). Every question for the active representations calls this first,
  /// which shows the part itself.
  void TurnFromPictureToPart();
  /// Sets m_isChosen. A choice on a copy is also registered with KIVSpecCopies::Note.
  void SetChosen(bool isChosen);
  /// Activates the stored or the default representation, unless shape or product were switched off.
  void InitShapeActivation();
  /// Activates the stored or the default representation, even if shape or product were switched
  /// off. With `atOnce`, also activates shapes that the settings would delay.
  void ReinitShapeActivation(bool atOnce = false);
  /// Activates the representations that the next open would show. `bag` is PrdMainBagToRead.
  void ActivateAsOnOpen(const KIVBaseUnknown_var& bag);
  void RecordShapeStatus(PrdShapeStatus status);
  /// Notes for the open scene, or else for the product, whether the user has hidden some
  /// representations.
  void RecordHiddenLinks(bool hasSome);
  /// Whether the user has hidden some representations. An activated product may then show nothing.
  bool HasHiddenLinks();
  /// Whether the open scene has active representations of its own for this product. Otherwise it
  /// shows those of the product.
  bool HasChoiceOfScene();
  /// What GetShapeActivated will answer once the product has a shape. An undo can bring one back.
  int WantedShapeActivation();
  /// Announce that a representation has joined or left the active ones, and show or hide it.
  void VisualizeRepLink(const KIVIPrdRepresentation_var& representation);
  void UnvisualizeRepLink(const KIVIPrdRepresentation_var& representation);

  /// The representations that are active while no scene holds the product.
  KIVListValKIVBaseUnknown_var m_activeReps;
  KIVPin<KIVBaseUnknown> m_virtualRep;
  KIVPrdReferenceFlag m_referenceFlag : 4 = PrdFlagNotComputed;
  KIVPrdVersionInfo m_version : 3 = KIVPrdVersionUnknown;
  /// The product's own state, not that of a scene.
  PrdShapeStatus m_shapeStatus : 3 = PrdShapeUnset;
  bool m_hasPutOffShapes : 1 = false;        ///< The product's own state, not that of a scene.
  bool m_hasHiddenLinks : 1 = false;         ///< The product's own state, not that of a scene.
  bool m_hasHiddenLinksInScene : 1 = false;  ///< Only valid with HasChoiceOfScene.
  /// The user or a program has chosen for this session what the product shows.
  bool m_isChosen : 1 = false;
  /// The product was removed and is back, or was connected to the views while a scene was open.
  /// CatchUpOffView then looks for shapes that the product should show.
  bool m_mayHaveMissedShapes : 1 = false;
  bool m_isConnected : 1 = false;
  bool m_isActive : 1 = true;
  bool m_forcesCompoundVisualization : 1 = false;
  bool m_isHandled : 1 = false;
  /// Set while the product's own state is read or changed although a scene is open.
  bool m_isBehindScene = false;
};
