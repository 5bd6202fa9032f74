import { messageOf } from '@quobrix/agent-core/message-of'
import bootModule from './expression-boot.js?raw'
import {
  type MachineAnswer,
  type NativeFunction,
  type ScriptMachine,
  startScriptMachine,
} from './expression-machine'
import type { ScriptValue } from './expression-machine-values'

/** Arguments and answers are plain data. What it throws, the script may catch. */
export type HostFunction = (...args: never[]) => unknown

export interface SandboxOptions {
  /** The source of a function that gets the host functions and answers the functions to call. */
  prelude?: string
  hostFunctions?: Readonly<Record<string, HostFunction>>
  /** Those that take nothing but numbers, which cross faster. */
  numericHostFunctions?: readonly string[]
}

export interface ExpressionSandbox {
  /** The value of the script's last statement. Each script starts afresh, with the inputs as global names. */
  evaluate(
    source: string,
    run?: { inputs?: Readonly<Record<string, unknown>>; seed?: number },
  ): { ok: true; value: unknown } | { ok: false; message: string }
  /** A function of the prelude; the allowance counts rounds of loops in the engine. */
  call(
    name: string,
    args: readonly ScriptValue[],
    expects?: 'number' | 'text',
    allowance?: number,
  ): MachineAnswer
  /** With another number, all that the prelude's functions had kept is gone. */
  readonly generation: number
  dispose(): void
}

/** About 0.2 seconds. */
const CALL_ALLOWANCE = 20_000_000
const SCRIPT_ALLOWANCE = 100_000_000
const CLOSED = { ok: false as const, message: 'This sandbox is closed' }

/** A script interpreter without page, network and clock, limited in memory and in the work of each call. */
export async function createExpressionSandbox({
  prelude = 'undefined',
  hostFunctions = {},
  numericHostFunctions = [],
}: SandboxOptions = {}): Promise<ExpressionSandbox> {
  const natives = Object.entries(hostFunctions).map(([name, run]): [string, NativeFunction] => {
    const isNumeric = numericHostFunctions.includes(name)
    const answer = run as (...args: unknown[]) => unknown
    return [
      name,
      {
        takes: isNumeric ? 'number' : 'text',
        run: (args) => crossing(() => answer(...(isNumeric ? args : JSON.parse(String(args[0]))))),
      },
    ]
  })
  const boot = exportedFunction(bootModule)
  const program = `(natives) => ${boot}(natives, ${JSON.stringify(numericHostFunctions)}, ${prelude})`
  let machine: ScriptMachine | null = await startScriptMachine(program, Object.fromEntries(natives))

  return {
    evaluate(source, { inputs = {}, seed = 0 } = {}) {
      if (!machine) return CLOSED
      machine.rewind()
      const begun = machine.call('begin', [JSON.stringify(inputs), seed], 'number', CALL_ALLOWANCE)
      const answer = begun.ok ? machine.evaluate(source, SCRIPT_ALLOWANCE) : begun
      if (!answer.ok) return answer
      try {
        return { ok: true, value: answer.value === 'undefined' ? undefined : JSON.parse(answer.value) }
      } catch {
        return { ok: false, message: 'The script does not end with plain data' }
      }
    },
    call: (name, args, expects = 'number', allowance = CALL_ALLOWANCE) =>
      machine?.call(name, args, expects, allowance) ?? CLOSED,
    get generation() {
      return machine?.rewinds() ?? -1
    },
    dispose() {
      machine = null
    },
  }
}

/** The function that a script module exports, as an expression. */
export function exportedFunction(module: string): string {
  return `(() => {'use strict';${module.replace('export default', 'return')}\n})()`
}

function crossing(answer: () => unknown): ScriptValue {
  try {
    const value = answer()
    return typeof value === 'number' ? value : (JSON.stringify(value) ?? 'null')
  } catch (error) {
    return `!${messageOf(error)}`
  }
}
