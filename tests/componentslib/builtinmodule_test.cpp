#include "general/componentslib/objectmodel/builtinmodule.h"

#include "general/componentslib/objectmodel/weakreferences.h"
#include "tests/componentslib/testcomponent.h"

#include <gtest/gtest.h>

namespace {

constexpr GUID CounterId = "{5B0D3A84-6E43-4F5D-8E4E-0C1D9C2F7B01}"_guid;

CComponentPtr<IComponentsModule> GetModule()
{
    IComponentsModule* module = nullptr;
    HRX hr = GetComponentsModuleObject(&module);
    return module;
}

TEST(BuiltInModule, IsReachedThroughItsExportedFunction)
{
    const CComponentPtr<IComponentsModule> module = GetModule();
    EXPECT_EQ(module.Get(), GetModuleObject());
    EXPECT_EQ(module->AddRef(), 0xFFFFFFFF);
    EXPECT_EQ(module->Release(), 0xFFFFFFFF);
    EXPECT_EQ(GetComponentsModuleObject(nullptr), E_INVALIDARG);
    void* out = this;
    EXPECT_EQ(module->QueryInterface(ICounter::InterfaceId, &out), E_NOINTERFACE);
    EXPECT_EQ(out, this);
}

TEST(BuiltInModule, MakesWhatIsRegistered)
{
    const CComponentPtr<IComponentsModule> module = GetModule();
    CComponentPtr<ICounter> counter;
    const auto create = [&] {
        return module->CreateInstance(CounterId, ICounter::InterfaceId, reinterpret_cast<void**>(&counter));
    };
    EXPECT_EQ(create(), REGDB_E_CLASSNOTREG);
    {
        const ComponentRegistration registration(CounterId, &CComponentObject<CCounter>::CreateInstance);
        GetBuiltInModuleObject().RegisterComponent(CounterId, [](REFIID, void**) { return E_FAIL; });
        EXPECT_EQ(create(), S_OK);
        EXPECT_EQ(counter->Next(), 1);
    }
    EXPECT_EQ(create(), REGDB_E_CLASSNOTREG);
}

TEST(BuiltInModule, IsLockedByItsLiveComponents)
{
    const CComponentPtr<IComponentsModule> module = GetModule();
    const uint32_t before = module->Lock();
    CComponentPtr<ICounter> counter = Make<ICounter>();
    const CComponentPtr<IWeakReference> reference = QueryWeakReference(counter.Get());
    EXPECT_EQ(module->Lock(), before + 3); // the weak reference is a component as well
    BOOL locked = FALSE;
    EXPECT_EQ(module->IsLocked(&locked), S_OK);
    EXPECT_TRUE(locked);
    EXPECT_EQ(module->IsLocked(nullptr), E_POINTER);
    counter.Reset();
    module->Unlock();
    EXPECT_EQ(module->Unlock(), before); // before itself, and the weak reference
}

} // namespace
