#pragma once
// Node calls as code outside the node makes them: a null node gives E_POINTER, and an exception that escapes a node
// ends the process instead of unwinding through code that cannot know what state the tree is in.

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
