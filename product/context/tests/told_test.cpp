// Random edits around a neighbour, and a shape that is computed from an input on it. The shape does
// not ask the input, so it has to be told of each change: now, or as soon as the neighbour is back.

#include <random>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "product/context/tests/DesignedBracket.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdQueries.h"

namespace {

/// The last two are published by an assembly around the neighbour.
enum class On { Publication, VirtualConnector, Connector, LowerPublication, InnerConnector };

struct ToldShape : DesignedBracket, testing::WithParamInterface<std::tuple<On, unsigned>> {
  const On target = std::get<0>(GetParam());

  void SetUp() override {
    DesignedBracket::SetUp();
    bracket.AddBox(1, 1, 1);
    if (IsPublishedAbove()) {
      const KIVIProduct_var inner = cell.Add(cell.Root(), pump);
      const KIVIPrdObjectPublisher_var top = cell.Root();
      const KIVBaseUnknown_var published =
          target == On::LowerPublication
              ? KIVBaseUnknown_var(PrdFindPublication(inner, "Flange"))
              : KIVBaseUnknown_var(inner->AddConnector(Face("Face.1"), nullptr));
      ASSERT_EQ(top->Publish("Flange", published), 1);
      line.Add(line.Root(), cell);
    }
    application.Do([&] {
      const Form form = target == On::Publication        ? Form::Published
                        : target == On::VirtualConnector ? Form::Virtual
                                                         : Form::Direct;
      IsPublishedAbove() ? Design(line.Find("Bracket.1"), line.Find("Cell.1")) : Design(form);
    });
    Connect();
    Update();
    line.Save(folder);
  }

  void Step() {
    const std::string fresh = "N" + std::to_string(++steps);
    const double size = 1 + steps;
    switch (Below(isLoaded ? 10 : 4)) {
      case 0:
        hasChanged |= Edit("move", Holder(), [&] { Place(Neighbour(), size, 0, 0); });
        break;
      case 1:
        if (!IsThere()) {
          log += "update without it; ";
          Update();
        }
        break;
      case 2:
      case 3:
        if (!isOff) LoadOrUnload();
        break;
      case 4:
        if (Edit("rename", Holder(), [&] {
              Must(KIVIPrdHandleImpactsOnInstance_var(Neighbour())->RenameInstance(fresh.c_str()));
            })) {
          name = fresh;
        }
        break;
      case 5:
        if (Edit("rename publication", pump,
                 [&] { Pump()->RenamePublication(publicName.c_str(), fresh.c_str()); })) {
          publicName = fresh;
        }
        break;
      case 6:
      case 7:
        isOff ^= Edit(isOff ? "switch on" : "switch off", Holder(), [&] {
          const KIVIPrdGhost_var neighbour(Neighbour());
          Must(isOff ? neighbour->Activate() : neighbour->Deactivate());
        });
        break;
      case 8:
        log += "reopen; ";
        line.Reopen(folder);
        Connect();
        break;
      default:
        hasChanged |= Edit("resize", pump, [&] { Resize(size); });
    }
  }

  void Resize(double size) {
    const double sizes[] = {size, size, size};
    Must(KIVShapeServices::ResizeBox(BoxOf(pump), sizes));
  }

  void CutAndPaste() {
    log += "cut and paste; ";
    application.Do([&] {
      Must(KIVSpecClipboard::Cut({Neighbour()}));
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Paste(Holder().Root(), nullptr, pasted));
      name = NameOf(KIVIProduct_var(pasted[1]));
    });
  }

  void Update() {
    application.Do([&] {
      Stored()->Update();
      Shape()->Update();
    });
  }

  /// Lets the shape listen to the input, as an application does after each open.
  void Connect() {
    Shape()->AddINObject(Stored());
    if (!Stored()->IsUpToDate()) Shape()->SetUpToDate(0);
  }

  void LoadOrUnload() {
    log += isLoaded ? "unload; " : "load; ";
    KIVIProduct_var neighbour = Neighbour();
    if (isLoaded) {
      line.Save(folder);
      line.Document()->EmptyUndo();
      bracket.Document()->EmptyUndo();
    }
    application.Do([&] {
      Must(isLoaded ? KIVPrdLoadServices::Unload(neighbour, nullptr)
                    : KIVPrdLoadServices::Load(neighbour));
    });
    isLoaded = pump.Document() != nullptr;
  }

  bool IsThere() const { return isLoaded && !isOff; }
  static KIVISpecObject_var BoxOf(const TestDocument& part) {
    return KIVShapeServices::ListShapes(part.Document())[1];
  }
  KIVISpecObject_var Stored() const { return InputsOf(bracket.Root(), 1).at(0); }
  KIVISpecObject_var Shape() const { return BoxOf(bracket); }
  KIVIProduct_var Neighbour() const { return Holder().Find(name); }
  /// The neighbour as the line shows it.
  KIVIProduct_var NeighbourInLine() const {
    return line.Find((IsPublishedAbove() ? "Cell.1/" : "") + name);
  }
  int Below(int limit) { return static_cast<int>(random() % limit); }

  std::mt19937 random;
  std::string log;
  bool hasChanged = false;  ///< The target has changed since the last update of the shape.

 private:
  bool IsPublishedAbove() const { return target >= On::LowerPublication; }
  const TestAssembly& Holder() const { return IsPublishedAbove() ? cell : line; }

  /// One command, which is kept, undone, or undone and redone. Answers whether it stands.
  bool Edit(const char* what, const TestDocument& document, const std::function<void()>& edit) {
    application.Do(edit);
    const int then = Below(4);
    if (then < 2) document.Undo();
    if (then == 1) document.Redo();
    log += std::string(what) + (then == 0 ? ", undone; " : then == 1 ? ", redone; " : "; ");
    return then > 0;
  }

  const TestAssembly cell{"Cell"};
  std::string name = "Pump.1", publicName = "Flange";
  bool isOff = false, isLoaded = true;
  int steps = 0;
};

INSTANTIATE_TEST_SUITE_P(Input, ToldShape,
                         testing::Combine(testing::Values(On::Publication, On::VirtualConnector,
                                                          On::Connector, On::LowerPublication,
                                                          On::InnerConnector),
                                          testing::Range(0u, 2u)));

TEST_P(ToldShape, HearsOfEveryChangeOfTheNeighbour) {
  random.seed(std::get<1>(GetParam()));
  for (int step = 0; step < 60; ++step) {
    Step();
    if (!IsThere()) continue;
    ASSERT_FALSE(hasChanged && Shape()->IsUpToDate()) << log;
    if (Below(4) == 0) CutAndPaste();
    if (Below(2) == 0) continue;
    Update();
    log += "(update) ";
    hasChanged = false;
    ASSERT_TRUE(Shape()->IsUpToDate()) << log;
  }
}

TEST_P(ToldShape, HearsOfANeighbourThatMovesInThisLineAlone) {
  for (const double x : {1, 2}) {  // the first makes an assembly around it flexible
    application.Do([&] { Place(NeighbourInLine(), x, 0, 0); });
    EXPECT_FALSE(Shape()->IsUpToDate());
    Update();
  }
}

/// With `wasAsked`, the shape listens to the input before the change. Without, nobody has asked the
/// input since the open, and only the question after the change finds it.
TEST_P(ToldShape, IsToldByAnInputThatIsUpToDateAgainAfterAnUndo) {
  const std::function<void()> changes[] = {[&] { Place(NeighbourInLine(), 3, 0, 0); },
                                           [&] { CutAndPaste(); }};
  for (const bool wasAsked : {false, true}) {
    for (const auto& change : changes) {
      SCOPED_TRACE(testing::Message() << wasAsked << &change - changes);
      line.Reopen(folder);
      if (wasAsked) Connect();
      application.Do(change);
      EXPECT_FALSE(Stored()->IsUpToDate());
      line.Undo();
      EXPECT_TRUE(Stored()->IsUpToDate());
      EXPECT_TRUE(!wasAsked || Shape()->IsUpToDate());
    }
  }
}

TEST_P(ToldShape, HearsOfTheTargetThatAnUndoHasBroughtBack) {
  application.Do([&] {
    const KIVIConnector_var other = pump.Root()->AddConnector(Face("Face.3"), nullptr);
    ASSERT_EQ(Pump()->SetPublishedObject("Flange", other), 1);
  });
  line.Undo();
  EXPECT_TRUE(Shape()->IsUpToDate());
  application.Do([&] { Resize(2); });
  EXPECT_FALSE(Shape()->IsUpToDate());
}

TEST_P(ToldShape, HearsWhenAPartWithoutItsTargetTakesThePlace) {
  const TestPart empty("Empty");
  application.Do([&] {
    KIVIProduct_var inPlace = Neighbour();
    ASSERT_TRUE(inPlace->GetFatherProduct()->ReplaceProduct(Neighbour(), empty.Root(), inPlace));
  });
  EXPECT_FALSE(Shape()->IsUpToDate());
  line.Undo();
  EXPECT_TRUE(Shape()->IsUpToDate());
}

/// A paste brings the publications on the way up to date, which then know of the move before it.
TEST_P(ToldShape, HearsOfAMoveThatAPublicationOnTheWayHasTakenIn) {
  application.Do([&] { Place(Neighbour(), 5, 0, 0); });
  CutAndPaste();
  LoadOrUnload();
  Update();
  LoadOrUnload();
  EXPECT_FALSE(Shape()->IsUpToDate());
}

/// The assembly around the neighbour still has to be updated when the neighbour moves in the line
/// alone. Later, version control sets back the line to the version without that move.
TEST_P(ToldShape, HearsOfAMoveThatAnEarlierVersionOfTheLineDoesNotHave) {
  application.Do([&] { Place(Neighbour(), 7, 0, 0); });
  line.Save(folder);
  const std::string notMoved = folder.Read("Line.KIVProduct");
  application.Do([&] { Place(NeighbourInLine(), 5, 0, 0); });
  Update();
  line.Save(folder);
  CloseAllDocuments();
  folder.Write("Line.KIVProduct", notMoved);
  TestAssembly::Open(line.Path());
  Connect();
  EXPECT_FALSE(Shape()->IsUpToDate());
}

}  // namespace
