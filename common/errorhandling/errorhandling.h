#pragma once
// Includes all headers needed to check calls, report failures and log.

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/log.h"
#include "common/errorhandling/results.h"
