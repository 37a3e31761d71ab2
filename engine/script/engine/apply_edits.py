#!/usr/bin/env python3
"""Applies our changes to the fetched QuickJS 2024-01-13.

    apply_edits.py QUICKJS_FOLDER OUTPUT_FOLDER

Each edit names the text it hangs on. That text must occur exactly once; otherwise nothing is written and the build
stops. The edits only hook in: what they call is in the files that script_engine.c includes.
"""
import pathlib
import sys
from typing import NamedTuple

BEFORE, AFTER, INSTEAD = range(3)


class edit(NamedTuple):
    anchor: str
    where: int
    text: str


EDITS = {
    'quickjs-opcode.h': [
        edit('DEF(            nop, 1, 0, 0, none) \n', BEFORE,
             'DEF(    script_line, 5, 0, 0, u32)\n'       # a line marker that stays in the code
             'DEF(script_quantity, 2, 1, 1, u8)\n'),      # a number becomes a quantity of this unit
    ],
    'quickjs-atom.h': [
        edit('DEF(with, "with")\n', AFTER,
             'DEF(source_file, "__FILE__")\nDEF(source_dir, "__DIR__")\n'
             'DEF(source_func, "__FUNC__")\nDEF(source_line, "__LINE__")\n'),
    ],
    'libregexp.c': [
        # Some patterns try more ways than anybody can wait for.
        edit('    StackInt *stack_buf;\n\n    if (unlikely((s->state_stack_len + 1) > s->state_stack_size)) {\n', INSTEAD,
             '    StackInt *stack_buf;\n\n    if (script_regexp_ends(s->opaque, 0))\n        return -1;\n'
             '    if (unlikely((s->state_stack_len + 1) > s->state_stack_size)) {\n'),
        edit('                if (q < quant_min)\n                    goto no_match;\n', BEFORE,
             '                if (script_regexp_ends(s->opaque, (int)q))\n                    return -1;\n'),
        edit('    last_atom_start = -1;\n    last_capture_count = 0;\n    p = s->buf_ptr;\n', BEFORE,
             '    if (script_regexp_ends(s->opaque, 0))\n        return re_parse_out_of_memory(s);\n'),
        # Each alternative moves all before it.
        edit('static int re_parse_disjunction(REParseState *s, BOOL is_backward_dir);\n', BEFORE,
             'int script_regexp_ends(void *opaque, int passed);\n'),
        edit('        /* insert a split before the first alternative */\n', BEFORE,
             '        if (script_regexp_ends(s->opaque, len))\n            return re_parse_out_of_memory(s);\n'),
        # What is tried as seldom as possible, as in /()*?a/, must get on with each time, too.
        edit('                add_zero_advance_check = FALSE;\n', INSTEAD,
             '                add_zero_advance_check = re_need_check_advance(s->byte_code.buf + last_atom_start,\n'
             '                                                               s->byte_code.size - last_atom_start);\n'),
    ],
    'libunicode.c': [
        # Marks are sorted and joined by looking at all before them. No letter has so many.
        edit('static void sort_cc(int *buf, int len)\n', BEFORE, 'enum { SCRIPT_MOST_MARKS = 1000 };\n'),
        edit('                if (cc1 == 0)\n                    break;\n                k = j - 1;\n', INSTEAD,
             '                if (cc1 == 0 || j - start > SCRIPT_MOST_MARKS)\n                    break;\n                k = j - 1;\n'),
        edit('            if (cc >= last_cc)\n                goto next;\n', INSTEAD,
             '            if (cc >= last_cc || out_len - starter_pos > SCRIPT_MOST_MARKS)\n                goto next;\n'),
    ],
    # Numbers may be long, but not so long that nobody could count their digits.
    'libbf.h': [
        edit('#define BF_PREC_MAX (((limb_t)1 << (LIMB_BITS - 2)) - 2)\n', INSTEAD,
             '#define BF_PREC_MAX ((limb_t)1 << 26) /* digits or bits that somebody may ask for */\n'),
        edit('#define BF_PREC_INF (BF_PREC_MAX + 1)', INSTEAD, '#define BF_PREC_INF (((limb_t)1 << (LIMB_BITS - 2)) - 1)'),
    ],
    'libbf.c': [
        # Where there is no memory, no number comes out, and none will ever be precise enough.
        edit('            if (bf_can_round(r, prec, rnd_mode, prec1)) {\n                ret = BF_ST_INEXACT;\n', BEFORE,
             '            if (r->len == 0)\n                return bf_is_nan(r) ? BF_ST_MEM_ERROR : ret;\n'),
        edit('        prec1 = prec + ziv_extra_bits;\n        if (c->prec < prec1) {\n', INSTEAD,
             '        prec1 = prec + ziv_extra_bits;\n        if (prec1 > BF_PREC_MAX) {\n            bf_set_nan(T);\n'
             '            return BF_ST_MEM_ERROR;\n        }\n        if (c->prec < prec1) {\n'),
        edit('        bf_set(T, &c->val);\n', AFTER,
             '        if (T->len == 0) {\n            c->prec = 0;\n            return BF_ST_MEM_ERROR;\n        }\n'),
        # Nobody reads these digits, but writing them takes years.
        edit('            fmt = flags & BF_FTOA_FORMAT_MASK;\n', AFTER,
             '            if (fmt == BF_FTOA_FORMAT_FRAC && a2->expn > (slimb_t)BF_PREC_MAX)\n                goto fail;\n'),
        edit('            if (unlikely(expn > ((BF_RAW_EXP_MAX - 2 - 9) / 10))) {\n', AFTER,
             '                if (a != r)\n                    bf_delete(a);\n'),
        # A decimal is read into the result itself, which is freed by what follows.
        edit('            ret = BF_ST_MEM_ERROR;\n            if (!radix_bits)\n', INSTEAD,
             '            ret = BF_ST_MEM_ERROR;\n            if (a != r)\n'),
        edit('    if (p == p_start) {\n        ret = 0;\n        if (!radix_bits)\n', INSTEAD,
             '    if (p == p_start) {\n        ret = 0;\n        if (a != r)\n'),
    ],
    'quickjs.c': [
        # ---- What is called from below, and the records that grow
        edit('static JSValue JS_CallInternal(JSContext *ctx, JSValueConst func_obj,', BEFORE,
             '#include "engine_hooks.h"\n'),
        edit('    JSValue *cur_sp;\n} JSStackFrame;\n', INSTEAD,
             '    JSValue *cur_sp;\n    JSValue script_this; /* not counted */\n'
             '    union {\n        JSContext *script_caller; /* of a native function */\n'
             '        const void *script_place; /* on the stack, for generators: their frames lie elsewhere */\n    };\n'
             '} JSStackFrame;\n'),
        edit('typedef struct JSFunctionDef {\n    JSContext *ctx;\n', AFTER,
             '    ScriptNote note; /* the last one in this function */\n'),

        # ---- Numbers and dates ask nothing of the C library: it follows the language of the host, and clocks are changed
        edit('        d = strtod(str, NULL);\n', INSTEAD, '        d = script_read_number(str);\n'),
        edit('            js_fcvt(buf, JS_DTOA_BUF_SIZE, d, n_digits);\n', INSTEAD,
             '            script_write_fixed(d, n_digits, buf, JS_DTOA_BUF_SIZE);\n'),
        edit('            k = js_ecvt(d, n_digits, &decpt, &sign, buf1, is_fixed);\n', INSTEAD,
             '            sign = d < 0;\n            k = script_write_digits(fabs(d), is_fixed ? n_digits : 0, buf1, &decpt);\n'),
        edit('    return js_dtoa(ctx, d, base, 0, JS_DTOA_VAR_FORMAT);\n', BEFORE,
             '    if (base != 10 && isfinite(d) && (d != trunc(d) || fabs(d) > MAX_SAFE_INTEGER)) {\n'
             '        char text[script_radix_room];\n        script_write_in_radix(d, base, text);\n'
             '        return JS_NewString(ctx, text);\n    }\n'),
        edit('        localtime_r(&ti, &tm);\n        res = -tm.tm_gmtoff / 60;\n', INSTEAD,
             '        res = -script_utc_offset(ti);\n'),
        edit('        d += getTimezoneOffset(d) * 60000;\n', INSTEAD, '        d = script_time_of_clock(d);\n'),

        # ---- Numbers with a unit: 10px, 45deg, 2s. They come before the suffixes n, l and m.
        edit('            s->token.u.num.exponent = 0;\n', AFTER,
             '            if (!script_scan_quantity(s, &p, flags, &ret))\n'),
        edit('            {\n                if (emit_push_const(s, val, 0) < 0)\n                    return -1;\n            }\n', AFTER,
             '            script_emit_unit(s);\n'),
        edit('        CASE(OP_rest):\n', BEFORE,
             '        CASE(OP_script_quantity):\n            if (script_make_quantity(ctx, sp, *pc++))\n'
             '                goto exception;\n            BREAK;\n'),

        # ---- Operators of value classes, whatever the other operand is
        edit('    JSValueConst args[2];\n    \n    if (!ctx->allow_operator_overloading)\n        return 0;\n    \n'
             '    opset2_obj = JS_UNDEFINED;\n', INSTEAD,
             '    JSValueConst args[2];\n    int own = script_binary_operator(ctx, pret, op1, op2, op);\n\n'
             '    if (own || !ctx->allow_operator_overloading)\n        return own;\n    \n'
             '    opset2_obj = JS_UNDEFINED;\n'),
        edit('    JSObject *p;\n\n    if (!ctx->allow_operator_overloading)\n        return 0;\n    \n'
             '    opset1_obj = JS_GetProperty(ctx, op1, JS_ATOM_Symbol_operatorSet);\n', INSTEAD,
             '    JSObject *p;\n    int own = script_unary_operator(ctx, pret, op1, op);\n\n'
             '    if (own || !ctx->allow_operator_overloading)\n        return own;\n    \n'
             '    opset1_obj = JS_GetProperty(ctx, op1, JS_ATOM_Symbol_operatorSet);\n'),
        edit('    /* XXX: allow custom operators */\n    op1 = sp[-1];\n    op1 = JS_ToNumericFree(ctx, op1);\n', INSTEAD,
             '    op1 = sp[-1];\n    if (!script_has_operators(op1))\n        op1 = JS_ToNumericFree(ctx, op1);\n'),

        # ~x has one, too.
        edit('    case OP_dec:\n        return JS_OVOP_DEC;\n', AFTER, '    case OP_not:\n        return JS_OVOP_NOT;\n'),
        # ++x, whose operator throws: its value isn't on the stack, where somebody would free it.
        edit('js_call_unary_op_fallback(ctx, &val, op1, op);\n        if (ret < 0)\n            return -1;\n', INSTEAD,
             'js_call_unary_op_fallback(ctx, &val, op1, op);\n        if (ret < 0) {\n            JS_FreeValue(ctx, op1);\n'
             '            goto exception;\n        }\n'),

        # ---- Markup in expressions
        edit('    case TOK_TEMPLATE:\n        if (js_parse_template(s, 0, NULL))\n', BEFORE,
             "    case '<':\n        if (script_parse_markup(s))\n            return -1;\n        break;\n"
             "    case '@':\n        if (script_parse_marked_string(s))\n            return -1;\n        break;\n"
             '    case TOK_SOURCE_FILE: case TOK_SOURCE_DIR: case TOK_SOURCE_FUNC: case TOK_SOURCE_LINE:\n'
             '        if (script_parse_source_constant(s))\n            return -1;\n        break;\n'),
        # The look-ahead for arrow functions and destructuring steps over it.
        edit('        case TOK_DIV_ASSIGN:\n            tok_len = 2;\n            goto parse_regexp;\n', BEFORE,
             "        case '<':\n            if (is_regexp_allowed(last_tok) && script_skip_markup(s))\n"
             '                goto done;\n            break;\n'),
        edit('    OP_SPECIAL_OBJECT_IMPORT_META,\n', AFTER, '    OP_SPECIAL_OBJECT_MARKUP_FUNCTION,\n'),
        edit('                case OP_SPECIAL_OBJECT_IMPORT_META:\n', BEFORE,
             '                case OP_SPECIAL_OBJECT_MARKUP_FUNCTION:\n'
             '                    *sp++ = script_markup_function(ctx);\n                    break;\n'),

        # ---- Notes for translators. A look-ahead reads them too early, so they belong to the position.
        edit("    case '/':\n        if (p[1] == '*') {\n            /* comment */\n", AFTER,
             "            if (p[2] == '@')\n                script_note(s, p + 3);\n"),
        edit('    BOOL got_lf;\n    const uint8_t *ptr;\n} JSParsePos;\n', INSTEAD,
             '    BOOL got_lf;\n    const uint8_t *ptr;\n    ScriptNote note;\n} JSParsePos;\n'),
        edit('    sp->got_lf = s->got_lf;\n    return 0;\n', BEFORE, '    sp->note = s->cur_func->note;\n'),
        edit('    s->got_lf = sp->got_lf;\n    return next_token(s);\n', BEFORE, '    s->cur_func->note = sp->note;\n'),

        # ---- Where the source stands
        edit('    TOK_WITH,\n', AFTER, '    TOK_SOURCE_FILE, TOK_SOURCE_DIR, TOK_SOURCE_FUNC, TOK_SOURCE_LINE,\n'),
        edit('    s->line_num = 1;\n    s->buf_ptr = (const uint8_t *)input;\n', INSTEAD,
             '    s->line_num = script_first_line(ctx);\n    s->buf_ptr = (const uint8_t *)input;\n'),

        # ---- For debuggers: lines as they are reached, `debugger`, and `this` of every frame
        edit('            line_num = get_u32(bc_buf + pos + 1);\n            break;\n\n        case OP_label:\n', INSTEAD,
             '            line_num = get_u32(bc_buf + pos + 1);\n            if (line_num && script_keeps_lines(ctx)) {\n'
             '                dbuf_putc(&bc_out, OP_script_line);\n                dbuf_put_u32(&bc_out, line_num);\n'
             '                add_pc2line_info(s, bc_out.size, line_num);\n            }\n            break;\n\n'
             '        case OP_label:\n'),
        edit('        CASE(OP_rest):\n', BEFORE,
             '        CASE(OP_script_line):\n            sf->cur_pc = pc + 4;\n'
             '            script_line_reached(ctx, b, get_u32(pc));\n            pc += 4;\n            BREAK;\n'),
        edit('        /* currently no debugger, so just skip the keyword */\n', INSTEAD, '        script_emit_stop(s);\n'),
        edit('    sf->js_mode = b->js_mode;\n    arg_buf = argv;\n', BEFORE, '    sf->script_this = this_obj;\n'),
        edit('            if (s->throw_flag)\n                goto exception;\n', BEFORE,
             '            sf->script_this = s->this_val;\n            sf->script_place = &sf_s;\n'),
        edit('    sf->cur_func = (JSValue)func_obj;\n    sf->arg_count = argc;\n    arg_buf = argv;\n', BEFORE,
             '    sf->script_this = this_obj;\n'),

        # ---- A job keeps its page's context; whoever runs it, lets go of that
        edit('    e->ctx = ctx;\n    e->job_func = job_func;\n', INSTEAD, '    e->ctx = JS_DupContext(ctx);\n    e->job_func = job_func;\n'),
        edit('            JS_FreeValueRT(rt, e->argv[i]);\n        js_free_rt(rt, e);\n', INSTEAD,
             '            JS_FreeValueRT(rt, e->argv[i]);\n        JS_FreeContext(e->ctx);\n        js_free_rt(rt, e);\n'),

        # ---- Hooks of classes may leave a name to the ordinary way
        edit('            if (em && em->has_property) {\n                /* has_property can free the prototype */\n'
             '                obj1 = JS_DupValue(ctx, JS_MKPTR(JS_TAG_OBJECT, p));\n'
             '                ret = em->has_property(ctx, obj1, prop);\n                JS_FreeValue(ctx, obj1);\n'
             '                return ret;\n            }\n', INSTEAD,
             '            if (em && !p->fast_array)\n                return script_has_by_hooks(ctx, em, p, prop);\n'),
        edit('                    return em->define_own_property(ctx, JS_MKPTR(JS_TAG_OBJECT, p),\n'
             '                                                   prop, val, getter, setter, flags);\n', INSTEAD,
             '                    ret = em->define_own_property(ctx, JS_MKPTR(JS_TAG_OBJECT, p),\n'
             '                                                  prop, val, getter, setter, flags);\n'
             '                    if (ret != SCRIPT_ORDINARY)\n                        return ret;\n'
             '                    if (find_own_property(&pr, p, prop)) /* meanwhile */\n'
             '                        return JS_DefineProperty(ctx, JS_MKPTR(JS_TAG_OBJECT, p), prop, val, getter, setter, flags);\n'),
        # They may run scripts that take away the object, what it inherits from, or some of its names.
        edit('                        JS_FreeValue(ctx, obj1);\n                        if (ret < 0)\n                            return JS_EXCEPTION;\n', BEFORE,
             '                        if (!ret)\n'
             '                            return script_get_inherited(ctx, obj1, prop, this_obj, throw_ref_error);\n'),
        edit('                        JS_FreeValue(ctx, obj1);\n                        if (ret < 0) {\n                            JS_FreeValue(ctx, val);\n', BEFORE,
             '                        if (!ret) {\n                            obj = script_next_prototype(ctx, obj1);\n'
             '                            if (JS_IsNull(obj))\n                                break;\n'
             '                            return script_set_inherited(ctx, obj, prop, val, this_obj, flags);\n'
             '                        }\n'),
        edit('    num_keys_count = 0;\n    str_keys_count = 0;\n    sym_keys_count = 0;\n    exotic_keys_count = 0;\n'
             '    exotic_count = 0;\n    tab_exotic = NULL;\n', INSTEAD,
             '    exotic_keys_count = 0;\n    exotic_count = 0;\n    tab_exotic = NULL;\n    int is_counted_again = 0;\n'
             ' count:\n    num_keys_count = 0;\n    str_keys_count = 0;\n    sym_keys_count = 0;\n'),
        edit('            if (em && em->get_own_property_names) {\n', INSTEAD,
             '            if (em && em->get_own_property_names && !tab_exotic) {\n'),
        edit('    /* fill them */\n', BEFORE, '    if (tab_exotic && !is_counted_again++)\n        goto count;\n\n'),

        # ---- The runtime hears of names that may be those of handlers
        edit('    rt->atom_count++;\n\n    if (atom_type != JS_ATOM_TYPE_SYMBOL) {\n', BEFORE,
             '    if (str)\n        script_name_made(rt, p);\n'),

        # ---- Arrays may contain themselves
        edit('    JS_CFUNC_MAGIC_DEF("join", 1, js_array_join, 0 ),\n', INSTEAD,
             '    JS_CFUNC_MAGIC_DEF("join", 1, script_join_array, 0 ),\n'),
        edit('    JS_CFUNC_MAGIC_DEF("toLocaleString", 0, js_array_join, 1 ),\n', INSTEAD,
             '    JS_CFUNC_MAGIC_DEF("toLocaleString", 0, script_join_array, 1 ),\n'),

        # ---- Deep objects are an error for JSON.stringify, as for JSON.parse
        edit('    prop = JS_UNDEFINED;\n\n    switch (JS_VALUE_GET_NORM_TAG(val)) {\n    case JS_TAG_OBJECT:\n', AFTER,
             '        if (js_check_stack_overflow(ctx->rt, 0)) {\n            JS_ThrowStackOverflow(ctx);\n'
             '            goto exception;\n        }\n'),

        # ---- break ends the loop around it, and no labelled block. A generator may wait within what a loop goes through.
        edit('            (name == JS_ATOM_NULL || top->label_name == name)) {\n            emit_goto(s, OP_goto, top->label_break);\n', INSTEAD,
             '            (name == JS_ATOM_NULL ? top->label_cont != -1 || top->label_name == JS_ATOM_NULL\n'
             '                                  : top->label_name == name)) {\n            emit_goto(s, OP_goto, top->label_break);\n'),
        edit('        break_entry.has_iterator = is_for_of = TRUE;\n        break_entry.drop_count += 2;\n', INSTEAD,
             '        is_for_of = TRUE;\n'),
        edit('    if (is_for_of) {\n        if (is_async)\n            emit_op(s, OP_for_await_of_start);\n', BEFORE,
             '    break_entry.has_iterator = is_for_of;\n    break_entry.drop_count += is_for_of ? 2 : 0;\n'),

        # Jumps go where their way ends. One that goes round in circles stays: the others may have gone already.
        edit('    int i, pos, op;\n\n    update_label(s, label, -1);\n', INSTEAD,
             '    int i, pos, op, wanted = label;\n\n    update_label(s, label, -1);\n'),
        edit('    /* cycle detected, could issue a warning */\n', INSTEAD, '    label = wanted;\n'),
        # Nor does it go where nobody else goes: that may have been left out.
        edit('    *pop = op;\n    update_label(s, label, +1);\n', INSTEAD,
             '    *pop = op;\n    if (s->label_slots[label].ref_count == 0 && s->label_slots[label].addr == -1)\n'
             '        label = wanted;\n    update_label(s, label, +1);\n'),

        # ---- What a generator returns is nothing for loops and lists
        edit('    if (done != 2) {\n        *pdone = done;\n', AFTER,
             '        if (done) {\n            JS_FreeValue(ctx, obj);\n            return JS_UNDEFINED;\n        }\n'),

        # ---- A text that would be too long takes nothing along
        edit('    if (n > JS_STRING_LEN_MAX) {\n        JS_ThrowInternalError(ctx, "string too long");\n        goto fail2;\n', INSTEAD,
             '    if (n > JS_STRING_LEN_MAX) {\n        JS_ThrowInternalError(ctx, "string too long");\n        goto fail3;\n'),

        # ---- Errors name what they mean
        # They look where the function stands, also when it has called nothing yet.
        edit('    ctx = b->realm; /* set the current realm */\n', BEFORE, '    sf->cur_pc = pc + 1;\n'),
        edit('            return JS_ThrowTypeError(caller_ctx, "not a function");\n', INSTEAD,
             '            return script_throw_no_function(caller_ctx);\n'),
        edit('        not_a_function:\n            return JS_ThrowTypeError(ctx, "not a function");\n', INSTEAD,
             '        not_a_function:\n            return script_throw_no_function(ctx);\n'),
        edit('                       JSValueConst this_obj, JSValue val, int flags)\n{\n    JSValue ret, func;\n    if (likely(setter)) {\n', INSTEAD,
             '                       JSValueConst this_obj, JSValue val, int flags, JSAtom prop)\n{\n    JSValue ret, func;\n    if (likely(setter)) {\n'),
        edit('            JS_ThrowTypeError(ctx, "no setter for property");\n            return -1;\n        }\n        return FALSE;\n    }\n}\n', INSTEAD,
             '            JS_ThrowTypeErrorAtom(ctx, "no setter for property \'%s\'", prop);\n'
             '            return -1;\n        }\n        return FALSE;\n    }\n}\n'
             '#define call_setter(ctx, setter, this_obj, val, flags) call_setter(ctx, setter, this_obj, val, flags, prop)\n'),

        edit('        JS_ThrowSyntaxError(ctx, "Could not find export \'%s\' in module \'%s\'",\n', INSTEAD,
             '        JS_ThrowSyntaxError(ctx, !strcmp(JS_AtomGetStr(ctx, buf1, sizeof(buf1), m->module_name), "@sys")\n'
             '                            ? "Could not find export \'%s\' in module \'%s\': the host allows it by '
             'FENLOW_SCRIPT_FEATURES"\n'
             '                            : "Could not find export \'%s\' in module \'%s\'",\n'),

        edit('            if (js_parse_expect(s, \'(\'))\n                return -1;\n            if (!accept_lparen)\n', BEFORE,
             '            if (s->token.val != \'(\' && !s->is_module)\n'
             '                return js_parse_error(s, "only modules import: <script type=\\"module\\">");\n'),

        # ---- A ninth kind of error, and the end of a context
        edit('    JS_NATIVE_ERROR_COUNT, /* number', BEFORE, '    JS_ASSERTION_ERROR,\n'),
        edit('    "InternalError", "AggregateError",\n', AFTER, '    "Assertion failed",\n'),
        edit('    assert(ctx->header.ref_count == 0);\n', AFTER, '    script_context_ended(ctx);\n'),

        # ---- Damaged records refer to objects that are gone, or that aren't there yet
        edit('        s->objects[s->objects_count++] = p;\n', INSTEAD,
             '        s->objects[s->objects_count++] = p;\n        if (p)\n            p->header.ref_count++;\n'),
        edit('        s->objects[idx] = JS_VALUE_GET_OBJ(obj);\n', INSTEAD,
             '        s->objects[idx] = JS_VALUE_GET_OBJ(JS_DupValue(ctx, obj));\n'),
        edit('    js_free(s->ctx, s->objects);\n', BEFORE,
             '    for(i = 0; i < s->objects_count; i++) {\n        if (s->objects[i])\n'
             '            JS_FreeValue(s->ctx, JS_MKPTR(JS_TAG_OBJECT, s->objects[i]));\n    }\n'),
        edit('            if (val >= s->objects_count) {\n', INSTEAD,
             '            if (val >= s->objects_count || !s->objects[val]) {\n'),
        # Their numbers may have digits that no calculation leaves behind.
        edit('    bc_read_trace(s, "}\\n");\n    return obj;\n fail:\n    JS_FreeValue(s->ctx, obj);\n    return JS_EXCEPTION;\n}\n\n'
             'static JSValue JS_ReadObjectRec(BCReaderState *s);\n', BEFORE, '    script_correct_number(a, tag);\n'),

        # ---- Several runtimes on one thread (runtimes.c): strings and the shapes of objects know theirs
        edit('#define JS_ATOM_HASH_MASK  ((1 << 30) - 1)\n', INSTEAD, '#define JS_ATOM_HASH_MASK  ((1 << 19) - 1)\n'),
        edit('    uint32_t hash : 30;\n', INSTEAD,
             '    uint32_t hash : 19;\n    uint32_t script_is_written : 1; /* script_is_written_text */\n'
             '    uint32_t script_number : 10; /* of its runtime */\n'),
        edit('    str->atom_type = 0;\n', AFTER, '    str->script_is_written = 0;\n    str->script_number = rt->script_number;\n'),
        edit('    p->hash = h;\n    p->hash_next = i;   /* atom_index */\n', BEFORE,
             '    p->script_is_written = 0;\n    p->script_number = rt->script_number;\n'),
        edit('    h->gc_obj_type = type;\n', AFTER,
             '    if (type != JS_GC_OBJ_TYPE_JS_OBJECT)\n        h->dummy2 = rt->script_number;\n'),
        edit('    m->header.ref_count = 1;\n    m->module_name = name;\n', AFTER, '    m->script_number = ctx->rt->script_number;\n'),
        edit('struct JSModuleDef {\n    JSRefCountHeader header; /* must come first, 32-bit */\n', AFTER,
             '    int script_number;\n'),

        # Builds with assertions end where a value has come to another runtime.
        edit('    assert(p->ref_count > 0);\n    p->ref_count--;\n    if (p->ref_count == 0 && p->mark == 1) {\n', BEFORE,
             '    assert(script_is_of(rt, p));\n'),
        edit('    uint32_t tag = JS_VALUE_GET_TAG(v);\n\n#ifdef DUMP_FREE\n', INSTEAD,
             '    uint32_t tag = JS_VALUE_GET_TAG(v);\n\n    assert(script_may_have(rt, v));\n#ifdef DUMP_FREE\n'),

        # ---- Pages that nobody trusts (strangers.c)
        edit('    /* when the counter reaches zero, JSRutime.interrupt_handler is called */\n', BEFORE,
             '    long script_tick; /* of the clock, when a stranger last called a native function */\n'),
        edit('    prev_sf = rt->current_stack_frame;\n    sf->prev_frame = prev_sf;\n    rt->current_stack_frame = sf;\n'
             '    ctx = p->u.cfunc.realm; /* change the current realm */\n', BEFORE,
             '    sf->script_caller = ctx;\n'),

        # Objects know whether a script spells them out or they have come to it (script_is_written), and whether they are
        # of another runtime than that of the programs (script_is_apart)
        edit('    uint8_t mark : 4; /* used by the GC */\n', INSTEAD,
             '    uint8_t mark : 2; /* used by the GC */\n'
             '    uint8_t script_is_written : 1, script_is_apart : 1; /* of objects */\n'),
        edit('    p->is_HTMLDDA = 0;\n', AFTER,
             '    p->header.script_is_written = 0;\n    p->header.script_is_apart = ctx->rt->script_number != 0;\n'),
        edit('        CASE(OP_object):\n            *sp++ = JS_NewObject(ctx);\n'
             '            if (unlikely(JS_IsException(sp[-1])))\n                goto exception;\n', AFTER,
             '            JS_VALUE_GET_OBJ(sp[-1])->header.script_is_written = 1;\n'),
        # Its names stay written ones as long as nobody gives it a value by any other.
        edit('                pc += 4;\n\n                ret = JS_SetPropertyInternal(ctx, sp[-2], atom, sp[-1], sp[-2],\n'
             '                                             JS_PROP_THROW_STRICT);\n', INSTEAD,
             '                pc += 4;\n\n                ret = JS_SetPropertyInternal(ctx, sp[-2], atom, sp[-1], sp[-2],\n'
             '                                             JS_PROP_THROW_STRICT | SCRIPT_NAME_IS_WRITTEN);\n'),
        edit('                ret = JS_DefinePropertyValue(ctx, sp[-2], atom, sp[-1],\n'
             '                                             JS_PROP_C_W_E | JS_PROP_THROW);\n', INSTEAD,
             '                ret = JS_DefinePropertyValue(ctx, sp[-2], atom, sp[-1],\n'
             '                                             JS_PROP_C_W_E | JS_PROP_THROW | SCRIPT_NAME_IS_WRITTEN);\n'),
        edit('                                            getter, setter, flags);\n                }\n', INSTEAD,
             '                                            getter, setter, flags | (is_computed ? 0 : SCRIPT_NAME_IS_WRITTEN));\n'
             '                }\n'),
        edit('            emit_op(s, OP_push_atom_value);\n            emit_u32(s, atom);\n            return 0;\n', BEFORE,
             '            script_note_text(s->ctx, atom);\n'),
        # a["b"] is a.b
        edit('                emit_op(s, OP_get_super_value);\n            } else {\n                emit_op(s, OP_get_array_el);\n', INSTEAD,
             '                emit_op(s, OP_get_super_value);\n            } else if (!script_take_written_name(fd)) {\n'
             '                emit_op(s, OP_get_array_el);\n'),
        edit('            ret = JS_SetProperty(ctx, target, tab_atom[i].atom, val);\n        else\n'
             '            ret = JS_DefinePropertyValue(ctx, target, tab_atom[i].atom, val,\n'
             '                                         JS_PROP_C_W_E);\n', INSTEAD,
             '            ret = JS_SetPropertyInternal(ctx, target, tab_atom[i].atom, val, target,\n'
             '                                         JS_PROP_THROW | script_names_of(source));\n        else\n'
             '            ret = JS_DefinePropertyValue(ctx, target, tab_atom[i].atom, val,\n'
             '                                         JS_PROP_C_W_E | script_names_of(source));\n'),

        # ---- A stranger's script that goes on for too long ends, whatever it would catch
        edit('    BOOL ident_has_escape;\n    JSAtom atom;\n    \n', AFTER, '    if (js_poll_interrupts(s->ctx))\n        return -1;\n'),
        edit('    va_start(ap, fmt);\n    JS_ThrowError2(ctx, JS_SYNTAX_ERROR, fmt, ap, FALSE);\n', BEFORE,
             '    if (JS_IsUncatchableError(ctx, ctx->rt->current_exception))\n        return -1; /* it was cut short */\n'),
        edit('    line_num = 0; /* avoid warning */\n    for (pos = 0; pos < bc_len; pos = pos_next) {\n', INSTEAD,
             '    line_num = 0; /* avoid warning */\n    const int cost = script_lookup_cost(s);\n'
             '    for (pos = 0; pos < bc_len; pos = pos_next) {\n        ctx->interrupt_counter -= cost;\n'
             '        if (js_poll_interrupts(ctx))\n            goto fail;\n'),
        edit('    err = js_parse_program(s);\n', INSTEAD,
             '    ++ctx->rt->script_compiles;\n    err = js_parse_program(s);\n    --ctx->rt->script_compiles;\n'),
        edit('    /* create the function object and all the enclosed functions */\n    fun_obj = js_create_function(ctx, fd);\n', INSTEAD,
             '    ++ctx->rt->script_compiles;\n    fun_obj = js_create_function(ctx, fd);\n    --ctx->rt->script_compiles;\n'),
        edit('    re_bytecode_buf = lre_compile(&re_bytecode_len, error_msg,\n'
             '                                  sizeof(error_msg), str, len, re_flags, ctx);\n', INSTEAD,
             '    ++ctx->rt->script_compiles;\n    re_bytecode_buf = lre_compile(&re_bytecode_len, error_msg,\n'
             '                                  sizeof(error_msg), str, len, re_flags, ctx);\n    --ctx->rt->script_compiles;\n'),
        edit('    struct list_head job_list; /* list of JSJobEntry.link */\n', AFTER,
             '    struct list_head late_imports; /* of the same; script_import_waits */\n'
             '    int script_compiles;\n    int script_number;\n'),
        edit('    struct list_head loaded_modules; /* list of JSModuleDef.link */\n', AFTER, '    int loading_modules;\n'),
        edit('    init_list_head(&rt->job_list);\n\n    if (JS_InitAtoms(rt))\n', BEFORE, '    init_list_head(&rt->late_imports);\n'),
        # What an asynchronous function doesn't get begun with is no longer known to collections.
        edit('        js_free(ctx, s);\n        return NULL;\n    }\n    sf->cur_func = JS_DupValue(ctx, func_obj);\n', BEFORE,
             '        remove_gc_object(&s->header);\n'),
        edit('            JS_ThrowInternalError(ctx, "interrupted");\n', INSTEAD,
             '            ctx->interrupt_counter = 0; /* who waits for it ends, too */\n'
             '            JS_ThrowInternalError(ctx, "ended, as it took too much");\n'),

        # Long texts are found in a time that they can't stretch (text_search.c).
        edit('    ret = -1;\n    if (len >= v_len && inc * (stop - start) >= 0) {\n', INSTEAD,
             '    ret = -1;\n    if (len >= v_len && inc * (stop - start) >= 0 && v_len > SCRIPT_SHORT_NEEDLE) {\n'
             '        ret = script_find_text(p, p1, start, stop, inc);\n'
             '    } else if (len >= v_len && inc * (stop - start) >= 0) {\n'),
        edit('    if (start >= 0 && start <= stop) {\n        for (i = start;; i++) {\n', INSTEAD,
             '    if (start >= 0 && start < stop && v_len > SCRIPT_SHORT_NEEDLE) {\n'
             '        ret = script_find_text(p, p1, start, stop, 1) >= 0;\n'
             '    } else if (start >= 0 && start <= stop) {\n        for (i = start;; i++) {\n'),
        edit('    for (i = from, c = string_get(p2, 0); i + len2 <= len1; i = j + 1) {\n', BEFORE,
             '    if (len2 > SCRIPT_SHORT_NEEDLE)\n'
             '        return from + len2 <= len1 ? script_find_text(p1, p2, from, len1 - len2, 1) : -1;\n'),

        # What replaces others is read anew for each of them, and nobody goes on once all of it has become too long.
        edit("        j = string_indexof_char(rp, '$', i);\n", BEFORE,
             '        ctx->interrupt_counter -= rp->len >> 10;\n        if (js_poll_interrupts(ctx))\n            goto exception;\n'),
        edit('            string_buffer_concat_value(b, rep_str);\n', INSTEAD,
             '            if (string_buffer_concat_value(b, rep_str))\n                goto exception;\n'),
        edit('        string_buffer_concat_value_free(b, repl_str);\n', INSTEAD,
             '        if (string_buffer_concat_value_free(b, repl_str))\n            goto exception;\n'),

        # What works in the engine alone asks, too: on lists that say to be endless, in numbers of millions of digits.
        edit('    JSValue val = JS_UNDEFINED;\n    JSAtom prop;\n    int present;\n\n', AFTER,
             '    if (js_poll_interrupts(ctx)) {\n        *pval = val;\n        return -1;\n    }\n'),
        edit('    JSAtom prop;\n    JSValue val;\n\n    if ((uint64_t)idx <= INT32_MAX) {\n', INSTEAD,
             '    JSAtom prop;\n    JSValue val;\n\n    if (js_poll_interrupts(ctx))\n        return JS_EXCEPTION;\n'
             '    if ((uint64_t)idx <= INT32_MAX) {\n'),
        edit('    JSAtom prop;\n    int res;\n\n    if ((uint64_t)idx <= INT32_MAX) {\n', INSTEAD,
             '    JSAtom prop;\n    int res;\n\n    if (js_poll_interrupts(ctx)) {\n        JS_FreeValue(ctx, val);\n'
             '        return -1;\n    }\n    if ((uint64_t)idx <= INT32_MAX) {\n'),
        edit('    for (i = 0; i < tab_atom_count; i++) {\n        if (pexcl) {\n', INSTEAD,
             '    for (i = 0; i < tab_atom_count; i++) {\n        if (js_poll_interrupts(ctx))\n            goto exception;\n'
             '        if (pexcl) {\n'),
        edit('    for(j = i = 0; i < len; i++) {\n        JSAtom atom = atoms[i].atom;\n', AFTER,
             '        if (js_poll_interrupts(ctx))\n            goto exception;\n'),
        edit('        atomValue = JS_AtomToValue(ctx, props[i].atom);\n', BEFORE,
             '        if (js_poll_interrupts(ctx))\n            goto exception;\n'),
        edit('    return JS_GetPropertyValue(ctx, this_obj, JS_NewUint32(ctx, idx));\n', BEFORE,
             '    if (js_poll_interrupts(ctx))\n        return JS_EXCEPTION;\n'),
        edit('    obj = JS_IteratorNext2(ctx, enum_obj, method, argc, argv, &done);\n    if (JS_IsException(obj))\n        goto fail;\n', BEFORE,
             '    if (js_poll_interrupts(ctx)) {\n        *pdone = FALSE;\n        return JS_EXCEPTION;\n    }\n'),
        edit('    JSRuntime *rt = opaque;\n    return js_realloc_rt(rt, ptr, size);\n', INSTEAD,
             '    JSRuntime *rt = opaque;\n    return script_is_long_number(rt, size) ? NULL : js_realloc_rt(rt, ptr, size);\n'),

        edit('            rqsort(array_ptr, len, elt_size, cmpfun, &tsc);\n            if (tsc.exception)\n', INSTEAD,
             '            if (script_sort_numbers(ctx, array_ptr, len, elt_size, cmpfun))\n'),

        # A step on a long text, or on an object that inherits from thousands, is as long as many.
        edit('    len = min_int(p1->len, p2->len);\n    res = js_string_memcmp(p1, p2, len);\n', BEFORE,
             '    ctx->interrupt_counter -= min_int(p1->len, p2->len) >> 10;\n'),
        edit('        p = p->shape->proto;\n        if (!p)\n            break;\n    }\n    if (unlikely(throw_ref_error)) {\n', BEFORE,
             '        --ctx->interrupt_counter;\n'),
        edit('        if (!ap->str) {\n', BEFORE, '        if (js_poll_interrupts(ctx))\n            goto exception;\n'),

        # ---- Long numbers that find no memory, or no time
        edit('JS_CFUNC_DEF("parseFloat", 1, js_bigfloat_parseFloat )', INSTEAD,
             'JS_CFUNC_DEF("parseFloat", 2, js_bigfloat_parseFloat )'),
        edit('    bf_atof(a, str, NULL, radix, fe->prec, fe->flags);\n', INSTEAD,
             '    fe->status |= bf_atof(a, str, NULL, radix, fe->prec, fe->flags);\n'
             '    ret = script_made_number(ctx, ret, &fe->status);\n'),
        edit('                     BF_DIVREM_EUCLIDIAN) & BF_ST_INVALID_OP;\n', INSTEAD,
             '                     BF_DIVREM_EUCLIDIAN) & (BF_ST_INVALID_OP | BF_ST_MEM_ERROR);\n'),
        edit('                     BF_RNDZ) & BF_ST_INVALID_OP;\n', INSTEAD,
             '                     BF_RNDZ) & (BF_ST_INVALID_OP | BF_ST_MEM_ERROR);\n'),
        edit('    JS_FreeValue(ctx, op1);\n    return res;\n}', INSTEAD,
             '    JS_FreeValue(ctx, op1);\n    return script_made_number(ctx, res, &fe->status);\n}'),
        edit('    JS_FreeValue(ctx, op1);\n    JS_FreeValue(ctx, op2);\n    return res;\n}\n\n'
             'static const JSCFunctionListEntry js_bigfloat_funcs[] = {\n', INSTEAD,
             '    JS_FreeValue(ctx, op1);\n    JS_FreeValue(ctx, op2);\n    return script_made_number(ctx, res, &fe->status);\n}\n\n'
             'static const JSCFunctionListEntry js_bigfloat_funcs[] = {\n'),

        # Where there is no memory for an error, there is none for saying where it happened.
        edit('    if (add_backtrace) {\n        build_backtrace(ctx, obj, NULL, 0, 0);\n', INSTEAD,
             '    if (add_backtrace && !JS_IsNull(obj)) {\n        build_backtrace(ctx, obj, NULL, 0, 0);\n'),

        # ---- A function on one line has no table of lines
        edit('    if (!b->has_debug || !b->debug.pc2line_buf) {\n', INSTEAD,
             '    if (b->has_debug && !b->debug.pc2line_buf)\n        return b->debug.line_num;\n'
             '    if (!b->has_debug) {\n'),

        # ---- What a module throws belongs to whoever imports it
        edit('            *pvalue = JS_PromiseResult(ctx, promise);\n', BEFORE,
             '            script_rejection_taken(ctx, promise);\n'),

        # ---- An arrow function that only assigns something gives no answer to events
        edit('    BOOL arguments_allowed; /* true if the \'arguments\' identifier is allowed */\n', AFTER,
             '    BOOL script_assigns;\n'),
        edit('    /* XXX: 4 bits available */\n', INSTEAD, '    uint8_t script_assigns : 1;\n'),
        edit('            if (func_kind != JS_FUNC_NORMAL)\n                emit_op(s, OP_return_async);\n'
             '            else\n                emit_op(s, OP_return);\n\n            if (!(fd->js_mode & JS_MODE_STRIP)) {\n', BEFORE,
             '            fd->script_assigns = script_ends_by_assigning(fd);\n'),
        edit('    b->arguments_allowed = fd->arguments_allowed;\n', AFTER, '    b->script_assigns = fd->script_assigns;\n'),
        edit('    bc_set_flags(&flags, &idx, b->is_direct_or_indirect_eval, 1);\n', AFTER,
             '    bc_set_flags(&flags, &idx, b->script_assigns, 1);\n'),
        edit('    bc.is_direct_or_indirect_eval = bc_get_flags(v16, &idx, 1);\n', AFTER,
             '    bc.script_assigns = bc_get_flags(v16, &idx, 1);\n'),

        # ---- Patterns export their names
        edit('    BOOL ext_json; /* true if accepting JSON superset */\n', AFTER,
             '    JSFunctionDef *exporting; /* whose patterns do */\n'),
        edit('        set_val:\n            if (tok) {\n                if (js_define_var(s, var_name, tok))\n', INSTEAD,
             '        set_val:\n            if (tok) {\n                if (script_define_var(s, var_name, tok))\n'),
        edit('                        goto var_error;\n                    if (js_define_var(s, var_name, tok))\n', INSTEAD,
             '                        goto var_error;\n                    if (script_define_var(s, var_name, tok))\n'),
        edit('                if (js_parse_destructuring_element(s, tok, 0, TRUE, skip_bits & SKIP_HAS_ELLIPSIS, TRUE) < 0)\n'
             '                    return -1;\n            } else {\n', INSTEAD,
             '                if (export_flag)\n                    s->exporting = fd;\n'
             '                if (js_parse_destructuring_element(s, tok, 0, TRUE, skip_bits & SKIP_HAS_ELLIPSIS, TRUE) < 0)\n'
             '                    return -1;\n                if (export_flag)\n                    s->exporting = NULL;\n'
             '            } else {\n'),

        # What a module imports to export it is the other one's: its own variable has no place before both are linked.
        edit('            me->u.local.var_idx = idx;\n', AFTER, '            script_hand_export_on(ctx, m, me);\n'),
        edit('                js_resolve_export_throw_error(ctx, ret, m, me->export_name);\n', INSTEAD,
             '                js_resolve_export_throw_error(ctx, ret, m1, me->local_name);\n'),

        # ---- Getters of "then" may have a generator go on while it hands something out. Then it waits for something else.
        edit('    JSValue func_ret, value;\n\n    for(;;) {\n        if (list_empty(&s->queue))\n', INSTEAD,
             '    JSValue func_ret, value;\n    int is_restarted = s->state == JS_ASYNC_GENERATOR_STATE_EXECUTING;\n\n'
             '    for(;; is_restarted = 0) {\n        if (list_empty(&s->queue))\n'),
        edit('            /* only happens when restarting execution after await() */\n', AFTER,
             '            if (!is_restarted)\n                goto done;\n'),

        # ---- eval() in the arguments of a function that has no named ones: their scope is a number below -1
        edit('#define JS_MAX_LOCAL_VARS 65535\n', INSTEAD, '#define JS_MAX_LOCAL_VARS (65535 + ARG_SCOPE_END + 1)\n'),
        edit('                dbuf_put_u16(&bc_out, call_argc);\n                dbuf_put_u16(&bc_out, s->scopes[scope].first + 1);\n', INSTEAD,
             '                dbuf_put_u16(&bc_out, call_argc);\n'
             '                dbuf_put_u16(&bc_out, s->scopes[scope].first - ARG_SCOPE_END);\n'),
        edit('            dbuf_putc(&bc_out, op);\n            dbuf_put_u16(&bc_out, s->scopes[scope].first + 1);\n', INSTEAD,
             '            dbuf_putc(&bc_out, op);\n            dbuf_put_u16(&bc_out, s->scopes[scope].first - ARG_SCOPE_END);\n'),
        edit('                scope_idx = get_u16(pc + 2) - 1;\n', INSTEAD, '                scope_idx = get_u16(pc + 2) + ARG_SCOPE_END;\n'),
        edit('                scope_idx = get_u16(pc) - 1;\n', INSTEAD, '                scope_idx = get_u16(pc) + ARG_SCOPE_END;\n'),

        # ---- A collection may look at new arrays before getters have given them their items
        edit('        p->u.array.count = len;\n    }\n    return arr;\n', BEFORE,
             '        for (int64_t i = 0; i < len; i++)\n            p->u.array.u.values[i] = JS_UNDEFINED;\n'),

        # Big numbers refuse what filter() has found in an array that was taken away.
        edit('        res = JS_Invoke(ctx, arr, JS_ATOM_set, 1, args);\n        if (check_exception_free(ctx, res))\n            goto exception;\n', INSTEAD,
             '        res = JS_Invoke(ctx, arr, JS_ATOM_set, 1, args);\n        if (check_exception_free(ctx, res)) {\n'
             '            JS_FreeValue(ctx, arr);\n            goto exception;\n        }\n'),

        # ---- Arrays of bytes: a small negative number plus their length is their length, and their copies may overlap
        edit('                    d += len;\n                    if (d < 0)\n                        goto done;\n                    k = d;\n', INSTEAD,
             '                    d += len;\n                    if (d < 0)\n                        goto done;\n                    if (d < k)\n                        k = d;\n'),
        edit('            memcpy(p1->u.array.u.uint8_ptr,\n                   p->u.array.u.uint8_ptr + (start << shift),\n', INSTEAD,
             '            memmove(p1->u.array.u.uint8_ptr,\n                   p->u.array.u.uint8_ptr + (start << shift),\n'),

        # Functions that wait for a module may go after it.
        edit('    list_del(&m->link);\n    js_free(ctx, m);\n', INSTEAD,
             '    list_del(&m->link);\n    JS_FreeValue(ctx, JS_MKPTR(JS_TAG_MODULE, m));\n'),
        edit('        abort(); /* never freed here */\n', INSTEAD, '        js_free_rt(rt, JS_VALUE_GET_PTR(v));\n'),

        # A damaged record may have properties without a name, which collections don't see.
        edit('#ifdef DUMP_READ_OBJECT\n        bc_read_trace(s, "propname: "); print_atom(s->ctx, atom); printf("\\n");\n', BEFORE,
             '        if (atom == JS_ATOM_NULL) {\n            JS_ThrowSyntaxError(ctx, "invalid property name");\n            goto fail;\n        }\n'),

        # ---- Modules that can't be loaded
        edit('    /* XXX: should free all the unresolved dependencies */\n    if (m)\n        js_free_module_def(ctx, m);\n', INSTEAD,
             '    if (m) {\n        if (JS_IsUndefined(m->func_obj))\n            m->func_obj = JS_NULL; /* nobody compiles it any more */\n'
             '        script_drop_failed_modules(ctx);\n    }\n'),
        edit('        js_free_modules(ctx, JS_FREE_MODULE_NOT_RESOLVED);\n        goto fail;\n', INSTEAD, '        goto fail;\n'),
        edit('    fail:\n        err = JS_GetException(ctx);\n        ret = JS_Call(ctx, resolving_funcs[1], JS_UNDEFINED,\n', INSTEAD,
             '    fail:\n        script_drop_failed_modules(ctx);\n'
             '        err = JS_GetException(ctx);\n        ret = JS_Call(ctx, resolving_funcs[1], JS_UNDEFINED,\n'),
        edit('    if (!rt->module_normalize_func) {\n', BEFORE, '    script_loads_module(ctx, 1);\n'),
        edit("    if (!cname)\n        return NULL;\n\n    module_name = JS_NewAtom(ctx, cname);\n    if (module_name == JS_ATOM_NULL) {\n", BEFORE,
             '    script_loads_module(ctx, -1);\n'),
        edit('    m = rt->module_loader_func(ctx, cname, rt->module_loader_opaque);\n', INSTEAD,
             '    script_loads_module(ctx, 1);\n    m = rt->module_loader_func(ctx, cname, rt->module_loader_opaque);\n'
             '    script_loads_module(ctx, -1);\n'),

        edit('    m->resolved = TRUE;\n', BEFORE, '    if (script_is_unusable(ctx, m))\n        return -1;\n'),

        edit('    if (!JS_IsString(basename_val)) {\n        JS_ThrowTypeError(ctx, "no function filename for import()");\n',
             BEFORE,
             '    int waits = script_import_waits(ctx, argv);\n    if (waits > 0)\n        return JS_UNDEFINED;\n'
             '    if (waits < 0)\n        goto exception;\n\n'),

        # ---- Maps choose a list by the low bits of a hash: their tables must have a power of two, whatever room the allocator
        # gives, and those bits must differ among objects and among whole numbers
        edit('    new_hash_size += slack / sizeof(*new_hash_table);\n\n    for(i = 0; i < new_hash_size; i++)\n', INSTEAD,
             '    for(i = 0; i < new_hash_size; i++)\n'),
        # 1.5 + 1.5 is the same key as 3.
        edit('    double d;\n    JSFloat64Union u;\n\n    switch(tag) {\n    case JS_TAG_BOOL:\n', INSTEAD,
             '    double d;\n    JSFloat64Union u;\n\n    if (tag == JS_TAG_FLOAT64) {\n'
             '        key = JS_NewFloat64(ctx, JS_VALUE_GET_FLOAT64(key));\n        tag = JS_VALUE_GET_NORM_TAG(key);\n    }\n'
             '    switch(tag) {\n    case JS_TAG_BOOL:\n'),
        edit('    h ^= tag;\n    return h;\n}\n', INSTEAD,
             '    h ^= tag;\n    h = (h ^ h >> 16) * 0x45D9F3B;\n    return h ^ h >> 16;\n}\n'),
        edit('    default:\n        h = 0; /* XXX: bignum support */\n', BEFORE,
             '    case JS_TAG_BIG_INT: {\n        const bf_t *n = &((JSBigFloat *)JS_VALUE_GET_PTR(key))->num;\n'
             '        h = n->expn;\n        for (limb_t i = 0; i < n->len; i++)\n'
             '            h += (n->tab[i] ^ n->tab[i] >> 32) * 3163;\n        break;\n    }\n'),

        # An iterator that goes with what is cleared takes its own place in the map along, which may be the next one.
        edit('    list_for_each_safe(el, el1, &s->records) {\n        mr = list_entry(el, JSMapRecord, link);\n'
             '        map_delete_record(ctx->rt, s, mr);\n    }\n', INSTEAD,
             '    for(el = s->records.next; el != &s->records; el = el1) {\n        mr = list_entry(el, JSMapRecord, link);\n'
             '        mr->ref_count++;\n        map_delete_record(ctx->rt, s, mr);\n        el1 = el->next;\n'
             '        map_decref_record(ctx->rt, mr);\n    }\n'),

        # ---- Texts grow in place
        edit('    p = js_alloc_string(ctx, len, is_wide_char);\n    if (!p)\n        return JS_EXCEPTION;\n    if (!is_wide_char) {\n'
             '        memcpy(p->u.str8, p1->u.str8, p1->len);\n', INSTEAD,
             '    p = js_alloc_string(ctx, script_text_room(len), is_wide_char);\n    if (!p)\n        return JS_EXCEPTION;\n'
             '    p->len = len;\n    if (!is_wide_char) {\n        memcpy(p->u.str8, p1->u.str8, p1->len);\n'),
        edit('    if (p1->header.ref_count == 1 && p1->is_wide_char == p2->is_wide_char\n    &&  js_malloc_usable_size(ctx, p1) >= '
             'sizeof(*p1) + ((p1->len + p2->len) << p2->is_wide_char) + 1 - p1->is_wide_char) {\n', INSTEAD,
             '    if (script_has_room(ctx, p1, p2)) {\n'),
        edit('            memcpy(p1->u.str16 + p1->len, p2->u.str16, p2->len << 1);\n', INSTEAD,
             '            copy_str16(p1->u.str16 + p1->len, p2, 0, p2->len);\n'),
        edit('                add_slow:\n', AFTER, '                    script_text_grows(ctx, pc, b, sp, var_buf, arg_buf, var_refs);\n'),
        edit('                    op1 = JS_ToPrimitiveFree(ctx, op1, HINT_NONE);\n                    if (JS_IsException(op1))\n'
             '                        goto exception;\n                    op1 = JS_ConcatString(ctx, JS_DupValue(ctx, *pv), op1);\n', INSTEAD,
             '                    op1 = script_add_to_variable(ctx, pv, op1);\n'),

        # What was stored says how many names follow: each takes a byte at least.
        edit('    if (s->idx_to_atom_count != 0) {\n        s->idx_to_atom = js_mallocz(', BEFORE,
             '    if (s->idx_to_atom_count > s->buf_end - s->ptr)\n        return bc_read_error_end(s);\n'),

        # ---- Stored objects hear of their first use and of each change (stored_objects.h).
        # Only what has a weak reference can be a stored object, so all others cost one test of a field at hand.
        edit('static void free_arg_list(JSContext *ctx, JSValue *tab, uint32_t len);\n', BEFORE,
             'static int stored_object_used(JSContext *ctx, JSObject *p, int changes);\n'
             '#define STORED_READ(p) (unlikely((p)->first_weak_ref) && stored_object_used(ctx, p, 0))\n'
             '#define STORED_CHANGE(p) (unlikely((p)->first_weak_ref) && stored_object_used(ctx, p, 1))\n'),

        # ---- Every way by which an object or an array changes
        edit('        p = JS_VALUE_GET_OBJ(this_obj);\n        p1 = JS_VALUE_GET_OBJ(obj);\n        if (unlikely(p != p1))\n', BEFORE,
             '        if (STORED_CHANGE(JS_VALUE_GET_OBJ(this_obj))) {\n            JS_FreeValue(ctx, val);\n'
             '            return -1;\n        }\n        script_note_name(JS_VALUE_GET_OBJ(this_obj), flags);\n'),
        edit('            set_value(ctx, &p->u.array.u.values[idx], val);\n            break;\n        case JS_CLASS_ARGUMENTS:\n',
             BEFORE, '            STORED_CHANGE(p);\n'),
        edit('                /* add element */\n', BEFORE,
             '                STORED_CHANGE(p);\n'),
        edit('    p = JS_VALUE_GET_OBJ(this_obj);\n\n redo_prop_update:\n', INSTEAD,
             '    p = JS_VALUE_GET_OBJ(this_obj);\n    if (STORED_CHANGE(p))\n        return -1;\n'
             '    if (flags & (JS_PROP_HAS_VALUE | JS_PROP_HAS_GET))\n        script_note_name(p, flags);\n\n'
             ' redo_prop_update:\n'),
        edit('    intptr_t h, h1;\n\n redo:\n    sh = p->shape;\n    h1 = atom & sh->prop_hash_mask;\n', INSTEAD,
             '    intptr_t h, h1;\n\n    if (STORED_CHANGE(p))\n        return -1;\n redo:\n    sh = p->shape;\n'
             '    h1 = atom & sh->prop_hash_mask;\n'),
        edit('        if (p->class_id != JS_CLASS_ARRAY || !p->fast_array) {\n            p = NULL;\n        }\n    }\n', AFTER,
             '    if (p)\n        STORED_CHANGE(p);\n'),
        edit('        if (count32 > 1) {\n            for (ll = 0, hh = count32 - 1; ll < hh; ll++, hh--) {\n', BEFORE,
             '        STORED_CHANGE(JS_VALUE_GET_OBJ(obj));\n'),
        edit('    sh = p->shape;\n    if (sh->proto == proto)\n        return TRUE;\n', BEFORE,
             '    if (STORED_CHANGE(p))\n        return -1;\n'),

        # ---- What asks no class hook: names, prototype, instanceof, packing, and freezing, which would stop the filling
        edit('    bc_put_u8(s, BC_TAG_OBJECT);\n    prop_count = 0;\n', BEFORE,
             '    if (stored_object_used(s->ctx, p, 0))\n        return -1;\n'),
        edit('    p->extensible = FALSE;\n    return TRUE;\n', BEFORE,
             '    if (STORED_READ(p))\n        return -1;\n'),
        edit('    JSAtomKindEnum kind;\n    \n    /* clear pointer for consistency in case of failure */\n    *ptab = NULL;\n'
             '    *plen = 0;\n', AFTER, '    if (STORED_READ(p))\n        return -1;\n'),
        edit('        if (unlikely(p->class_id == JS_CLASS_PROXY)) {\n            val = js_proxy_getPrototypeOf(ctx, obj);\n', BEFORE,
             '        if (STORED_READ(p))\n            return JS_EXCEPTION;\n'),
        edit('    p = JS_VALUE_GET_OBJ(val);\n    for(;;) {\n        proto1 = p->shape->proto;\n', INSTEAD,
             '    p = JS_VALUE_GET_OBJ(val);\n    if (STORED_READ(p)) {\n        ret = -1;\n        goto done;\n    }\n'
             '    for(;;) {\n        proto1 = p->shape->proto;\n'),

        # ---- What only garbage has held goes with it, and not at the next collection: others still look at it, as weak maps
        # do, or have told somebody where it lies, as stored objects do
        edit('    struct list_head gc_zero_ref_count_list; \n', AFTER,
             '    struct list_head script_let_go; /* by the collection that runs */\n'),
        edit('    init_list_head(&rt->gc_zero_ref_count_list);\n    rt->gc_phase = JS_GC_PHASE_NONE;\n', BEFORE,
             '    init_list_head(&rt->script_let_go);\n'),
        edit('            JSGCObjectHeader *p = JS_VALUE_GET_PTR(v);\n            if (rt->gc_phase != JS_GC_PHASE_REMOVE_CYCLES) {\n', INSTEAD,
             '            JSGCObjectHeader *p = JS_VALUE_GET_PTR(v);\n'
             '            if (rt->gc_phase == JS_GC_PHASE_REMOVE_CYCLES && !p->mark) { /* it is no garbage itself */\n'
             '                list_del(&p->link);\n                list_add_tail(&p->link, &rt->script_let_go);\n'
             '            } else if (rt->gc_phase != JS_GC_PHASE_REMOVE_CYCLES) {\n'),
        edit('        js_free_rt(rt, p);\n    }\n\n    init_list_head(&rt->gc_zero_ref_count_list);\n', AFTER,
             '    list_for_each_safe(el, el1, &rt->script_let_go) {\n        p = list_entry(el, JSGCObjectHeader, link);\n'
             '        list_del(el);\n'
             '        list_add_tail(el, p->ref_count ? &rt->gc_obj_list /* taken up again */ : &rt->gc_zero_ref_count_list);\n'
             '    }\n    free_zero_refcount(rt);\n'),
        edit('        JS_FreeValueRT(rt, mr->value);\n        js_free_rt(rt, mr);\n    }\n\n    p->first_weak_ref', INSTEAD,
             '        --mr->map->record_count;\n        JS_FreeValueRT(rt, mr->value);\n        js_free_rt(rt, mr);\n    }\n\n    p->first_weak_ref'),

        # ---- Weak maps keep their values for their keys (weak_maps.c)
        edit('    struct JSMapRecord *next_weak_ref;\n    struct list_head link;\n', BEFORE, '    int script_needed;\n'),
        edit('            if (p->class_id != JS_CLASS_OBJECT) {\n                JSClassGCMark *gc_mark;\n', BEFORE,
             '            if (unlikely(p->first_weak_ref))\n                script_mark_values_of_key(rt, p, mark_func);\n'),
        edit('    s = p->u.map_state;\n    if (s) {\n        list_for_each(el, &s->records) {\n', INSTEAD,
             '    s = p->u.map_state;\n    if (s && s->is_weak) {\n        script_mark_values_of_map(rt, s, mark_func);\n'
             '    } else if (s) {\n        list_for_each(el, &s->records) {\n'),

        # ---- A collection frees what another one is still freeing
        edit('    /* decrement the reference of the children of each object. mark =\n', BEFORE,
             '    if (rt->gc_phase != JS_GC_PHASE_NONE)\n        return;\n'),
    ],
}


def apply(text, edits, name):
    for anchor, where, new in edits:
        found = text.count(anchor)
        if found != 1:
            sys.exit(f'{name}: this text was found {found} times instead of once:\n{anchor}')
        text = text.replace(anchor, {BEFORE: new + anchor, AFTER: anchor + new, INSTEAD: new}[where])
    return text


if __name__ == '__main__':
    source, output = map(pathlib.Path, sys.argv[1:3])
    edited = {name: apply((source / name).read_text(), edits, name) for name, edits in EDITS.items()}
    output.mkdir(parents=True, exist_ok=True)
    for name, text in edited.items():
        (output / name).write_text(text)
