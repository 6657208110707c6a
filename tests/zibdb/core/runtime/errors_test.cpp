/*
 * Checks the wording of fatal errors: the code is split into thousands and a three-digit rest, as
 * in 37381 to 0037.381, and the details of the reporting function follow in brackets.
 */
#include <gtest/gtest.h>

#include "support/child.h"
#include "zibdb.h"

TEST(ErrorReports, ShowBothReadingsOfAValueBelowMinusThousand) {
  // The second number is the unsigned 16-bit reading: 65536 - 2000 = 63536.
  EXPECT_EQ(fatalError([] { ComErrInt(5214012, -2000); }), "Error code 5214.012 (-2000, 63536)");
  EXPECT_EQ(fatalError([] { ComErrInt(5200021, 92); }), "Error code 5200.021 (92)");
  // 40000 is too big for a signed 16-bit number, which reads it as 40000 - 65536 = -25536.
  EXPECT_EQ(fatalError([] { ComErrInt(37381, 40000); }), "Error code 0037.381 (-25536, 40000)");
  EXPECT_EQ(fatalError([] { ComErrRam(37383); }), "Error code 0037.383 (-999)");
  EXPECT_EQ(fatalError([] { ComErrVoid(5214020); }), "Error code 5214.020");
  EXPECT_EQ(fatalError([] { SwError("%d of %s", 3, "us"); }), "Error code 0000.002 (3 of us)");
}

TEST(ErrorReports, ExpectedStatesAreFatalOnlyWhileDebugging) {
  EXPECT_EQ(ComErrExpect(33972), 0);
  EXPECT_EQ(fatalError([] {
              DebugEnabled = 1;
              ComErrExpect(33972);
            }),
            "Error code 0033.972 (Failed EXPECT)");
}
