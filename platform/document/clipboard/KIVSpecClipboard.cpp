#include "platform/document/clipboard/KIVSpecClipboard.h"

#include <unordered_set>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVClipboardInternals.h"
#include "platform/document/clipboard/KIVICCPUpgradeCSO.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVISelectionPaths.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVObject.h"

using namespace kiv_clipboard;

namespace {

struct Clipboard {
  KIVDocument_var document;  // Made at the first copy.
  std::unordered_map<const KIVFormat*, KIVIContainer_var> contents;
};

struct Paths {
  const KIVISelectionPaths_var services = KIVInstantiate<KIVISelectionPaths>("KIVSelectionPaths");
};

KIVDocument& MakeClipboardDocument() {
  KIVDocumentTable& table = KIVDocumentTable::Get();
  KIVDocument& document = table.Make("KIVSpecClip", KIVDocId::MakeUnnamed("KIVSpecClip"));
  KIVDocumentState& state = document.State();
  state.isWanted = true;
  table.Enter(document);
  state.stage = KIVDocumentState::Stage::Open;
  return document;
}

/// Runs a command as a transaction. The message `key` tells why nothing was done, unless somebody
/// else has told it.
HRESULT RunCommand(KIVCCPType type, const char* key, const std::function<HRESULT()>& command) {
  const KIVCCPTypeScope action(KIVCCP_Actor::GetCCPType() | type);
  HRESULT result = S_OK;
  const auto work = [&] { result = command(); };
  KIVApplication* const application = KIVApplication::MainApplication();
  return KIVWithOwnReason(
      [&] {
        const HRESULT outcome =
            application ? application->Transaction(work) : kiv_document::Guarded(work);
        return FAILED(outcome) ? outcome : result;
      },
      [&](HRESULT code) {
        const auto reason = KIVNew<KIVInputError>(key, "KIVSpecClipboard");
        return KIVError::KIVSetLastError(reason, nullptr, code);
      });
}

/// The container of a selected feature or path; empty for anything else.
KIVIContainer_var ContainerOf(KIVBaseUnknown* selected) {
  const KIVISpecObject_var feature = LeafOf(selected);
  return feature && !feature->IsNull() ? feature->GetFeatContainer() : nullptr;
}

/// For a feature, the path that a click in the tree would select; anything else as it is.
KIVBaseUnknown_var PathTo(const KIVBaseUnknown_var& selected) {
  const KIVISelectionPaths_var& paths = KIVSessionState<Paths>().services;
  return paths && KIVISpecObject_var(selected) ? paths->MakePath(selected) : selected;
}

/// Copies the selection into the clipboard, in each format that fits. `copied`, unless null, gets
/// the objects that the clipboard then holds in some format.
HRESULT CopySelection(Objects selection, Objects* copied) {
  const auto first = std::ranges::find_if(selection, [](auto& one) { return !!ContainerOf(one); });
  if (first == selection.end()) return E_FAIL;
  const KIVICutAndPastable_var source(ContainerOf(*first));
  if (!source) return E_FAIL;
  if (const KIVICCPUpgradeCSO_var upgrade = source) {
    // A path names one occurrence of a feature. The feature alone might be taken for all its
    // occurrences.
    for (KIVBaseUnknown_var& selected : selection) selected = PathTo(selected);
    Objects upgraded;
    if (SUCCEEDED(upgrade->UpgradeSelection(selection, upgraded)) && !upgraded.IsEmpty()) {
      selection = std::move(upgraded);
    }
  }

  // The source may be gone by the time of the paste, so the copies for all formats are made now.
  // Formats that a container of this type cannot paste are left out.
  KIVListPtrKIVFormat formats;
  KIVListPtrKIVFormat::Intersection(source->ListExtractFormats(), source->ListPasteFormats(),
                                    formats);
  std::vector<std::pair<const KIVFormat*, Objects>> boundaries;
  try {
    for (const KIVFormat* const format : formats) {
      Objects boundary;
      if (source->BoundaryExtract(boundary, &selection, format) != 0 && !boundary.IsEmpty()) {
        boundaries.emplace_back(format, std::move(boundary));
      }
    }
    if (boundaries.empty()) return E_FAIL;

    KIVOpenClipboard();
    for (auto& [format, boundary] : boundaries) {
      source->Extract(boundary, format);
      if (copied) copied->Append(boundary);
    }
  } catch (...) {
    // Empties the clipboard, since half a copy must not be pasted. The former content can't be kept
    // either: to paste it, adapters may need notes that they have replaced during this copy.
    if (!boundaries.empty()) KIVOpenClipboard();
    throw;
  }
  return S_OK;
}

/// The selected objects that were copied, themselves or with a father.
Objects KeepCopied(const Objects& selection, const Objects& copied) {
  const std::unordered_set<KIVBaseUnknown_var> held(copied.begin(), copied.end());
  Objects kept;
  for (const KIVBaseUnknown_var& selected : selection) {
    KIVISpecObject_var feature = LeafOf(selected);
    while (feature && !held.contains(feature)) feature = feature->GetFather();
    if (feature) kept.Append(selected);
  }
  return kept;
}

HRESULT DeleteSelection(const Objects& selection) {
  std::vector<std::pair<KIVICutAndPastable_var, Objects>> byContainer;
  for (const KIVBaseUnknown_var& selected : selection) {
    const KIVICutAndPastable_var container(ContainerOf(selected));
    if (!container) continue;
    auto group =
        std::ranges::find_if(byContainer, [&](auto& one) { return one.first == container; });
    if (group == byContainer.end()) group = byContainer.insert(group, {container, {}});
    group->second.Append(selected);
  }

  int removed = 0;
  for (const auto& [container, objects] : byContainer) {
    const KIVListPtrKIVFormat formats = container->ListRemoveFormats();
    Objects boundary;
    if (!formats.IsEmpty() && container->BoundaryRemove(boundary, &objects, formats[1]) != 0) {
      removed += container->Remove(boundary, formats[1]);
    }
  }
  if (removed == 0) return E_FAIL;
  const bool isDone = std::ranges::all_of(selection, [](const auto& selected) {
    const KIVISpecObject_var feature = LeafOf(selected);
    return !feature || feature->IsNull();
  });
  return isDone ? S_OK : S_FALSE;
}

/// What the adapters get as the targets of a paste: a path, as after a click in the tree, because
/// they check whether a paste is allowed only when its target is a path. A root container stands
/// for its root product.
Objects TargetsFor(KIVBaseUnknown* target) {
  KIVISpecObject_var feature(target);
  if (const KIVContainer_var container = target) {
    const KIVDocumentState& state = container->GetDocument()->State();
    if (state.type.content != KIVDocumentType::Content::Product ||
        container != state.RootContainer()) {
      return {};
    }
    const std::unique_ptr<Objects> roots(KIVIDocRoots_var(&state.document)->GiveDocRoots());
    if (!roots) return {};
    feature = (*roots)[1];
  }
  return {feature ? PathTo(feature) : KIVBaseUnknown_var(target)};
}

HRESULT PasteInto(KIVBaseUnknown* target, const char* formatName, Objects& pasted) {
  KIVIContainer_var container(target);
  if (!container) container = ContainerOf(target);
  const KIVICutAndPastable_var receiver(container);
  if (!receiver || receiver->IsNull()) return E_FAIL;

  const bool isAny = !formatName || !*formatName;
  const auto& contents = KIVSessionState<Clipboard>().contents;
  for (const KIVFormat* const format : receiver->ListPasteFormats()) {
    const auto content = contents.find(format);
    if (content == contents.end() || (!isAny && !format->IsNamed(formatName))) continue;
    Objects objects;
    if (KIVICutAndPastable_var(content->second)->BoundaryExtract(objects, nullptr, format) == 0) {
      continue;
    }
    Objects targets = TargetsFor(target);
    pasted = receiver->Paste(objects, targets.IsEmpty() ? nullptr : &targets, format);
    return pasted.IsEmpty() ? E_FAIL : S_OK;
  }
  return E_FAIL;
}

}  // namespace

namespace kiv_clipboard {

KIVIContainer_var AddContainer(const char* lateType, const KIVFormat& format) {
  Clipboard& clipboard = KIVSessionState<Clipboard>();
  if (!clipboard.document || clipboard.document->IsNull()) {
    clipboard.document = &MakeClipboardDocument();
  }
  return clipboard.contents[&format] =
             &clipboard.document->State().AddContainer({lateType, lateType, "KIVFeatCont"}, false);
}

KIVBaseUnknown_var LeafOf(KIVBaseUnknown* selected) {
  const KIVISelectionPaths_var& paths = KIVSessionState<Paths>().services;
  return paths && selected ? paths->GetLeaf(selected) : KIVBaseUnknown_var(selected);
}

}  // namespace kiv_clipboard

HRESULT KIVSpecClipboard::Copy(const Objects& selection) {
  return RunCommand(KIVCCPCopy, "ClipboardERR_2",
                    [&] { return CopySelection(selection, nullptr); });
}

HRESULT KIVSpecClipboard::Paste(KIVBaseUnknown* target, const char* format, Objects& pasted) {
  pasted.RemoveAll();
  return RunCommand(KIVCCPPaste, "ClipboardERR_1",
                    [&] { return PasteInto(target, format, pasted); });
}

HRESULT KIVSpecClipboard::Cut(const Objects& selection) {
  return RunCommand(KIVCCPCut, "ClipboardERR_3", [&] {
    Objects copied;
    const HRESULT result = CopySelection(selection, &copied);
    if (FAILED(result)) return result;
    const Objects kept = KeepCopied(selection, copied);
    const HRESULT deleted = DeleteSelection(kept);
    return deleted == S_OK && kept.Size() < selection.Size() ? S_FALSE : deleted;
  });
}

HRESULT KIVSpecClipboard::Delete(const Objects& selection) {
  return RunCommand(KIVCCPDelete, "ClipboardERR_3", [&] { return DeleteSelection(selection); });
}

void KIVOpenClipboard() {
  Clipboard& clipboard = KIVSessionState<Clipboard>();
  clipboard.contents.clear();
  if (const KIVDocument_var old = std::move(clipboard.document)) {
    KIVDocumentTable::Get().CloseByForce(*old);
  }
}

void KIVCloseClipboard() {}

int KIVSpecIsClipSource(KIVIContainer* container) {
  const KIVContainer_var own(container);
  return own && own->GetDocument() && own->GetDocument()->State().IsClipboard();
}

int KIVSpecWithoutCCPBreakLink() { return 0; }
