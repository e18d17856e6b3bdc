#include "general/datalayer/pendingoperations.h"

#include "common/errorhandling/errorhandling.h"
#include "general/datalayer/memorystorage.h"

#include <algorithm>
#include <iterator>

void CPendingOperations::Execute()
{
    TraceScope trace(DBG2, L"CPendingOperations::Execute");
    try {
        // By index: an operation may queue others.
        for (size_t i = 0; i < m_operations.size(); ++i)
            m_operations[i]();
        m_storage.IncrementUsn();
    } catch (...) {
        LOG(DBG, L"CPendingOperations::Execute failed: " << CurrentExceptionText().Format());
        Rollback();
        throw;
    }
}

void CPendingOperations::Rollback() noexcept
{
    if (m_rollbacks.empty())
        return;
    TraceScope trace(DBG, L"Rolling the changes back");
    try {
        for (; !m_rollbacks.empty(); m_rollbacks.pop_back())
            m_rollbacks.back()();
    } catch (...) {
        LogCurrentException(L"CPendingOperations::Rollback failed: Rollback");
        m_rollbacks.clear();
    }
}

void CPendingOperations::KeepChangesWith(CPendingOperations& enclosing)
{
    std::move(m_rollbacks.begin(), m_rollbacks.end(), std::back_inserter(enclosing.m_rollbacks));
    m_rollbacks.clear();
}
