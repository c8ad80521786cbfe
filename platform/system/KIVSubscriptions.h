#pragma once

// Private to platform/system: ends the subscriptions of an object that is being destroyed.

class KIVBaseUnknown;

namespace kiv_detail {

/// Ends the subscriptions that the object has made.
void EndSubscriber(KIVBaseUnknown& object) noexcept;
/// Ends the subscriptions to the object, and releases its callback manager.
void EndPublisher(KIVBaseUnknown& object) noexcept;

}  // namespace kiv_detail
