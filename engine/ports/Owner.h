#pragma once

#include <memory>

template <auto function>
struct DeleteWith {
    void operator()(auto* object) const { function(object); }
};

/// Owns an object of a C library, which is given back by that function.
template <class Object, auto function>
using Owner = std::unique_ptr<Object, DeleteWith<function>>;
