/*
 * Reads and rewrites paths as text, and builds the lists of steps that stand for them. The
 * functions that work on text rely on PrdInstanceSteps to find the instance names between the
 * leading steps and whatever follows. The others climb from a product to its context, or ask
 * objects for their step interfaces and append these to a list.
 */
#include "product/paths/PrdPathSteps.h"

#include <algorithm>

#include "platform/techno/KIVTechnoRootExt.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/publications/PrdPublicationPaths.h"

PrdInstanceSteps::PrdInstanceSteps(const KIVUnicodeString& path) {
  KIVToken steps(path);
  for (KIVUnicodeString step; !(step = steps.GetNextToken("!")).IsEmpty();) {
    const std::size_t colon = step.View().find(u':');
    // In "CtorToProd:Product!Components:Pump.1!Bolt.2!Publication:Flange", the first step gives
    // before = 1. Pump.1 and Bolt.2 give count = 2 and names = "Pump.1!Bolt.2!", since a step
    // without a colon counts once an instance came before it. Publication ends the loop.
    if (step.View().starts_with(u"Components:") || (count > 0 && colon == step.View().npos)) {
      ++count;
      names += KIVUnicodeString(step.View().substr(colon + 1)) + "!";
    } else if (count > 0) {
      break;
    } else {
      ++before;
    }
  }
}

KIVUnicodeString PrdWithInstanceStep(KIVUnicodeString path, int level, KIVUnicodeString name) {
  const PrdInstanceSteps instances(path);
  if (name.IsEmpty() || level < 1 || level > instances.count) return {};
  const std::u16string_view text = path.View();
  std::size_t start = 0;
  // Moves to the start of the wanted step. With before = 1 and level = 2 it skips two steps, which
  // the check of level above guarantees to exist.
  for (int i = 1; i < instances.before + level; ++i) start = text.find(u'!', start) + 1;
  const std::size_t end = std::min(text.find(u'!', start), text.size());
  // Keeps a leading "Components:" and replaces only the name behind it.
  start += text.substr(start, end - start).find(u':') + 1;  // 0 for a step without a type
  return KIVUnicodeString(text.substr(0, start)) + name + KIVUnicodeString(text.substr(end));
}

KIVUnicodeString PrdStepsMeantToday(const KIVIProduct_var& from, KIVUnicodeString path,
                                    bool isStored) {
  const KIVUnicodeString publication = "Publication:", last = PrdLastElement(path);
  const bool isPublished = last.View().starts_with(publication.View());
  const KIVUnicodeString names = PrdInstanceSteps(path).names;
  // PrdPathMeantToday gets bare names with a last element. "target" fills that place when the path
  // ends in no publication, so "CtorToProd:Product!Components:Pump.1!" is asked as
  // "Pump.1!target".
  const KIVUnicodeString given =
      names + (isPublished ? last.SubString(publication.GetLengthInChar(), last.GetLengthInChar())
                           : "target");
  KIVUnicodeString meant = PrdPathMeantToday(from, given, isStored), publicName;
  if (meant == given) return path;

  KIVListValKIVUnicodeString* components = nullptr;
  (void)FromStringPathToStrings(meant, publicName, components);
  int level = 0;
  for (const KIVUnicodeString& name : TakeList(components)) {
    // Names are matched by position: the first component replaces the first instance step, and so
    // on.
    path = PrdWithInstanceStep(path, ++level, name);
  }
  if (isPublished) ChangePubNameInOldPath(path, publicName, meant, /*typed=*/1);
  return isPublished ? meant : path;
}

PrdPathReach PrdReachOfNames(const KIVUnicodeString& path, const KIVTechnoSteps& steps) {
  for (const KIVIProduct_var start : steps) {
    // The names come from the text, not from the steps, so instances that could not be followed
    // are included.
    if (start) return PrdPathReach::Of(start, PrdInstanceSteps(path).names + "target");
  }
  return {};
}

HRESULT PrdInstancesBetween(const KIVIProduct_var& context, const KIVIProduct_var& target,
                            KIVListValKIVBaseUnknown_var& instances) {
  const auto climb = [&](const auto& isStart) {
    instances.RemoveAll();
    KIVIProduct_var above = target;
    // Inserting at the front turns the climb into an order from top to bottom. For a target C in B
    // in the context A, the list is B, C. The start itself is left out.
    for (; above && !isStart(above); above = above->GetFatherProduct()) instances.Insert(1, above);
    return above != nullptr;
  };
  if (!context || climb([&](const KIVIProduct_var& above) { return above == context; }))
    return S_OK;
  const KIVIProduct_var reference = context->GetReferenceProduct();
  // The second climb accepts another instance of the same reference product as the start. It
  // clears what the first climb collected.
  const bool isBelow = reference && climb([&](const KIVIProduct_var& above) {
                         return above->GetReferenceProduct() == reference;
                       });
  return isBelow ? S_OK : E_FAIL;
}

HRESULT PrdAppendNamedStep(KIVITechnoLinkable* from, const KIVUnicodeString& name, const GUID& iid,
                           KIVListPtrKIVITechnoLinkable& steps) {
  KIVBaseUnknown_var found;
  const HRESULT result = from->GetNamedObject(name.ConvertToWChar(), iid, &found.Out());
  return FAILED(result) ? result : PrdAppendStep(found, iid, steps);
}

HRESULT PrdAppendStep(const KIVBaseUnknown* object, const GUID& iid,
                      KIVListPtrKIVITechnoLinkable& steps) {
  KIVITechnoLinkable_var step = KIVTechnoRootExt::GetStep(object, iid);
  if (!step) return E_NOINTERFACE;
  // Detach passes the reference on to the list, otherwise `step` would release it here.
  steps.Append(step.Detach());
  return S_OK;
}

HRESULT PrdAppendInstanceSteps(const KIVListValKIVBaseUnknown_var& instances, int count,
                               const GUID& instanceStep, const GUID& lastStep,
                               KIVListPtrKIVITechnoLinkable& steps) {
  // With count = 3 and two different kinds, levels 1 and 2 get instanceStep and level 3 gets
  // lastStep. With equal kinds only levels 1 and 2 are appended.
  const int lookedUp = lastStep == instanceStep ? count - 1 : count;
  for (int level = 1; level <= lookedUp; ++level) {
    const GUID& step = level < count ? instanceStep : lastStep;
    if (const HRESULT result = PrdAppendStep(instances[level], step, steps); FAILED(result)) {
      // Steps appended before the failure stay in the list, so the caller has to release them in
      // this case too.
      return result;
    }
  }
  return S_OK;
}

KIVListValKIVBaseUnknown_var PrdListPathShapes(const KIVIPrdRepresentation_var& representation) {
  KIVListValKIVBaseUnknown_var* shapes = nullptr;
  if (representation) (void)representation->ListObjects(shapes, CLSID_KIVBaseUnknown);
  return TakeList(shapes);
}

KIVILinkableObject_var PrdShapeIdentified(const KIVListValKIVBaseUnknown_var& shapes,
                                          const KIVUnicodeString& identifier) {
  for (const KIVILinkableObject_var shape : shapes) {
    KIVUnicodeString own;
    // A shape whose UUID cannot be had is passed over, whatever `own` contains.
    if (SUCCEEDED(KIVPrdTechnoLinks::GetShapeUUID(shape, own)) && own == identifier) return shape;
  }
  return nullptr;
}
