/* What a script calls where there is no function: the error names it. */

/* The variable or property that an instruction reads; none for those that compute their value. */
static JSAtom name_read_at(JSFunctionBytecode *b, const uint8_t *pc, const JSOpCode *info) {
    /* The table has the arguments first and the variables behind them, so each kind counts from a
       start of its own. */
    const JSVarDef *variables = b->vardefs ? b->vardefs + b->arg_count : NULL;
    int index;
    switch (info->fmt) {
        case OP_FMT_atom: {
            /* Other instructions carry an atom too, one that pushes a text for instance, but
               theirs doesn't name a value that was read. */
            const int reads = *pc == OP_get_field || *pc == OP_get_field2 || *pc == OP_get_var || *pc == OP_get_var_undef;
            return reads ? get_u32(pc + 1) : JS_ATOM_NULL;
        }
        /* The short forms come in fours that have the index in the opcode itself: get_loc2 gives 2
           % 4 = 2. */
        case OP_FMT_none_loc: index = (*pc - OP_get_loc0) % 4; goto local;
        case OP_FMT_loc8: index = pc[1]; goto local;
        case OP_FMT_loc: index = get_u16(pc + 1);
        local: return variables && index < b->var_count ? variables[index].var_name : JS_ATOM_NULL;
        case OP_FMT_none_arg: index = (*pc - OP_get_arg0) % 4; goto argument;
        case OP_FMT_arg: index = get_u16(pc + 1);
        argument: return b->vardefs && index < b->arg_count ? b->vardefs[index].var_name : JS_ATOM_NULL;
        case OP_FMT_none_var_ref: index = (*pc - OP_get_var_ref0) % 4; goto closure;
        case OP_FMT_var_ref: index = get_u16(pc + 1);
        closure: return index < b->closure_var_count ? b->closure_var[index].var_name : JS_ATOM_NULL;
        default: return JS_ATOM_NULL;
    }
}

/* Counts from the operand, one byte behind the opcode; 0 for what doesn't jump. */
static int distance_of_jump(const uint8_t *pc, const JSOpCode *info) {
    switch (info->fmt) {
        case OP_FMT_label: return get_u32(pc + 1);
        case OP_FMT_label16: return get_i16(pc + 1);
        case OP_FMT_label8: return get_i8(pc + 1);
        default: return 0;
    }
}

/* Follows the height of the stack up to the call. The function is what the last instruction has put at its place.
   `heights` has room for each byte, and is all -1. */
static JSAtom name_called_at(JSFunctionBytecode *b, int end, int16_t *heights) {
    /* Lies behind the heights in the same block, whose count is rounded up to an even one so that
       the ints are aligned. An instruction has at least one byte and adds one entry at most, so
       there is room for all. */
    struct {
        int pushed_to; /* the height that the instruction has left */
        int at;
    } *const pushes = (void *)(heights + b->byte_code_len + (b->byte_code_len & 1));
    int count = 0, height = 0;
    for (int at = 0; at < end;) {
        const uint8_t *pc = b->byte_code_buf + at;
        const JSOpCode *info = &short_opcode_info(*pc);
        /* Behind a goto or a return the running count means nothing; what an earlier jump has
           noted for this place counts instead. */
        if (heights[at] >= 0) height = heights[at];
        int popped = info->n_pop;
        if (info->fmt == OP_FMT_npop || info->fmt == OP_FMT_npop_u16) popped += get_u16(pc + 1);
        /* call0 to call3 have the number of arguments in the opcode, the longer forms in their
           operand. */
        if (info->fmt == OP_FMT_npopx) popped += *pc - OP_call0;
        if (at + info->size == end) {
            const int is_method = *pc == OP_call_method || *pc == OP_tail_call_method;
            const int is_call = is_method || *pc == OP_call || *pc == OP_tail_call || *pc == OP_call_constructor ||
                                info->fmt == OP_FMT_npopx;
            /* For a.b(1), a leaves the height at 1, b at 2 and the argument at 3. The call pops 3,
               and the object lies below the function, so place is 3 - 3 + 1 = 1, and the read of
               b, which left 2, matches. */
            const int place = height - popped + is_method;
            /* Backwards, since earlier entries of the same height may be of values that are long
               gone. */
            while (is_call && count--) {
                if (pushes[count].pushed_to == place + 1) {
                    pc = b->byte_code_buf + pushes[count].at;
                    return name_read_at(b, pc, &short_opcode_info(*pc));
                }
            }
            return JS_ATOM_NULL;
        }
        height += info->n_push - popped;
        if (info->n_push) {
            pushes[count].pushed_to = height;
            pushes[count++].at = at;
        }
        const int jump = distance_of_jump(pc, info);
        /* Only forward: what lies behind has been passed already. A jump at 10 with a distance of
           7 notes the height for 18. */
        if (jump > 0 && at + 1 + jump < b->byte_code_len) heights[at + 1 + jump] = height;
        at += info->size;
    }
    return JS_ATOM_NULL;
}

static JSAtom script_called_name(JSContext *ctx, const JSStackFrame *f) {
    JSFunctionBytecode *b = JS_GetFunctionBytecode(f->cur_func);
    JSAtom name = JS_ATOM_NULL;
    /* Keeps the block below to 640 KB; longer functions get the error without a name. */
    enum { LARGEST = 1 << 16 };
    if (b && f->cur_pc && b->byte_code_len < LARGEST) {
        const size_t size = (b->byte_code_len + 1) * (sizeof(int16_t) + 2 * sizeof(int));
        /* Unlike js_malloc, this throws nothing when memory is short: the name is left out, and
           the caller's error stays the only one. */
        int16_t *heights = js_malloc_rt(ctx->rt, size);
        if (heights) memset(heights, -1, size);
        if (heights) name = name_called_at(b, f->cur_pc - b->byte_code_buf, heights);
        js_free_rt(ctx->rt, heights);
    }
    /* Lent by the function's bytecode: the caller doesn't free it. */
    return name;
}

/* Of what drawing contexts have in browsers. */
static const char *replacement_of(const char *name) {
    /* Found by the name alone, whatever the object is. Each text begins with a colon, as it
       follows the message directly. */
    static const struct {
        const char *name, *instead;
    } rows[] = {
        {"getImageData", ": new Graphics.Image(width, height, \"transparent\", g => g.drawImage(canvas, -x, -y)) has the "
                         "pixels, by toBytes(\"bgra\")"},
        {"createPattern", ": Graphics.Brush.createTile(image) makes one"},
        {"roundRect", ": a Path2D has it, for fill(path) and stroke(path)"},
    };
    for (size_t i = 0; i < countof(rows); i++) {
        if (!strcmp(name, rows[i].name)) return rows[i].instead;
    }
    return "";
}

/* A call of roundRect on an object without it gives "roundRect is not a function: a Path2D has it,
   for fill(path) and stroke(path)". */
static JSValue script_throw_no_function(JSContext *ctx) {
    const JSStackFrame *f = ctx->rt->current_stack_frame;
    const JSAtom name = f ? script_called_name(ctx, f) : JS_ATOM_NULL;
    if (name == JS_ATOM_NULL) return JS_ThrowTypeError(ctx, "not a function");
    char room[ATOM_GET_STR_BUF_SIZE];
    const char *const text = JS_AtomGetStr(ctx, room, sizeof room, name);
    return JS_ThrowTypeError(ctx, "%s is not a function%s", text, replacement_of(text));
}
