#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;

/// Links between documents, and the checks that precede an insertion or a replacement.
class KIVPrdDocServices {
 public:
  // Links between documents (KIVPrdDocServices.cpp).

  /// Call it when `pointing` uses the root product of `pointed`. From then on the two documents are
  /// undone together, and share providers and part numbers. When part numbers clash, this fails,
  /// but the link exists. Does nothing for equal documents; E_FAIL for a null `pointing`.
  static HRESULT AddProductLink(KIVDocument* pointing, KIVDocument* pointed,
                                unsigned char recordUndo);
  static HRESULT RemoveProductLink(KIVDocument* pointing, KIVDocument* pointed,
                                   unsigned char recordUndo);

  /// Does what AddProductLink does, when `pointing` uses the document `pointed` as a shape.
  static HRESULT AddSaveShapeLink(KIVDocument* pointing, KIVDocument* pointed,
                                  unsigned char recordUndo);
  static HRESULT RemoveSaveShapeLink(KIVDocument* pointing, KIVDocument* pointed,
                                     unsigned char recordUndo);

  /// Adds the product link when `pointing` uses the root product of `pointed`, and removes it when
  /// not. Makes no undo record. S_FALSE when `pointed` has no root product; a failure when their
  /// part numbers clash.
  static HRESULT ProductLinkVerify(KIVDocument* pointing, KIVDocument* pointed);

  /// S_OK when `pointing` holds an instance of the root of `pointed`.
  static HRESULT IsDocUsedAsProduct(KIVDocument* pointing, KIVDocument* pointed);

  /// Reports part numbers that occur twice in this document or in a document above it. E_FAIL when
  /// there are any.
  static HRESULT CheckAndReportPartNumberConflicts(KIVDocument* document);

  /// Where undo across editors is switched off, separates the undo of the two documents and leaves
  /// a warning pending.
  static HRESULT HandleUndoLink(KIVDocument* pointing, KIVDocument* pointed);

  /// Whether "PS_DisableMultiEditorUndo" is set; read once.
  static unsigned char IsDisableMultiEditorUndoActive();

  // Checks (PrdInsertionRules.cpp). A refusal is a failure, mostly with a pending error.

  /// Whether the product may become a component of the father. `sameDocument` is 1 when a component
  /// is being loaded, 0 when the user adds or pastes one.
  static HRESULT IsInsertPossible(KIVIProduct* father, KIVIProduct* product,
                                  unsigned char sameDocument);
  static HRESULT IsInsertPossible(KIVDocument* receiving, KIVDocument* inserted,
                                  unsigned char sameDocument, KIVIProduct* father);

  /// Does what IsInsertPossible does, but compares no part numbers. For callers that settle
  /// conflicts of part numbers themselves.
  static HRESULT IsInsertPossibleForNewPNConflictPanel(KIVIProduct* father, KIVIProduct* product,
                                                       unsigned char sameDocument);
  static HRESULT IsInsertPossibleForNewPNConflictPanel(KIVDocument* receiving,
                                                       KIVDocument* inserted,
                                                       unsigned char sameDocument);

  /// Refuses an insertion after which the assembly could not be saved where it is stored.
  static HRESULT IsInsertPossibleForSafeSave(KIVIProduct* father, KIVIProduct* product,
                                             unsigned char unused);
  static HRESULT IsInsertPossibleForSafeSave(KIVDocument* receiving, KIVDocument* inserted,
                                             unsigned char unused);

  static HRESULT IsReplacePossibleForSafeSave(KIVIProduct* product);

  /// Whether anything may be inserted under the product.
  static HRESULT IsInsertAvailableInContext(KIVIProduct* product);
};
