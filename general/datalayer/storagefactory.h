#pragma once
// Creates storages and finds them by name. A name does not keep its storage alive, and becomes free when the storage is
// destroyed.

#include "common/helpers/componentptr.h"
#include "general/datalayer/hvstorage.h"

#include <map>
#include <mutex>
#include <string>

constexpr const wchar_t* MemoryStorageType = L"memory_storage"; // the only type

// A new storage without a name; throws HRX.
CComponentPtr<IHVStorage> CreateStorageByType(const wchar_t* type);

// As IHVStorageFactory::CreateStorage.
HRESULT DataLayerCreateStorage(const wchar_t* type, IHVNode* configuration, const wchar_t* name, BOOL reuse,
                               IHVStorage** storage) noexcept;

// The order of the operations is a binary contract with other modules.
class IHVStorageFactory : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{21B7471E-AEB2-49D6-AD70-2AECB418C263}"_guid;

    // The configuration may be null, and the name null or empty. If a storage already has the name, it is returned
    // unchanged with `reuse`; without, the call fails with HVSTORAGE_E_NAME_EXISTS.
    virtual HRESULT CreateStorage(const wchar_t* type, IHVNode* configuration, const wchar_t* name, BOOL reuse,
                                  IHVStorage** storage) = 0;
    virtual HRESULT GetStorage(const wchar_t* name, IHVStorage** storage) = 0;
    // `length` receives the length of the name in characters, including its NUL. A null buffer only queries the length.
    virtual HRESULT GetStorageName(IHVStorage* storage, wchar_t* buffer, uint32_t capacity, uint32_t* length) = 0;
    virtual HRESULT Reserved1(void* argument) = 0; // both return E_NOTIMPL
    virtual HRESULT Reserved2(void* argument) = 0;

protected:
    ~IHVStorageFactory() = default;
};

// A singleton. Its lock guards only the table. Storages and weak references are called without it, because a storage
// that is being destroyed calls the factory while its weak reference is locked.
class CStorageFactory final : public IHVStorageFactory, public IWeakReferenceListener {
public:
    // Both do nothing and return 0xFFFFFFFF.
    uint32_t AddRef() override;
    uint32_t Release() override;
    HRESULT QueryInterface(REFIID id, void** out) override;

    HRESULT CreateStorage(const wchar_t* type, IHVNode* configuration, const wchar_t* name, BOOL reuse,
                          IHVStorage** storage) override;
    HRESULT GetStorage(const wchar_t* name, IHVStorage** storage) override;
    HRESULT GetStorageName(IHVStorage* storage, wchar_t* buffer, uint32_t capacity, uint32_t* length) override;
    HRESULT Reserved1(void* argument) override;
    HRESULT Reserved2(void* argument) override;

    HRESULT OnTargetReleased(IWeakReference* reference) override;

private:
    CComponentPtr<IHVStorage> CreateNamedStorage(const wchar_t* type, IHVNode* configuration, const std::wstring& name,
                                                 bool reuse);
    CComponentPtr<IHVStorage> FindStorage(const std::wstring& name);
    bool Register(const std::wstring& name, const CComponentPtr<IHVStorage>& storage);
    void Forget(IWeakReference* reference);

    using Storages = std::map<std::wstring, CComponentPtr<IWeakReference>>;
    Storages::iterator FindEntry(IWeakReference* reference);

    std::mutex m_mutex;
    Storages m_storages;
};

CStorageFactory& GetStorageFactory();
