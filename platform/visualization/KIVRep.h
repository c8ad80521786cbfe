#pragma once

#include <array>
#include <memory>
#include <vector>

#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/visualization/KIVManyToMany.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

KIV_DECLARE(KIVRep)
KIV_DECLARE(KIV3DBagRep)
class KIVExtIVisu;

/// A position in single precision: the three columns of the matrix, then the translation.
class KIV4x4Matrix {
 public:
  KIV4x4Matrix() = default;
  explicit KIV4x4Matrix(const KIVMathTransformation& position);
  const std::array<float, 12>& GetCoefficients() const { return m_coefficients; }
  bool operator==(const KIV4x4Matrix&) const = default;

 private:
  std::array<float, 12> m_coefficients{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
};

/// A graphic representation: a node of the scene graph. The view of an object (KIVExtIVisu) keeps
/// the representation of that object. A bag (KIV3DBagRep) holds those of its children; one
/// representation may lie in several bags.
class KIVRep : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVRep)

 public:
  KIVRep() = default;

  /// The number of bags that hold this representation; a viewpoint that shows it counts as one.
  int GetNbParents() const { return m_nbParents; }
  /// The component that it draws, borrowed; null when no view keeps it.
  KIVBaseUnknown* GetModelObject() const;
  /// The alias of the component that it draws, else its type, else the class of the representation.
  KIVUnicodeString GetModelName() const;

  enum { ImposesColor = 4, ImposesOnAllLevels = 1024 };
  /// Adds bits, such as ImposesColor, to those that are set already.
  void SetInheritanceMode(int bits) { m_inheritanceMode |= bits; }
  int GetInheritanceMode() const { return m_inheritanceMode; }
  void SetValues(const KIVVisPropertiesValues& values);
  /// The look: the graphic properties that it is drawn with. Valid until the look changes.
  const KIVVisPropertiesValues& GetValues() const;

  /// One line for each representation from this one down, indented: object, position, look.
  KIVUnicodeString Print() const;

 protected:
  using Nesting = KIVManyToMany<KIV3DBagRep, KIVRep>;

 private:
  friend class KIV3DBagRep;
  friend class KIVExtIVisu;

  Nesting::Above m_parents;
  KIVExtIVisu* m_view = nullptr;
  std::unique_ptr<KIVVisPropertiesValues> m_values;  // null while it never had a look, as most
  int m_inheritanceMode = 0;
  int m_nbParents = 0;
};

/// A bag: representations that are placed together by one matrix.
class KIV3DBagRep : public KIVRep {
  KIV_CLASS(KIV3DBagRep)

 public:
  KIV3DBagRep() {}  // With "= default", the memory of each new bag would be cleared first.
  ~KIV3DBagRep() override;

  /// Appends a representation and takes a reference. Does nothing for null, and for one that is a
  /// child already.
  void AddChild(KIVRep* child);
  /// Takes a representation out of this bag alone, in constant time; the other children keep their
  /// order.
  void RemoveChild(KIVRep* child);
  int GetNbChildren() const { return m_nbChildren; }
  bool HasChild(const KIVRep& child) const { return FindEdge(child) != nullptr; }
  /// The child of this bag that holds `grandchild`, or null.
  const KIVRep* FindChildHolding(const KIVRep& grandchild) const;
  /// The child at a position from 1; null outside the bag. Each call counts from the first child
  /// on, so walk a bag with ForEachChild.
  KIVRep* GetChild(int position) const;
  /// Calls `visit` with each child. `visit` must not change this bag.
  template <class Visit>
  void ForEachChild(const Visit& visit) const {
    for (auto* edge = m_children.First(); edge; edge = m_children.Next(edge)) visit(*edge->lower);
  }

  /// Places the children. The matrix is the identity until this is called.
  void SetMatrix(const KIV4x4Matrix& matrix) { m_matrix = matrix; }
  const KIV4x4Matrix& GetMatrix() const { return m_matrix; }

  /// Puts `fresh` at the place of `old` in every bag that holds `old`. When `fresh` is null, `old`
  /// is only taken out.
  static void ReplaceEverywhere(KIVRep& old, KIVRep* fresh);

 private:
  Nesting::Edge* FindEdge(const KIVRep& child) const;
  void Cut(Nesting::Edge* edge);

  Nesting::Below m_children;
  int m_nbChildren = 0;
  KIV4x4Matrix m_matrix;
};

/// Triangles, nine numbers each: three corners, counterclockwise as seen from outside.
class KIV3DMeshRep : public KIVRep {
  KIV_CLASS(KIV3DMeshRep)

 public:
  static constexpr int NumbersPerTriangle = 9;
  /// Numbers after the last whole triangle are dropped.
  explicit KIV3DMeshRep(std::vector<float> corners);
  const std::vector<float>& GetCorners() const { return m_corners; }
  int GetNbTriangles() const { return static_cast<int>(m_corners.size() / NumbersPerTriangle); }

 private:
  std::vector<float> m_corners;
};

/// Representations from a root down, each held with a reference.
class KIVRepPath {
 public:
  /// Appends a representation; null is ignored.
  void AddRep(KIVRep* rep);
  int GetSize() const { return static_cast<int>(m_reps.size()); }
  /// The representation at a position from 1; null outside the path.
  KIVRep* GetRep(int position) const;

 private:
  std::vector<KIVRep_var> m_reps;
};

/// What was picked in a viewer.
class KIVPickPath : public KIVRepPath {};
