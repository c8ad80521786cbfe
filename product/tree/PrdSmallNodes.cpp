// The nodes of representations, connections, constraints, disciplines and broken features.

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/KIVFiles.h"
#include "platform/tree/KIVRedrawObject.h"
#include "product/interfaces/KIVIPrdNavigateInterfaces.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/tree/PrdChildrenCollector.h"
#include "product/tree/PrdNodes.h"

/// A representation in the tree, with its shapes as children, unless they are shown beside it.
class KIVEPrsRepNavig final : public KIVINavigateObject {
  KIV_CLASS(KIVEPrsRepNavig)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    auto* const texts = new KIVListValKIVUnicodeString;
    if (const KIVIPrdRepresentation_var representation = this) {
      // If the object does not answer the interface, the list stays empty, but it is still a list
      // and not null.
      texts->Append(representation->GetName());
    }
    return texts;
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    const KIVIPrdRepresentation_var representation(this);
    if (!representation || KIVPrdDevelFlags::PS_ShowRepNodes()) return nullptr;
    // Listing the shapes must not load their documents, so it covers both the query and the search
    // for root objects below.
    const KIVNoLoadScope noLoad;
    KIVListValKIVBaseUnknown_var* shapes = nullptr;
    (void)representation->ListObjects(shapes, IID_KIVINavigateObject);
    // Runs from the end because removing an entry moves the later ones down. If position 2 of 3 is
    // removed, the old third entry was already visited; a forward loop would step over it.
    for (int position = shapes ? shapes->Size() : 0; position >= 1; --position) {
      // A reference into the list, so the assignment below replaces the entry itself.
      KIVBaseUnknown_var& shape = (*shapes)[position];
      // An entry that is a document is replaced by its root object. If that gives null, the next
      // line takes the entry out, so that the tree gets no null child.
      if (KIVIDocRoots_var document = shape) shape = PrdGiveDocRootObject(document);
      if (!shape) shapes->RemovePosition(position);
    }
    // The caller takes over the list. It can be empty if each entry was removed, and null if
    // ListObjects made none.
    return shapes;
  }
};

KIV_DEFINE_CLASS(KIVEPrsRepNavig, KIVBaseUnknown, KIVCodeExtension, "PRDREP")
KIV_TIE(KIVINavigateObject, KIVEPrsRepNavig)

class KIVPrdConnectionNavigation final : public KIVINavigateObject {
  KIV_CLASS(KIVPrdConnectionNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{KIVIAlias_var(this)->GetAlias()};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    // The collector gathers the children for this object, and TakeChildren then hands the finished
    // list to the caller. The registry is the one source asked here, so a connection shows what
    // providers contribute.
    PrdChildrenCollector collector(GetImpl());
    collector.AskRegistry(PrdChildrenCollector::kAsRegistered);
    return collector.TakeChildren();
  }
};

KIV_DEFINE_CLASS(KIVPrdConnectionNavigation, KIVBaseUnknown, KIVCodeExtension, "PRDCONNECTION")
KIV_TIE(KIVINavigateObject, KIVPrdConnectionNavigation)

/// A connection can have an extension feature of an application, such as a constraint, which the
/// tree shows. This class redraws that feature together with the nodes of the connection.
class KIVPrdConnectionRedraw final : public KIVRedrawObject {
  KIV_CLASS(KIVPrdConnectionRedraw)

 public:
  void Redraw() override {
    // The connection's own nodes come first, then the same request goes to the extension. The
    // other overrides keep this order.
    KIVRedrawObject::Redraw();
    HandOn(&KIVIRedrawEvent::Redraw);
  }

  void RedrawChildren() override {
    KIVRedrawObject::RedrawChildren();
    HandOn(&KIVIRedrawEvent::RedrawChildren);
  }

  void Refresh() override {
    KIVRedrawObject::Refresh();
    HandOn(&KIVIRedrawEvent::Refresh);
  }

  void RefreshState() override {
    KIVRedrawObject::RefreshState();
    HandOn(&KIVIRedrawEvent::RefreshState);
  }

  void RefreshAll() override {
    KIVRedrawObject::Refresh();
    HandOn(&KIVIRedrawEvent::RefreshAll);
  }

 private:
  // Takes the request as a pointer to a member function, so that one search for the extension
  // serves all five overrides.
  void HandOn(void (KIVIRedrawEvent::*request)()) {
    // Stays null if the connection has no extension that answers KIVIRedrawEvent, and then nothing
    // is handed on.
    KIVIRedrawEvent_var extension;
    (void)KIVIExtendable_var(this)->QueryTopExtension(IID_KIVIRedrawEvent, extension.OutVoid());
    if (extension) (extension.Get()->*request)();
  }
};

// Bound to two type names, so that features of either type are redrawn this way.
KIV_DEFINE_CLASS(KIVPrdConnectionRedraw, KIVRedrawObject, KIVCodeExtension, "PRDCONNECTION",
                 "CONNECTION")
KIV_TIE(KIVIRedrawEvent, KIVPrdConnectionRedraw)

class KIVAsmNavigConstraintMethod final : public KIVNodeExtension {
  KIV_CLASS(KIVAsmNavigConstraintMethod)

 public:
  void UpdateElem(KIVNavigInstance*) override {
    const KIVIGraphNode_var node(this);
    // The helper tests for null itself; the call to SetIcon below needs its own test.
    PrdClearActiveMark(node);
    if (node) node->SetIcon("I_Constraint");
  }
};

KIV_DEFINE_CLASS(KIVAsmNavigConstraintMethod, KIVNodeExtension, KIVDataExtension,
                 "KIVNavigConstraint_node")
KIV_TIE(KIVINavigModify, KIVAsmNavigConstraintMethod)

class KIVPrdDisciplineNavigation final : public KIVIAsmNavigateStruct {
  KIV_CLASS(KIVPrdDisciplineNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    // The text is fixed and does not come from the message catalog, unlike that of the grouping
    // nodes.
    return new KIVListValKIVUnicodeString{"CONNECTIONS"};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }
};

KIV_DEFINE_CLASS(KIVPrdDisciplineNavigation, KIVBaseUnknown, KIVCodeExtension, "ASMDISCIPLINE")
KIV_TIE(KIVIAsmNavigateStruct, KIVPrdDisciplineNavigation)

/// A feature whose definition is not loaded. The tree shows its name and its file.
class KIVNavigBroken final : public KIVIAsmNavigateStruct {
  KIV_CLASS(KIVNavigBroken)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    const KIVISpecObject_var feature(this);
    KIVUnicodeString folder, file;
    // The split gives two parts, but the folder is dropped to keep the text short. A feature
    // "Weld" whose file part is "Line.feat" is shown as "Weld [Line.feat]".
    KIVSplitPath(KIVPrdReferencePath(feature), folder, file);
    return new KIVListValKIVUnicodeString{feature->GetName() + " [" + file + "]"};
  }

  // Null makes the node a leaf, so nothing is asked of the definition that is not loaded.
  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }
};

KIV_DEFINE_CLASS(KIVNavigBroken, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject_Broken")
KIV_TIE(KIVIAsmNavigateStruct, KIVNavigBroken)
