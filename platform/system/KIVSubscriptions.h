#pragma once

// Private to platform/system: what the end of an object means for callbacks.

class KIVBaseUnknown;

namespace kiv_detail {

/// Ends the subscriptions that the object has made.
void EndSubscriber(KIVBaseUnknown& object) noexcept;
/// Ends the subscriptions to the object, and lets go of its callback manager.
void EndPublisher(KIVBaseUnknown& object) noexcept;

}  // namespace kiv_detail
