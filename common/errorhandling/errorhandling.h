#pragma once
// Everything that an operation of the system needs to check calls, report failures and log.

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/log.h"
#include "common/errorhandling/results.h"
