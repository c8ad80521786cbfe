#pragma once

/// How far one goes to follow a link.
enum KIVFlavorParam {
  ANYWHERE = 0,       ///< loads the document when needed, also after a failed try
  LINK_PRIORITY = 1,  ///< does what ANYWHERE does
  IN_SESSION = 2,     ///< only a document that is open
  DEFAULT_PRIORITY =
      3,            ///< loads when needed; no part document while the visualization cache is on
  DONT_BIND = 4,    ///< gives no object
  DONT_SOLVE = 100  ///< gives no object
};

class KIVBindParameters {
 public:
  KIVBindParameters(KIVFlavorParam flavor = DEFAULT_PRIORITY) : m_flavor(flavor) {}

  KIVFlavorParam GetFlavor() const { return m_flavor; }

 private:
  KIVFlavorParam m_flavor;
};
