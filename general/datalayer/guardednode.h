#pragma once
// Guarded node calls for code outside the node. A null node returns E_POINTER. An exception that escapes a node
// terminates the process instead of unwinding through code that cannot know the state of the tree.

#include "general/datalayer/hvnode.h"

#include <type_traits>

template <class... Parameters, class... Arguments>
HRESULT GuardedNodeCall(IHVNode* node, HRESULT (IHVNode::*operation)(Parameters...), Arguments... arguments) noexcept
{
    return node ? (node->*operation)(arguments...) : E_POINTER;
}

inline HRESULT GuardedNodeAddRef(IHVNode* node, IHVNode** out) noexcept
{
    if (!node || !out)
        return E_POINTER;
    node->AddRef();
    *out = node;
    return S_OK;
}

inline void GuardedNodeRelease(IHVNode* node) noexcept
{
    if (node)
        node->Release();
}
