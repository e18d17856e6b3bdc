#pragma once
// A group of operations of a memory storage: the pending changes, and the undo actions for those already applied.
// Callers of the storage hold it as an opaque IComponentBase.
//
// It is filled by one thread, and run by its storage under the storage's lock. Operations report failures by throwing.

#include "general/componentslib/objectmodel/componentobject.h"

#include <deque>
#include <functional>

class CMemoryStorage;

class CPendingOperations : public CComponentObjectBase {
public:
    // QueryInterface returns the object itself for this id, so the storage can get from an IComponentBase to the group.
    static constexpr GUID InterfaceId = "{3F898398-2884-4C2E-BDDE-49C4EB2FF7EE}"_guid;
    using InterfaceMap = Interfaces<CPendingOperations>;
    using Action = std::function<void()>;

    explicit CPendingOperations(CMemoryStorage& storage) : m_storage(storage) {} // the storage outlives the group

    void AddOperation(Action operation) { m_operations.push_back(std::move(operation)); }
    void AddRollback(Action undo) { m_rollbacks.push_back(std::move(undo)); }

    void Execute();           // rolls back and throws if an operation fails
    void Rollback() noexcept; // newest first; stops at an undo action that fails

    // Commits the changes made so far. Only an enclosing group can still roll them back.
    void KeepChanges() { m_rollbacks.clear(); }
    void KeepChangesWith(CPendingOperations& enclosing);

    const CMemoryStorage& GetStorage() const { return m_storage; }

private:
    CMemoryStorage& m_storage;
    std::deque<Action> m_operations; // kept after Execute: a second Execute runs them again
    std::deque<Action> m_rollbacks;
};
