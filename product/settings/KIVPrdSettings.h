#pragma once

#include "platform/representation/KIVIPrdRepresentation.h"
#include "product/interfaces/KIVPrdForward.h"

/// The user's options, as the module reads them. Each call reads its repository anew, and an absent
/// setting gives a built-in default. The order of the tree is in KIVPrdSettingsTreeOrder.cpp, all
/// else in KIVPrdSettings.cpp.
class KIVPrdSettings {
 public:
  /// Whether the tree shows these nodes below a product.
  static unsigned char ConstraintsNode();
  static unsigned char ParametersNode();
  static unsigned char RelationsNode();

  static unsigned char LowLight();
  static unsigned char ModelInBOM();
  static unsigned char ProductsNode();
  static unsigned char UnsetInstDesc();
  static unsigned char PersistencyMode();

  /// Whether tree nodes have their default text, and no customized one: in general, and for a
  /// loaded instance, an unloaded instance and a reference.
  static unsigned char DefaultDisplay();
  static unsigned char Get_InstRefLoadDisplay();
  static unsigned char Get_InstRefUnloadDisplay();
  static unsigned char Get_PrdRefDisplay();

  /// Whether shapes stay inactive when a document opens: by the user's option, or because
  /// ForceNoDefaultShapesOnOpen was called.
  static unsigned char NoDefaultShapesOnOpen();

  static unsigned char PersistencySettingsWarningDisplay();
  static unsigned char StructureExposed();
  static unsigned char AutomaticExpand();
  static unsigned char GetForceNoDefaultShapesOnOpen();
  static int ReframeMode();

  /// Whether the user types the part number of a new product. Modes 0 and 1 read the user's option.
  /// When none is stored, mode 0 answers no, and mode 1 answers yes while KIVRecord records or
  /// replays the session. Any other mode answers no.
  static unsigned char ManualInput(int mode);

  /// Activation mode of the shape cache: 0 off, -1 when there is no cache setting.
  static int IsCacheOn();

  /// The customized node texts, unparsed (see KIVPrdSettingsServices); empty by default.
  static void GetCustomizedFormat(KIVUnicodeString& format);
  static void Get_InstRefLoadFormat(KIVUnicodeString& format);
  static void Get_InstRefUnloadFormat(KIVUnicodeString& format);
  static void Get_PrdRefFormat(KIVUnicodeString& format);

  /// Late type of the object that GetVisualizationMode makes.
  static void GetVisuModeType(KIVUnicodeString& lateType);

  /// The object that makes and finds the visualization files of the cache. It is made at the first
  /// call with the cache on; empty before.
  static KIVIPrdVisualizationMode_var GetVisualizationMode();

  static KIVIManageProgressBar_var GetProgressBar();

  /// Takes over the progress bar and leaves the caller's handle empty.
  static void SetProgressBar(KIVIManageProgressBar_var& bar);

  static void ForceNoDefaultShapesOnOpen(unsigned char on);

  // Order of the tree

  /// With 1, the next question about the order builds it again from the registered providers and
  /// the user's choice.
  static void ChangeOrder(unsigned char changed);
  static unsigned char OrderHasChanged();

  /// How the tree shows the nodes of a provider: 0 hidden, 1 shown, 2 always shown, 3 when neither
  /// the user nor the default order names the provider. `state` stays as it was for an unknown
  /// provider.
  static void GetActivationState(const KIVString& provider, int& state);

  /// Class names of the navigation providers in the order shown, each with its state. Both
  /// lists are empty while fewer than seven providers are registered.
  static void GetCustomizedOrder(KIVListValKIVString& names, KIVRawCollint& states);

  /// The position of a provider in the order of the tree, from 1; 0 for an unknown one.
  static int GetPlaceInOrder(const KIVString& provider);

  /// A number that grows with each change of the order, so that callers notice the change. The
  /// first order has 1.
  static int GetOrderStamp();

 private:
  /// Whether older options show these nodes. The order of the tree has replaced these options.
  static bool ConstraintsOption();
  static bool ParametersOption();
  static bool RelationsOption();

  /// Builds the order from the registered providers and the user's choice, and stores it.
  static void SetCustomizedOrder();
  static void SetDefaultOrder();
  static void SetListsInTreeCustomizedSetting();

  /// Appends the order of the tree that the user has stored: the names of the node providers, and
  /// for each whether it is shown. E_FAIL when fewer than the seven default providers are stored.
  static HRESULT GetListsOfTreeCustomizedSetting(KIVListValKIVString& names, KIVRawCollint& states,
                                                 int& count);
};

/// The mode that SwapShape uses when none is given: visualization while the shape cache is on,
/// otherwise design.
repMode KIVIPrdRepresentation_dftRepMode();
