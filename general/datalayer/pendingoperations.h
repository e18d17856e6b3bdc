#pragma once
// The group of operations of a memory storage: what will be changed, and how to undo what has been changed already. The
// caller of the storage holds it as an IComponentBase without looking inside.
//
// It is filled by one thread, and run by its storage under the storage's lock. Operations report failures by throwing.

#include "general/componentslib/objectmodel/componentobject.h"

#include <deque>
#include <functional>

class CMemoryStorage;

class CPendingOperations : public CComponentObjectBase {
public:
    // Answers the object itself: how the storage finds the group behind an IComponentBase.
    static constexpr GUID InterfaceId = "{3F898398-2884-4C2E-BDDE-49C4EB2FF7EE}"_guid;
    using InterfaceMap = Interfaces<CPendingOperations>;
    using Action = std::function<void()>;

    explicit CPendingOperations(CMemoryStorage& storage) : m_storage(storage) {} // which outlives the group

    void AddOperation(Action operation) { m_operations.push_back(std::move(operation)); }
    void AddRollback(Action undo) { m_rollbacks.push_back(std::move(undo)); }

    void Execute();           // undoes what was done, and throws, when an operation fails
    void Rollback() noexcept; // newest first; an undo action that fails ends it

    // The changes made so far stand: nothing undoes them any more, or only the enclosing group does.
    void KeepChanges() { m_rollbacks.clear(); }
    void KeepChangesWith(CPendingOperations& enclosing);

    const CMemoryStorage& GetStorage() const { return m_storage; }

private:
    CMemoryStorage& m_storage;
    std::deque<Action> m_operations; // they stay: a group that is executed twice runs twice
    std::deque<Action> m_rollbacks;
};
