/*
 * Builds the text of a product's tree node. PrdNodeText picks one of three Display records,
 * depending on whether the product is a reference and whether its own reference can be reached,
 * and then uses either the standard text or the user's format. A format arrives as two parallel
 * lists, items and kinds, which GetDisplay walks in order to join fixed text with property values.
 * The lookups answer missing data with empty text instead of an error, and the callers choose what
 * to show in its place.
 */
#include "product/tree/PrdNodeText.h"

#include <optional>

#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIValue.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "product/interfaces/KIVIPrdCachedValues.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdProperties.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/KIVPrdSettingsServices.h"

namespace {

KIVUnicodeString GetShortReferencePath(const KIVISpecObject_var& product) {
  KIVISpecObject_var top;
  unsigned char isReference = 0;
  KIVIDocId_var document;
  KIVUnicodeString path;
  // The second call needs both results of the first, and the && keeps it from running when the
  // first fails. A failure in either leaves the path empty.
  if (SUCCEEDED(KIVPrdGetRefOrFirstInst(product, top.Out(), isReference)) &&
      SUCCEEDED(KIVPrdGetDocIdFromRefOrFirstInst(top, isReference, document.Out()))) {
    (void)KIVPrdGetShortRefPathFromDocId(document, path);
  }
  return path;
}

// The standard texts

KIVUnicodeString GetDisplayForPrdRef(const KIVIProduct_var& product) {
  return product->GetPartNumber();
}

KIVUnicodeString GetDisplayForInstRefLoad(const KIVIProduct_var& product) {
  // The preset makes a failed query count as not being in a scene.
  unsigned char inScene = 0;
  (void)KIVPrdPrivateServices::ProductIsInAScene(product, inScene);
  // An instance of a root product in a scene is shown as "Pump" instead of "Pump (Pump.1)".
  if (inScene && KIVPrdIsItARootProduct(KIVISpecObject_var(product)->GetReference())) {
    return product->GetPartNumber();
  }
  return product->GetPartNumber() + " (" + PrdInstanceNameOf(product) + ")";
}

KIVUnicodeString GetDisplayForInstRefUnload(const KIVIProduct_var& product) {
  KIVIValue_var partNumber;
  if (const KIVIPrdCachedValues_var cache = product) {
    (void)cache->GetItem("PartNumber", partNumber, nullptr);
  }
  KIVUnicodeString origin = partNumber ? partNumber->AsString() : "";
  // Covers a product without a cache, a cache without the item, and an item whose text is empty.
  if (origin.IsEmpty()) origin = GetShortReferencePath(product);
  return PrdInstanceNameOf(product) + " [" + origin + "]";
}

// The user's formats

bool IsShapeAttribute(const KIVUnicodeString& name) {
  return name == "ShapeName" || name == "ShapeEnvironment" || name == "ShapeSource" ||
         name == "ShortDescription";
}

/// The text for the active representation; empty when there is none.
KIVUnicodeString GetDisplayForShapeAttibutes(const KIVIProduct_var& product,
                                             const KIVUnicodeString& name) {
  KIVProductExtCalls_var(product)->SettleShapes();
  const KIVIPrdRepresentation_var active = PrdActiveRepOf(product);
  if (!active) return {};
  // Answered before the document is looked up, so a representation without a document still shows
  // its name.
  if (name == "ShapeName") return active->GetName();

  const KIVIPrsRep_var stored(active);
  // Only the first document of the representation counts.
  const KIVIDocId_var document = PrdFirstOf(TakeList(stored ? stored->ListDocIds() : nullptr));
  KIVIDocEnvironment* const environment = document ? document->GetDocEnvironment() : nullptr;
  if (!environment) return {};
  if (name == "ShapeEnvironment") return environment->GetImpl()->IsA();

  KIVUnicodeString source, folder, file;
  // For files the path comes from the document's identifier; other environments are asked for the
  // location, and a failure there gives empty text.
  if (environment->GetName() == "File") {
    source = KIVGetPrintablePath(document->GetIdentifier());
  } else if (FAILED(environment->GetLocation(document, source))) {
    return {};
  }
  if (name == "ShapeSource") return source;
  // Of the four names in IsShapeAttribute only ShortDescription gets this far. It is the source
  // without its folder.
  KIVSplitPath(source, folder, file);
  return file;
}

std::optional<KIVUnicodeString> ReadLocalProperty(const KIVIPrdProperties_var& product,
                                                  const KIVUnicodeString& name) {
  // No value sends ReadProperty on to its other lookups. A successful read of an empty text is a
  // value, and it ends the search there.
  if (!product || !KIVIsEnvSetOnce("PS_Node_Customization_Local")) return {};
  const PrdTextProperty* const property = PrdFindTextProperty(name);
  KIVUnicodeString text;
  HRESULT result = E_FAIL;
  if (name == "Name") result = product->GetInstanceName(text);
  // Runs after the test for "Name", so the text and result of a property from the table win. A
  // name that neither line knows keeps E_FAIL.
  if (property) result = property->Read(product, text);
  return SUCCEEDED(result) ? std::optional(text) : std::nullopt;
}

/// The text of a property; empty when the product has no such property.
KIVUnicodeString ReadProperty(const KIVIProduct_var& product, const KIVUnicodeString& name) {
  if (const auto local = ReadLocalProperty(product, name)) return *local;
  if (name == "Name") return PrdInstanceNameOf(product);  // not an attribute of any knowledge type
  const KIVIInstance_var instance(product);
  const KIVIValue_var value = instance ? instance->GetValue(name) : nullptr;
  return value ? value->AsString() : "";
}

KIVUnicodeString GetDisplay(const KIVIProduct_var& product, const KIVListValKIVUnicodeString& items,
                            const KIVRawCollint& kinds, bool isUnresolved) {
  KIVUnicodeString text;
  bool isReplaced = false;  // the alternative before this property has a value
  for (int i = 1; i <= items.Size(); ++i) {
    const KIVUnicodeString& item = items[i];
    // Both lists use the same index from 1, so the parser has to deliver one kind for each item.
    if (kinds[i] == PrdFormatText) {
      text += item;
    } else if (item == "ShortReferencePath") {
      text += GetShortReferencePath(product);
    } else if (IsShapeAttribute(item)) {
      text += GetDisplayForShapeAttibutes(product, item);
    } else if (const KIVUnicodeString value = ReadProperty(product, item);
               value.IsEmpty() && isUnresolved) {
      // Only for an unresolved product: a missing part number gives way to the file path, and
      // another missing property shows as "[?]". With a loaded reference, an empty value goes to
      // the last branch and adds nothing.
      text += item == "PartNumber" ? GetShortReferencePath(product) : "[?]";
    } else {
      // Take PartNumber of kind PrdFormatAlternative, followed by Name. With the part number
      // "Pump", the text gets "Pump", isReplaced becomes true and Name is skipped. With an empty
      // part number, isReplaced stays false and Name is added. Fixed text between the two is added
      // in both cases and does not change the flag.
      if (!isReplaced) text += value;
      isReplaced = kinds[i] == PrdFormatAlternative && !value.IsEmpty();
    }
  }
  return text;
}

/// How one kind of product is shown.
struct Display {
  // Gives the text when isStandard answers nonzero or the user's format is empty.
  KIVUnicodeString (*standard)(const KIVIProduct_var&);
  unsigned char (*isStandard)();
  // PrdNodeText only tests this raw format for emptiness; the text itself is built from the lists
  // of parseFormat.
  void (*readFormat)(KIVUnicodeString&);
  HRESULT (*parseFormat)(KIVListValKIVUnicodeString&, KIVRawCollint&);
};

constexpr Display kReference{GetDisplayForPrdRef, KIVPrdSettings::Get_PrdRefDisplay,
                             KIVPrdSettings::Get_PrdRefFormat,
                             KIVPrdSettingsServices::GetListsDisplayFormatForPrdRef};
constexpr Display kLoaded{GetDisplayForInstRefLoad, KIVPrdSettings::Get_InstRefLoadDisplay,
                          KIVPrdSettings::Get_InstRefLoadFormat,
                          KIVPrdSettingsServices::GetListsDisplayFormatForInstRefLoad};
constexpr Display kUnloaded{GetDisplayForInstRefUnload, KIVPrdSettings::Get_InstRefUnloadDisplay,
                            KIVPrdSettings::Get_InstRefUnloadFormat,
                            KIVPrdSettingsServices::GetListsDisplayFormatForInstRefUnload};

}  // namespace

KIVUnicodeString PrdNodeText(const KIVIProduct_var& product) {
  // The product must not be null, as it is used here without a test.
  const bool isUnresolved = !product->GetReferenceProduct();
  // IsReference is asked first, so a reference uses kReference whatever isUnresolved says.
  const Display& display = SUCCEEDED(product->IsReference()) ? kReference
                           : isUnresolved                    ? kUnloaded
                                                             : kLoaded;
  KIVUnicodeString format;
  // The format stays empty when the standard display is chosen, so the next line handles that
  // choice and an empty user format alike.
  if (!display.isStandard()) display.readFormat(format);
  if (format.IsEmpty()) return display.standard(product);

  KIVListValKIVUnicodeString items;
  KIVRawCollint kinds;
  (void)display.parseFormat(items, kinds);
  return GetDisplay(product, items, kinds, isUnresolved);
}
