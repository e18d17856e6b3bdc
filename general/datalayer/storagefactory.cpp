#include "general/datalayer/storagefactory.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/objectmodel/weakreferences.h"
#include "general/datalayer/memorystorage.h"
#include "platform/neverdestroyed.h"

#include <algorithm>
#include <new>

namespace {

CComponentPtr<IHVStorage> MakeStorage(std::wstring_view type, IHVNode* configuration)
{
    if (type != MemoryStorageType)
        ThrowHR(E_NOTIMPL);
    CComponentPtr<IHVStorage> storage;
    HRX hr =
        CComponentObject<CMemoryStorage>::CreateInstance(IHVStorage::InterfaceId, reinterpret_cast<void**>(&storage));
    if (configuration) {
        CComponentPtr<IConfigurable> configurable;
        hr = storage.QueryInterface(configurable);
        hr = configurable->Configure(configuration);
    }
    return storage;
}

} // namespace

uint32_t CStorageFactory::AddRef()
{
    return 0xFFFFFFFF;
}

uint32_t CStorageFactory::Release()
{
    return 0xFFFFFFFF;
}

HRESULT CStorageFactory::QueryInterface(REFIID id, void** out)
{
    if (!out)
        return E_INVALIDARG;
    if (id != IComponentBase::InterfaceId && id != IHVStorageFactory::InterfaceId)
        return E_NOINTERFACE;
    *out = static_cast<IHVStorageFactory*>(this);
    return S_OK;
}

HRESULT CStorageFactory::CreateStorage(const wchar_t* type, IHVNode* configuration, const wchar_t* name, BOOL reuse,
                                       IHVStorage** storage)
{
    return InterfaceBody([&] {
        CheckPointerOrThrow(type);
        CheckPointerOrThrow(storage);
        *storage = (name && *name ? CreateNamedStorage(type, configuration, name, reuse != FALSE)
                                  : MakeStorage(type, configuration))
                       .Detach();
    });
}

// Another thread may take the name while the storage is being created; the look-up is then repeated.
CComponentPtr<IHVStorage> CStorageFactory::CreateNamedStorage(const wchar_t* type, IHVNode* configuration,
                                                              const std::wstring& name, bool reuse)
{
    CComponentPtr<IHVStorage> created;
    for (;;) {
        if (CComponentPtr<IHVStorage> existing = FindStorage(name)) {
            if (!reuse)
                ThrowHR(HVSTORAGE_E_NAME_EXISTS);
            return existing;
        }
        if (!created)
            created = MakeStorage(type, configuration);
        if (Register(name, created))
            return created;
    }
}

HRESULT CStorageFactory::GetStorage(const wchar_t* name, IHVStorage** storage)
{
    return InterfaceBody([&] {
        CheckPointerOrThrow(name);
        CheckPointerOrThrow(storage);
        CComponentPtr<IHVStorage> found = FindStorage(name);
        if (!found)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
        *storage = found.Detach();
    });
}

CComponentPtr<IHVStorage> CStorageFactory::FindStorage(const std::wstring& name)
{
    CComponentPtr<IWeakReference> reference;
    {
        std::lock_guard lock(m_mutex);
        const auto found = m_storages.find(name);
        if (found == m_storages.end())
            return nullptr;
        reference = found->second;
    }
    CComponentPtr<IHVStorage> storage;
    HRX hr = reference->Resolve(IHVStorage::InterfaceId, reinterpret_cast<void**>(&storage));
    if (!storage)
        Forget(reference.Get()); // it is being destroyed, so the name is already free
    return storage;
}

bool CStorageFactory::Register(const std::wstring& name, const CComponentPtr<IHVStorage>& storage)
{
    const CComponentPtr<IWeakReference> reference = QueryWeakReference(storage.Get());
    HRX hr = reference->AddReleaseListener(this);
    {
        std::lock_guard lock(m_mutex);
        if (m_storages.emplace(name, reference).second)
            return true;
    }
    hr = reference->RemoveReleaseListener(this);
    return false;
}

// The caller holds the lock.
CStorageFactory::Storages::iterator CStorageFactory::FindEntry(IWeakReference* reference)
{
    return std::find_if(m_storages.begin(), m_storages.end(),
                        [reference](const auto& entry) { return entry.second.Get() == reference; });
}

void CStorageFactory::Forget(IWeakReference* reference)
{
    Storages::node_type forgotten; // released after the lock
    std::lock_guard lock(m_mutex);
    const auto found = FindEntry(reference);
    if (found != m_storages.end())
        forgotten = m_storages.extract(found);
}

HRESULT CStorageFactory::OnTargetReleased(IWeakReference* reference)
{
    Forget(reference);
    return S_OK;
}

HRESULT CStorageFactory::GetStorageName(IHVStorage* storage, wchar_t* buffer, uint32_t capacity, uint32_t* length)
{
    std::wstring name;
    const HRESULT result = InterfaceBody([&] {
        CheckPointerOrThrow(storage);
        CheckPointerOrThrow(length);
        const CComponentPtr<IWeakReference> reference = QueryWeakReference(storage);
        std::lock_guard lock(m_mutex);
        const auto found = FindEntry(reference.Get());
        if (found != m_storages.end())
            name = found->first;
    });
    if (FAILED(result))
        return result;
    if (name.empty())
        return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
    *length = uint32_t(name.size()) + 1;
    if (buffer && capacity < *length)
        return HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER);
    if (buffer)
        buffer[name.copy(buffer, name.size())] = 0;
    return S_OK;
}

HRESULT CStorageFactory::Reserved1(void*)
{
    return E_NOTIMPL;
}

HRESULT CStorageFactory::Reserved2(void*)
{
    return E_NOTIMPL;
}

CStorageFactory& GetStorageFactory()
{
    // Never destroyed: a storage that lives until process exit still calls the factory.
    static NeverDestroyed<CStorageFactory> factory;
    return *factory;
}

HRESULT DataLayerCreateStorage(const wchar_t* type, IHVNode* configuration, const wchar_t* name, BOOL reuse,
                               IHVStorage** storage) noexcept
{
    return GetStorageFactory().CreateStorage(type, configuration, name, reuse, storage);
}

CComponentPtr<IHVStorage> CreateStorageByType(const wchar_t* type)
{
    CComponentPtr<IHVStorage> storage;
    HRX hr = DataLayerCreateStorage(type, nullptr, nullptr, FALSE, &storage);
    return storage;
}
