import type {
  BorrowedHeapCharPointer,
  EvalDetectModule,
  EvalFlags,
  HostRefId,
  IntrinsicsFlags,
  JSBorrowedCharPointer,
  JSValueConstPointer,
  JSValueConstPointerPointer,
  JSValuePointer,
  OwnedHeapCharPointer,
  QuickJSEmscriptenModule,
} from '@jitl/quickjs-ffi-types'
import { QuickJSFFI } from '@jitl/quickjs-wasmfile-release-sync/ffi'
import { isRecord } from '@quobrix/agent-core/plain-data'

export type ScriptValue = number | string
export type ScriptPointer = JSValuePointer

/** Deeper scripts get an error that they may catch; the stack of a worker holds more. */
const STACK_BYTES = 128 << 10
const MOST_ARGUMENTS = 8
const POINTER_BYTES = 4
/** Objects, evaluation, text forms, patterns, JSON, proxies, maps, typed arrays; no clock and no promises. */
const INTRINSICS = (1 + 4 + 8 + 16 + 32 + 64 + 128 + 256 + 512) as IntrinsicsFlags

/**
 * On the library's bare functions: with its wrappers a call from a script to the host takes thirty times as long, and
 * calls nest half as deep.
 */
export function openScriptValues(module: QuickJSEmscriptenModule) {
  const quick = new QuickJSFFI(module)
  const runtime = quick.QTS_NewRuntime()
  quick.QTS_RuntimeSetMaxStackSize(runtime, STACK_BYTES)
  const context = quick.QTS_NewContext(runtime, INTRINSICS)
  const undefinedValue = quick.QTS_GetUndefined()
  const argumentList = module._malloc(MOST_ARGUMENTS * POINTER_BYTES) as JSValueConstPointerPointer

  const withText = <T>(text: string, use: (chars: BorrowedHeapCharPointer, length: number) => T): T => {
    const length = module.lengthBytesUTF8(text)
    const chars = module._malloc(length + 1) as OwnedHeapCharPointer
    module.stringToUTF8(text, chars, length + 1)
    const result = use(chars as BorrowedHeapCharPointer, length)
    module._free(chars)
    return result
  }
  const takeText = (chars: JSBorrowedCharPointer) => {
    const text = module.UTF8ToString(chars)
    quick.QTS_FreeCString(context, chars)
    return text
  }
  const create = (value: ScriptValue): ScriptPointer =>
    typeof value === 'number'
      ? quick.QTS_NewFloat64(context, value)
      : withText(value, (chars) => quick.QTS_NewString(context, chars))
  const free = (pointer: ScriptPointer) => quick.QTS_FreeValuePointer(context, pointer)
  const readJson = (pointer: ScriptPointer) => takeText(quick.QTS_Dump(context, pointer))

  return {
    create,
    free,
    readJson,
    readNumber: (pointer: ScriptPointer | JSValueConstPointer) => quick.QTS_GetFloat64(context, pointer),
    readText: (pointer: ScriptPointer | JSValueConstPointer) =>
      takeText(quick.QTS_GetString(context, pointer)),
    argumentAt: (args: JSValueConstPointer, index: number) =>
      quick.QTS_ArgvGetJSValueConstPointer(args, index),

    /** An object with functions that answer through `callbacks.callFunction`, each by its place. */
    createNatives(names: readonly string[]): ScriptPointer {
      const natives = quick.QTS_NewObject(context)
      names.forEach((name, id) => {
        const native = quick.QTS_NewFunction(context, name, 0, false, id as HostRefId)
        quick.QTS_SetProp(context, natives, create(name), native)
      })
      return natives
    },
    member: (object: ScriptPointer, name: string) => quick.QTS_GetProp(context, object, create(name)),
    call(target: ScriptPointer, args: readonly ScriptPointer[]): ScriptPointer {
      new Uint32Array(module.HEAPU8.buffer, argumentList, args.length).set(args)
      return quick.QTS_Call(context, target, undefinedValue, args.length, argumentList)
    },
    evaluate: (source: string): ScriptPointer =>
      withText(source, (chars, length) =>
        quick.QTS_Eval(context, chars, length, 'script', 0 as EvalDetectModule, 0 as EvalFlags),
      ),
    /** What was thrown instead of an answer. */
    failureOf(answer: ScriptPointer): string | null {
      const error = quick.QTS_ResolveException(context, answer)
      if (!error) return null
      const message = messageOf(readJson(error))
      free(error)
      return message
    },
  }
}

/** What was thrown arrives as JSON where it can be; an error that found no memory comes as null. */
function messageOf(thrown: string): string {
  try {
    const error: unknown = JSON.parse(thrown)
    const message = isRecord(error) ? error.message : error
    return typeof message === 'string' && message ? message : WORDLESS
  } catch {
    return WORDLESS
  }
}

const WORDLESS = 'The script stopped without a message. It may have needed too much memory.'
