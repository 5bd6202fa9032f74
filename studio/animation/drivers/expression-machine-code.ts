import type { QuickJSEmscriptenModule } from '@jitl/quickjs-ffi-types'
import startQuickJs from '@jitl/quickjs-wasmfile-release-sync/emscripten-module'
import codeUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url'
import { type MachineCounters, meterMachineCode } from './expression-metering'

const PAGE_BYTES = 64 << 10
/** What the engine is built to start with, and all that a script may fill. */
const FIRST_PAGES = (16 << 20) / PAGE_BYTES
const MOST_PAGES = (48 << 20) / PAGE_BYTES

export interface StartedEngine {
  module: QuickJSEmscriptenModule
  counters: MachineCounters
}

/** A script engine with memory of its own. */
export async function startEngine(): Promise<StartedEngine> {
  const code = await compiledCode()
  return new Promise((resolve, reject) => {
    let counters: MachineCounters
    const options = {
      wasmMemory: new WebAssembly.Memory({ initial: FIRST_PAGES, maximum: MOST_PAGES }),
      instantiateWasm(imports: WebAssembly.Imports, done: (instance: WebAssembly.Instance) => void) {
        WebAssembly.instantiate(code, imports).then((instance) => {
          counters = instance.exports as unknown as MachineCounters
          done(instance)
        }, reject)
        return {}
      },
    }
    // The library's type lacks these options of its loader.
    startQuickJs(options as Parameters<typeof startQuickJs>[0]).then(
      (module) => resolve({ module, counters }),
      reject,
    )
  })
}

let compiled: Promise<WebAssembly.Module> | undefined

/** Shared by all engines; after a failed load the next one tries again. */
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
