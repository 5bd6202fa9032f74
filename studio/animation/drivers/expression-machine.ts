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
import startQuickJs from '@jitl/quickjs-wasmfile-release-sync/emscripten-module'
import { QuickJSFFI } from '@jitl/quickjs-wasmfile-release-sync/ffi'
import codeUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url'
import { type MachineCounters, meterMachineCode } from './expression-metering'

export type ScriptValue = number | string

/** What a script may call: its arguments arrive as numbers, or as texts. */
export interface NativeFunction {
  takes: 'number' | 'text'
  run(args: ScriptValue[]): ScriptValue
}

export type MachineAnswer<Value = ScriptValue> = { ok: true; value: Value } | { ok: false; message: string }

/**
 * A script engine of its own, without any object of the page. Steps are rounds of loops in its machine code; a call
 * made on the way of another shares those of the first. No call throws; one that is given up rewinds the machine.
 */
export interface ScriptMachine {
  call(name: string, args: readonly ScriptValue[], expects: 'number' | 'text', steps: number): MachineAnswer
  /** The value of the script's last statement as JSON. */
  evaluate(source: string, steps: number): MachineAnswer<string>
  /** Back to the state before the first call. */
  rewind(): void
  rewinds(): number
}

const MEMORY_BYTES = 32 << 20
/** Deeper scripts get an error that they may catch; the page's own stack holds more. */
const STACK_BYTES = 128 << 10
const MOST_ARGUMENTS = 8
const POINTER_BYTES = 4
/** Objects, evaluation, text forms, patterns, JSON, proxies, maps and typed arrays, but no clock and no promises. */
const INTRINSICS = (1 + 4 + 8 + 16 + 32 + 64 + 128 + 256 + 512) as IntrinsicsFlags

const TOO_LONG = 'This takes too long to run'
const TOO_DEEP = 'This is nested too deeply'

/**
 * `program` is the source of a function that gets the natives and answers the functions to call. The library is used
 * through its bare functions: with its wrappers a call from a script takes thirty times as long, and calls nest half
 * as deep.
 */
export async function startScriptMachine(
  program: string,
  natives: Readonly<Record<string, NativeFunction>>,
): Promise<ScriptMachine> {
  const { module, counters } = await startEngine()
  const quick = new QuickJSFFI(module)
  const runtime = quick.QTS_NewRuntime()
  quick.QTS_RuntimeSetMemoryLimit(runtime, MEMORY_BYTES)
  quick.QTS_RuntimeSetMaxStackSize(runtime, STACK_BYTES)
  const context = quick.QTS_NewContext(runtime, INTRINSICS)
  const undefinedValue = quick.QTS_GetUndefined()
  const argumentList = module._malloc(MOST_ARGUMENTS * POINTER_BYTES) as JSValueConstPointerPointer

  let depth = 0
  /** Why the running call was given up: all that waits for it fails with it. */
  let stopped: string | null = null
  let rewinds = 0
  const targets = new Map<string, JSValuePointer>()

  const withText = <T>(text: string, use: (chars: BorrowedHeapCharPointer, length: number) => T): T => {
    const length = module.lengthBytesUTF8(text)
    const chars = module._malloc(length + 1) as OwnedHeapCharPointer
    module.stringToUTF8(text, chars, length + 1)
    const result = use(chars as unknown as BorrowedHeapCharPointer, length)
    module._free(chars)
    return result
  }
  const newValue = (value: ScriptValue): JSValuePointer =>
    typeof value === 'number'
      ? quick.QTS_NewFloat64(context, value)
      : withText(value, (chars) => quick.QTS_NewString(context, chars))
  const readNumber = (pointer: JSValuePointer | JSValueConstPointer) => quick.QTS_GetFloat64(context, pointer)
  const takeText = (chars: JSBorrowedCharPointer) => {
    const text = module.UTF8ToString(chars)
    quick.QTS_FreeCString(context, chars)
    return text
  }
  const readText = (pointer: JSValuePointer | JSValueConstPointer) =>
    takeText(quick.QTS_GetString(context, pointer))
  const readJson = (pointer: JSValuePointer) => takeText(quick.QTS_Dump(context, pointer))
  const callPointer = (target: JSValuePointer, args: readonly JSValuePointer[]) => {
    new Uint32Array(module.HEAPU8.buffer, argumentList, args.length).set(args)
    return quick.QTS_Call(context, target, undefinedValue, args.length, argumentList)
  }
  const failureOf = (result: JSValuePointer): string | null => {
    const error = quick.QTS_ResolveException(context, result)
    if (!error) return null
    const message = messageOf(readJson(error))
    quick.QTS_FreeValuePointer(context, error)
    return message
  }
  const evaluateText = (source: string) =>
    withText(source, (chars, length) =>
      quick.QTS_Eval(context, chars, length, 'script', 0 as EvalDetectModule, 0 as EvalFlags),
    )

  const functions = Object.values(natives)
  const loadsNoModules = () => {
    throw new Error('Scripts load no modules')
  }
  module.callbacks = {
    callFunction(_asyncify, _context, _this, count, args, id) {
      const { takes, run } = functions[id]!
      const read = takes === 'number' ? readNumber : readText
      const values: ScriptValue[] = []
      for (let at = 0; at < count; at++) values.push(read(quick.QTS_ArgvGetJSValueConstPointer(args, at)))
      const answer = run(values)
      if (stopped) throw new Error(stopped)
      return newValue(answer)
    },
    freeHostRef() {},
    shouldInterrupt: () => 0,
    loadModuleSource: loadsNoModules,
    normalizeModule: loadsNoModules,
  }

  const table = quick.QTS_NewObject(context)
  Object.keys(natives).forEach((name, id) => {
    const native = quick.QTS_NewFunction(context, name, 0, false, id as HostRefId)
    quick.QTS_SetProp(context, table, newValue(name), native)
  })
  const boot = evaluateText(program)
  const calls = callPointer(boot, [table])
  const failure = failureOf(boot) ?? failureOf(calls)
  if (failure) throw new Error(failure)

  const stackAtRest = counters.stackPointer.value
  const image = module.HEAPU8.slice(0, module.HEAPU8.findLastIndex((byte) => byte !== 0) + 1)

  const answerOf = <Value>(result: JSValuePointer, read: (pointer: JSValuePointer) => Value) => {
    const message = failureOf(result)
    if (message !== null) return { ok: false as const, message }
    const value = read(result)
    quick.QTS_FreeValuePointer(context, result)
    return { ok: true as const, value }
  }

  const rewind = () => {
    const heap = module.HEAPU8
    heap.set(image)
    heap.fill(0, image.length)
    counters.stackPointer.value = stackAtRest
    targets.clear()
    rewinds++
  }

  const guard = <Value>(steps: number, work: () => MachineAnswer<Value>): MachineAnswer<Value> => {
    if (depth === 0) counters.steps.value = steps
    depth++
    let answer: MachineAnswer<Value> | undefined
    try {
      answer = work()
    } catch (error) {
      stopped ??= error instanceof RangeError ? TOO_DEEP : TOO_LONG
    }
    depth--
    if (stopped === null) return answer!
    const message = stopped
    if (depth === 0) {
      rewind()
      stopped = null
    }
    return { ok: false, message }
  }

  return {
    call: (name, args, expects, steps) =>
      guard<ScriptValue>(steps, () => {
        let target = targets.get(name)
        if (!target) {
          target = quick.QTS_GetProp(context, calls, newValue(name))
          targets.set(name, target)
        }
        const pointers = args.map(newValue)
        const result = callPointer(target, pointers)
        for (const pointer of pointers) quick.QTS_FreeValuePointer(context, pointer)
        return answerOf<ScriptValue>(result, expects === 'number' ? readNumber : readText)
      }),
    evaluate: (source, steps) => guard(steps, () => answerOf(evaluateText(source), readJson)),
    rewind,
    rewinds: () => rewinds,
  }
}

async function startEngine(): Promise<{ module: QuickJSEmscriptenModule; counters: MachineCounters }> {
  const code = await compiledCode()
  let counters: MachineCounters | undefined
  const options = {
    instantiateWasm(
      imports: WebAssembly.Imports,
      done: (instance: WebAssembly.Instance, code: WebAssembly.Module) => void,
    ) {
      void WebAssembly.instantiate(code, imports).then((instance) => {
        counters = instance.exports as unknown as MachineCounters
        done(instance, code)
      })
      return {}
    },
  }
  const module = await startQuickJs(options as unknown as Parameters<typeof startQuickJs>[0])
  return { module, counters: counters! }
}

let compiled: Promise<WebAssembly.Module> | undefined

/** Shared by all machines; a failed load is tried again by the next one. */
function compiledCode(): Promise<WebAssembly.Module> {
  compiled ??= readCode()
    .then((code) => WebAssembly.compile(meterMachineCode(code)))
    .catch((error) => {
      compiled = undefined
      throw error
    })
  return compiled
}

async function readCode(): Promise<Uint8Array> {
  if (import.meta.env.SSR) {
    const { readFile } = await import('node:fs/promises')
    return readFile(new URL(import.meta.resolve('@jitl/quickjs-wasmfile-release-sync/wasm')))
  }
  const response = await fetch(codeUrl)
  if (!response.ok) throw new Error(`The script engine could not be loaded (${response.status})`)
  return new Uint8Array(await response.arrayBuffer())
}

/** An error arrives as JSON with its message, any other thrown value as its text. */
function messageOf(dump: string): string {
  try {
    return String(JSON.parse(dump).message ?? dump)
  } catch {
    return dump
  }
}
