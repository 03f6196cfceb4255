#include "game/backend/Support.h"

#include "service/Players.h"
#include "service/Service.h"

// Players' messages wait here to be read.

namespace service {

void AddSupport(Service& service) {
    service.On(backend::UserSupportConversationsSubmit, IfLost::UntilHeard,
               [&](Asked& asked, const backend::UserSupportConversationsSubmitParameters& wanted) {
                   constexpr size_t longest = 10'000;
                   if (wanted.Message.Body.empty() || wanted.Message.Body.size() > longest)
                       throw Refusal(backend::ReturnCode::ValidationError, "Nothing to read, or too much");
                   service.records.Save(service.NewId(), Letter{OwnerOf(asked), asked.now, wanted.Message});
                   return backend::NullResult();
               });
}

}  // namespace service
