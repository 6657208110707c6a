/*
 * Checks that a fault in guarded work comes back as a value while the program runs on, and that
 * work which cannot be rescued still ends. runGuarded() returns the fault or nothing, runApart() a
 * plain yes or no within a limit. Cases that may end the process run in a child, whose status is
 * compared.
 */
#include "platform/faults.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <exception>

#include "platform/clock.h"
#include "support/child.h"

using namespace platform;

namespace {

volatile int* const kNowhere = reinterpret_cast<int*>(0x10000);

[[gnu::noinline]] int sinkDeeper(int depth) {
  volatile char frame[4096];
  frame[0] = static_cast<char>(depth);
  // The addition after the call keeps each frame of 4096 bytes in use; a million of them need
  // about 4 GB, more than the usual stack.
  return depth == 0 ? 0 : sinkDeeper(depth - 1) + frame[0];
}

}  // namespace

TEST(Faults, AreToldApartAndLeaveTheProgramRunning) {
  struct Case {
    const char* name;
    void (*work)();
    Fault::Kind kind;
    uintptr_t address;
  };
  const Case cases[] = {
      {"write", [] { *kNowhere = 1; }, Fault::Write, 0x10000},
      {"read", [] { static_cast<void>(*kNowhere); }, Fault::Read, 0x10000},
      {"abort", [] { std::abort(); }, Fault::Other, 0},
      {"exception", [] { std::terminate(); }, Fault::Other, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const std::optional<Fault> fault = runGuarded(c.work);
    ASSERT_TRUE(fault);
    EXPECT_EQ(fault->kind, c.kind);
    EXPECT_EQ(fault->address, c.address);
  }
  EXPECT_TRUE(runGuarded([] { sinkDeeper(1'000'000); })) << "a full stack";
  EXPECT_FALSE(runGuarded([] {}));
}

TEST(Faults, ACopyOfTheProcessCanNeitherBreakNorHoldItUp) {
  const int64_t start = milliseconds();
  EXPECT_TRUE(runApart([] { return true; }, 10));
  EXPECT_FALSE(runApart([] { return false; }, 10));
  EXPECT_FALSE(runApart([]() -> bool { std::abort(); }, 10));
  EXPECT_FALSE(runApart([] { return pause() == 0; }, 1));
  EXPECT_LT(milliseconds() - start, 5000);
}

TEST(Faults, ASecondOneOrTooLongARescueHasTheLastResort) {
  constexpr int kLastResort = 42;
  const auto run = [](void (*rescue)()) {
    return inChild([rescue] {
      setLastResort([] { std::_Exit(kLastResort); });
      // The first fault is caught; only what follows it in rescue() may lead to 42, and an idle
      // rescue gives 0.
      runGuarded([] { std::abort(); });
      rescue();
    });
  };
  EXPECT_EQ(run([] { std::abort(); }).status, kLastResort);
  EXPECT_EQ(run([] {
              callLastResortIn(1);
              for (;;) pause();
            }).status,
            kLastResort);
  EXPECT_EQ(run([] {}).status, 0);
}

TEST(Faults, TheSuccessorInheritsNoDeadline) {
  const ChildResult result = inChild([] {
    // The deadline has to be dropped with the old program: sleep lives for 2 seconds and gives 0
    // only if nothing strikes it down before.
    callLastResortIn(1);
    const char* sleeper[] = {"/bin/sleep", "2", nullptr};
    replaceProcess(const_cast<char**>(sleeper));
  });
  EXPECT_EQ(result.status, 0);
}
