import type {
  BorrowedHeapCharPointer,
  EvalDetectModule,
  EvalFlags,
  HostRefId,
  IntrinsicsFlags,
  JSValueConstPointer,
  JSValueConstPointerPointer,
  JSValuePointer,
  OwnedHeapCharPointer,
  QuickJSEmscriptenModule,
} from '@jitl/quickjs-ffi-types'
import startQuickJs from '@jitl/quickjs-wasmfile-release-sync/emscripten-module'
import { QuickJSFFI } from '@jitl/quickjs-wasmfile-release-sync/ffi'
import codeUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url'
import { meterMachineCode, STACK_EXPORT, STEPS_EXPORT } from './expression-metering'

export type ScriptValue = number | string

/** Gets what the script passed; an answer crosses as a number or a text. */
export type NativeFunction = (args: ScriptValue[]) => ScriptValue

export type MachineAnswer = { ok: true; value: ScriptValue } | { ok: false; message: string }

export interface MachineCall {
  name: string
  args: readonly ScriptValue[]
  /** How the answer is read. */
  expects: 'number' | 'text'
  /** Rounds of a loop, or as much other work; calls made on the way share those of the first. */
  steps: number
}

const MEMORY_BYTES = 32 << 20
/** Beyond it a script gets an error of its own; the page's stack holds more. */
const STACK_BYTES = 128 << 10
const MOST_ARGUMENTS = 8
const POINTER_BYTES = 4
/** Base objects, evaluation, text forms, patterns, JSON, proxies, maps, typed arrays: no clock and no promises. */
const INTRINSICS = (1 | 4 | 8 | 16 | 32 | 64 | 128 | 256 | 512) as IntrinsicsFlags

const TOO_LONG = 'This takes too long to run'
const TOO_DEEP = 'This is nested too deeply'

/**
 * A script engine of its own, without any object of the page. It works on the library's bare functions: the
 * library's wrappers take thirty times as long for a call from a script to the host, and halve how deep calls nest.
 */
export class ScriptMachine {
  private readonly quick: QuickJSFFI
  private readonly context
  private readonly callPointers = new Map<string, JSValuePointer>()
  private readonly argumentList: number
  private calls: JSValuePointer
  private depth = 0
  /** Why the running call was given up; everything that waits for it fails as well. */
  private stopped: string | null = null
  /** The memory as it was before the first call, up to its last byte in use. */
  private readonly image: Uint8Array
  private readonly stackAtRest: number

  /** `program` is a function that gets the natives and answers the functions to call. */
  static async start(
    program: string,
    natives: Readonly<Record<string, { takes: 'numbers' | 'text'; run: NativeFunction }>>,
  ): Promise<ScriptMachine> {
    const code = await machineCode()
    let counters: MachineCounters | undefined
    const module = await startQuickJs({
      instantiateWasm(imports, done) {
        void WebAssembly.instantiate(code, imports).then((instance) => {
          counters = instance.exports as unknown as MachineCounters
          done(instance, code)
        })
        return {}
      },
    } as Parameters<typeof startQuickJs>[0])
    return new ScriptMachine(module, counters!, program, natives)
  }

  private constructor(
    private readonly module: QuickJSEmscriptenModule,
    private readonly counters: MachineCounters,
    program: string,
    natives: Readonly<Record<string, { takes: 'numbers' | 'text'; run: NativeFunction }>>,
  ) {
    const quick = new QuickJSFFI(module)
    this.quick = quick
    const functions = Object.values(natives)
    const unused = () => {
      throw new Error('Scripts load no modules')
    }
    module.callbacks = {
      callFunction: (_, _context, _this, count, args, id) => {
        const { takes, run } = functions[id]!
        const read = takes === 'numbers' ? this.readNumber : this.readText
        const values = Array.from({ length: count }, (_, index) =>
          read(quick.QTS_ArgvGetJSValueConstPointer(args, index)),
        )
        const answer = run(values)
        if (this.stopped) throw new Error(this.stopped)
        return this.newValue(answer)
      },
      freeHostRef: () => {},
      shouldInterrupt: () => 0,
      loadModuleSource: unused,
      normalizeModule: unused,
    }
    const runtime = quick.QTS_NewRuntime()
    quick.QTS_RuntimeSetMemoryLimit(runtime, MEMORY_BYTES)
    quick.QTS_RuntimeSetMaxStackSize(runtime, STACK_BYTES)
    this.context = quick.QTS_NewContext(runtime, INTRINSICS)
    this.argumentList = module._malloc(MOST_ARGUMENTS * POINTER_BYTES)

    const table = quick.QTS_NewObject(this.context)
    Object.keys(natives).forEach((name, id) => {
      const native = quick.QTS_NewFunction(this.context, name, 0, false, id as HostRefId)
      quick.QTS_SetProp(this.context, table, this.newValue(name), native)
    })
    this.calls = this.callPointer(this.compile(program), [table])
    this.stackAtRest = counters[STACK_EXPORT].value
    const heap = module.HEAPU8
    this.image = heap.slice(0, heap.findLastIndex((byte) => byte !== 0) + 1)
  }

  /** Never throws. After an answer that is not ok the machine may have been rewound. */
  call({ name, args, expects, steps }: MachineCall): MachineAnswer {
    if (this.depth === 0) this.counters[STEPS_EXPORT].value = steps
    this.depth++
    let answer: MachineAnswer | undefined
    try {
      answer = this.callNamed(name, args, expects)
    } catch (error) {
      this.stopped ??= error instanceof RangeError ? TOO_DEEP : TOO_LONG
    }
    this.depth--
    if (this.stopped === null) return answer!
    const message = this.stopped
    if (this.depth === 0) this.rewind()
    return { ok: false, message }
  }

  rewinds = 0

  /** Back to the state before the first call. */
  rewind(): void {
    const heap = this.module.HEAPU8
    heap.set(this.image)
    heap.fill(0, this.image.length)
    this.counters[STACK_EXPORT].value = this.stackAtRest
    this.callPointers.clear()
    this.stopped = null
    this.rewinds++
  }

  private callNamed(name: string, args: readonly ScriptValue[], expects: 'number' | 'text'): MachineAnswer {
    const { quick, context } = this
    let target = this.callPointers.get(name)
    if (!target) {
      target = quick.QTS_GetProp(context, this.calls, this.newValue(name))
      this.callPointers.set(name, target)
    }
    const pointers = args.map((value) => this.newValue(value))
    const result = this.callPointer(target, pointers)
    for (const pointer of pointers) quick.QTS_FreeValuePointer(context, pointer)
    const error = quick.QTS_ResolveException(context, result)
    if (error) return { ok: false, message: this.describe(error) }
    const value = expects === 'number' ? this.readNumber(result) : this.readText(result)
    quick.QTS_FreeValuePointer(context, result)
    return { ok: true, value }
  }
}
