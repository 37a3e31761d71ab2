/*
 * Moves one waiting job to the head of the runtime's queue, while the others keep their order.
 */
#include "page_jobs.h"

int script_bring_job_forward(JSRuntime *rt, int (*is_wanted)(JSContext *, void *), void *data) {
    struct list_head *at;
    list_for_each(at, &rt->job_list) {
        if (!is_wanted(list_entry(at, JSJobEntry, link)->ctx, data)) continue;
        list_del(at);
        list_add(at, &rt->job_list);
        return 1;
    }
    return 0;
}
