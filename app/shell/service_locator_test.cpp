/*
 * Checks the order in which services are built and ended, and the errors for wrong use.
 * Destructors write to a shared list, from which the order of ending is read.
 */
#include "app/shell/service_locator.h"

#include <string>

#include <gmock/gmock.h>

namespace quillo {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// Shared by the tests: the Store refused as a duplicate below writes here as well, hence the
// clear() before the order is checked.
std::vector<std::string> ended;

struct Store {
    ~Store() { ended.push_back("store"); }
};
struct Reader {
    explicit Reader(Store& from) : store(from) {}
    ~Reader() { ended.push_back("reader"); }
    Store& store;
};

}  // namespace

TEST(ServiceLocator, BuildsOnFirstUseAndEndsTheYoungestFirst) {
    ServiceLocator services;
    int built = 0;
    // Registered ahead of the Store that it needs, which works because the factory runs only at
    // the first get(). The Store is then finished first and ends last.
    services.addLazy<Reader>([&] { return ++built, std::make_unique<Reader>(services.get<Store>()); });
    services.addLazy<Store>([] { return std::make_unique<Store>(); });
    EXPECT_EQ(built, 0);
    Reader& reader = services.get<Reader>();
    EXPECT_EQ(&services.get<Reader>(), &reader);
    EXPECT_EQ(&services.get<Store>(), &reader.store);
    EXPECT_EQ(built, 1);

    ended.clear();
    services.disposeAll();
    EXPECT_THAT(ended, ElementsAre("reader", "store"));
}

TEST(ServiceLocator, NamesTheServiceThatIsWrong) {
    ServiceLocator services;
    // The match stops after the namespace, since what follows is the compiler's spelling of an
    // anonymous one.
    EXPECT_THAT([&] { services.get<Store>(); }, ThrowsMessage<std::logic_error>(HasSubstr("no such service: quillo::")));
    services.addLazy<Store>([&] { return services.get<Store>(), std::make_unique<Store>(); });
    EXPECT_THAT([&] { services.get<Store>(); }, ThrowsMessage<std::logic_error>(HasSubstr("needs itself")));
    EXPECT_THAT([&] { services.add(std::make_unique<Store>()); }, ThrowsMessage<std::logic_error>(HasSubstr("twice")));
}

}  // namespace quillo
