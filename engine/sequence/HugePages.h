#pragma once

#include <sys/mman.h>

#include <cstdlib>
#include <mutex>
#include <new>
#include <utility>

/// An allocator for single objects of which there are many: the system hands out huge pages many times faster than
/// small ones. What is given back waits for the next song.
template <class T>
class HugePages {
public:
    using value_type = T;

    HugePages() = default;
    template <class Other>
    HugePages(const HugePages<Other>&) {}
    bool operator==(const HugePages&) const = default;

    T* allocate(size_t) {
        const std::lock_guard lock(mutex_);
        if (!free_) Grow();
        return reinterpret_cast<T*>(std::exchange(free_, free_->next));
    }

    void deallocate(T* place, size_t) noexcept {
        const std::lock_guard lock(mutex_);
        free_ = new (place) Free{free_};
    }

private:
    struct Free {
        Free* next;
    };

    static void Grow() {
        constexpr size_t hugePage = 2 << 20;
        auto* const memory = static_cast<std::byte*>(std::aligned_alloc(hugePage, hugePage));
        if (!memory) throw std::bad_alloc();
        madvise(memory, hugePage, MADV_HUGEPAGE);
        for (size_t end = hugePage; end >= sizeof(T); end -= sizeof(T))
            free_ = new (memory + end - sizeof(T)) Free{free_};
    }

    static inline std::mutex mutex_;
    static inline Free* free_ = nullptr;
};
