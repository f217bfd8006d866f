// A page holds blocks of one size, a multiple of 16 bytes; the free ones are chained through their first
// bytes. It lies at a multiple of its own size, so a block's address tells its page. Each size lists the
// pages that have room. Larger blocks come from malloc.
//
// Between two collections Lua's memory doubles, so as many empty pages are kept as are in use, for blocks of
// any size. The others go back to the system.
//
// The sanitised build takes everything from malloc, so that it sees a block that is used after its end.
#include "objs/lvm/tuvo_luamemory.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <utility>

#ifdef __SANITIZE_ADDRESS__

void *LuaMemoryResize(void *, void *block, size_t, size_t new_size) {
    if (new_size) return realloc(block, new_size);
    free(block);
    return nullptr;
}

#else

static constexpr size_t kStep = 16, kLargest = 1024, kPageSize = 16384;

struct Block {
    Block *next;
};

struct alignas(kStep) Page {
    Page *next, *previous; // with room for the same size
    Block *free;
    uint32_t used;
};

static Page *pages[kLargest / kStep]; // with room, by size
static Page *empty_pages;
static size_t pages_empty, pages_used;
static constexpr size_t kMostEmpty = 16; // that are kept in any case

static size_t size_index(size_t size) { return (size - 1) / kStep; }

static Page *page_of(void *block) {
    return reinterpret_cast<Page *>(uintptr_t(block) & ~uintptr_t(kPageSize - 1));
}

static void link_page(Page *page, Page **list) {
    page->previous = nullptr;
    page->next = *list;
    if (*list) (*list)->previous = page;
    *list = page;
}

static void unlink_page(Page *page, Page **list) {
    (page->previous ? page->previous->next : *list) = page->next;
    if (page->next) page->next->previous = page->previous;
}

// What malloc puts before each block still fits between one page and the next.
static constexpr size_t kPageRoom = kPageSize - 16;

static void *take_page() {
    void *memory = nullptr;
    if (!empty_pages) return posix_memalign(&memory, kPageSize, kPageRoom) == 0 ? memory : nullptr;
    --pages_empty;
    return std::exchange(empty_pages, empty_pages->next);
}

static void drop_page(Page *page) {
    --pages_used;
    ++pages_empty;
    page->next = std::exchange(empty_pages, page);
    while (pages_empty > pages_used + kMostEmpty) free(take_page());
}

static bool add_page(size_t index) {
    void *memory = take_page();
    if (!memory) return false;
    ++pages_used;
    Page *page = new (memory) Page{};
    char *first = reinterpret_cast<char *>(page + 1);
    size_t block_size = (index + 1) * kStep;
    for (size_t i = (kPageRoom - sizeof(Page)) / block_size; i-- > 0;)
        page->free = new (first + i * block_size) Block{page->free};
    link_page(page, &pages[index]);
    return true;
}

static void *take_block(size_t size) {
    size_t index = size_index(size);
    if (!pages[index] && !add_page(index)) return nullptr;
    Page *page = pages[index];
    Block *block = page->free;
    page->free = block->next;
    ++page->used;
    if (!page->free) unlink_page(page, &pages[index]);
    return block;
}

static void free_block(void *block, size_t size) {
    Page *page = page_of(block), **list = &pages[size_index(size)];
    if (!page->free) link_page(page, list);
    page->free = new (block) Block{page->free};
    if (--page->used || (!page->next && !page->previous)) return; // the last one with room stays
    unlink_page(page, list);
    drop_page(page);
}

static void release(void *block, size_t size) {
    if (size > kLargest) {
        free(block);
    } else if (block) {
        free_block(block, size);
    }
}

static void *allocate(size_t size) { return size > kLargest ? malloc(size) : take_block(size); }

void *LuaMemoryResize(void *, void *block, size_t old_size, size_t new_size) {
    if (!new_size) {
        release(block, old_size);
        return nullptr;
    }
    if (!block) return allocate(new_size);
    if (old_size > kLargest && new_size > kLargest) return realloc(block, new_size);
    if (old_size <= kLargest && new_size <= kLargest && size_index(old_size) == size_index(new_size))
        return block;
    void *moved = allocate(new_size);
    if (!moved) return nullptr;
    memcpy(moved, block, std::min(old_size, new_size));
    release(block, old_size);
    return moved;
}

#endif
