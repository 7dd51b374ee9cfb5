#pragma once

// Copy one field between an `event` and a server's `message`, so named where they are used, and
// leave it absent where it is absent. The first spelling is the event's, the second the message's.
#define TO_MESSAGE_IF_PRESENT(Field, field) \
  (event.has##Field() ? message.set_##field(event.get##Field()) : void())
#define TO_EVENT_IF_PRESENT(Field, field) \
  (message.has_##field() ? void(event.set##Field(message.field())) : void())
