import { startEngine } from './expression-machine-code'
import { openScriptValues, type ScriptPointer, type ScriptValue } from './expression-machine-values'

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

const TOO_LONG = 'This takes too long to run'
const TOO_DEEP = 'This is nested too deeply'

/** `program` is the source of a function that gets the natives and answers the functions to call. */
export async function startScriptMachine(
  program: string,
  natives: Readonly<Record<string, NativeFunction>>,
): Promise<ScriptMachine> {
  const { module, counters } = await startEngine()
  const values = openScriptValues(module)
  const functions = Object.values(natives)
  const targets = new Map<string, ScriptPointer>()
  let depth = 0
  let rewinds = 0
  /** Why the running call was given up; all that waits for it fails with it. */
  let stopped: string | null = null

  const loadsNoModules = () => {
    throw new Error('Scripts load no modules')
  }
  module.callbacks = {
    callFunction(_asyncify, _context, _this, count, args, id) {
      const { takes, run } = functions[id]!
      const read = takes === 'number' ? values.readNumber : values.readText
      const given: ScriptValue[] = []
      for (let at = 0; at < count; at++) given.push(read(values.argumentAt(args, at)))
      const answer = run(given)
      if (stopped) throw new Error(stopped)
      return values.create(answer)
    },
    freeHostRef() {},
    shouldInterrupt: () => 0,
    loadModuleSource: loadsNoModules,
    normalizeModule: loadsNoModules,
  }

  const started = (pointer: ScriptPointer) => {
    const failure = values.failureOf(pointer)
    if (failure !== null) throw new Error(failure)
    return pointer
  }
  const main = started(values.evaluate(program))
  const calls = started(values.call(main, [values.createNatives(Object.keys(natives))]))
  const stackAtRest = counters.stackPointer.value
  const image = module.HEAPU8.slice(0, usedBytes(module.HEAPU8))

  const rewind = () => {
    const heap = module.HEAPU8
    heap.set(image)
    heap.fill(0, image.length)
    counters.stackPointer.value = stackAtRest
    targets.clear()
    rewinds++
  }

  const guarded = <Value>(
    steps: number,
    run: () => ScriptPointer,
    read: (answer: ScriptPointer) => Value,
  ): MachineAnswer<Value> => {
    if (stopped !== null) return { ok: false, message: stopped }
    if (depth === 0) counters.steps.value = steps
    depth++
    let answer: MachineAnswer<Value> | undefined
    try {
      const pointer = run()
      const message = values.failureOf(pointer)
      answer = message === null ? { ok: true, value: read(pointer) } : { ok: false, message }
      values.free(pointer)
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
      guarded<ScriptValue>(
        steps,
        () => {
          const target = targets.get(name) ?? values.member(calls, name)
          targets.set(name, target)
          const given = args.map(values.create)
          const answer = values.call(target, given)
          given.forEach(values.free)
          return answer
        },
        expects === 'number' ? values.readNumber : values.readText,
      ),
    evaluate: (source, steps) => guarded(steps, () => values.evaluate(source), values.readJson),
    rewind,
    rewinds: () => rewinds,
  }
}

/** Up to the last word that is not 0. */
function usedBytes(heap: Uint8Array): number {
  const words = new Uint32Array(heap.buffer)
  let used = words.length
  while (used > 0 && words[used - 1] === 0) used--
  return used * words.BYTES_PER_ELEMENT
}
