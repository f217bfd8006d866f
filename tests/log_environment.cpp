#include "objs/app/tuvo_log.h"

#include <gtest/gtest.h>

// Tests may log without starting the log, which keeps its buffer then.
struct LogEnvironment : testing::Environment {
    void TearDown() override { LogFree(); }
};

static const testing::Environment *const log_environment =
    testing::AddGlobalTestEnvironment(new LogEnvironment);
