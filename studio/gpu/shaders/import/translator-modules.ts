/*
 * Loads two WebAssembly modules and wraps each in a plain function: one turns GLSL into SPIR-V
 * bytes, the other turns SPIR-V into WGSL text. Each loader has its own ModuleHost, through which
 * the functions handed to the module reach its memory and collect what it prints. A call clears
 * that output, copies the input into the module's memory, runs the module and copies the result
 * out, so an answer doesn't depend on memory that the next call reuses. The single-letter import
 * and export names must match the wasm files exactly.
 */
import glslReaderUrl from '@babylonjs/core/assets/glslang/glslang.wasm?url'
import wgslWriterUrl from '@babylonjs/core/assets/twgsl/twgsl.wasm?url'

/** What the compiler that built the modules calls of its surroundings, and what it says on its output. */
interface ModuleHost {
  /**
   * Replaced once for the writer, which brings its own memory, so the host calls have to look it
   * up each time.
   */
  memory: WebAssembly.Memory
  output: string
}

/**
 * These signatures are only asserted: nothing compares them with the loaded module, so a changed
 * wasm file would still type-check.
 */
interface GlslReaderExports extends WebAssembly.Exports {
  p(): void
  /** From the text, with the stage and the SPIR-V version; the result's place and length go to the last two. */
  q(text: number, stage: number, debug: number, version: number, words: number, count: number): number
  r(result: number): void
  s(bytes: number): number
  t(address: number): void
}

interface WgslWriterExports extends WebAssembly.Exports {
  o: WebAssembly.Memory
  p(): void
  r(words: number, bytes: number): void
  t(bytes: number): number
  u(address: number): void
}

/**
 * A null result means that nothing was produced. The report can hold text beside a result as well,
 * so it is no sign of failure by itself.
 */
type Answer<Result> = { result: Result | null; report: string }

const PAGE_BYTES = 65_536
/** Hostile code gets no more. */
const MAX_MEMORY_BYTES = 512 * 1024 * 1024
const FRAGMENT_STAGE = 4
const SPIRV_VERSION = 0x10000

const decoder = new TextDecoder()

/** Reads GLSL 450 into SPIR-V. */
export async function loadGlslReader(): Promise<(glsl: string) => Answer<Uint8Array>> {
  // 256 pages of 64 KiB are 16 MiB to start with; grow adds more on demand.
  const host: ModuleHost = { memory: new WebAssembly.Memory({ initial: 256 }), output: '' }
  // The top of the heap, which the module expects to find in its memory.
  new DataView(host.memory.buffer).setInt32(84_916 * 4, 5_582_704, true)
  const { nothing, fail, grow, write, emptyEnvironment, emptyText } = hostCalls(host)
  const copy = (to: number, from: number, count: number) => {
    new Uint8Array(host.memory.buffer).copyWithin(to, from, from + count)
  }
  const table = new WebAssembly.Table({ initial: 859, maximum: 859, element: 'anyfunc' })
  const reader = await instantiate<GlslReaderExports>(glslReaderUrl, {
    env: {
      a: nothing,
      b: fail,
      c: () => -1,
      f: nothing,
      i: nothing,
      k: copy,
      l: grow,
      m: emptyText,
      n: nothing,
      o: nothing,
      memory: host.memory,
      table,
    },
    wasi_snapshot_preview1: { d: nothing, e: emptyEnvironment, g: write, h: nothing, j: nothing },
  })
  reader.p()
  return (glsl) => {
    host.output = ''
    // The reader is given an address but no length, so the zero byte has to mark the end of the
    // text.
    const text = new TextEncoder().encode(`${glsl}\0`)
    const address = reader.s(text.length)
    // The view is made only after the address is known: if memory grows during a call, older views
    // of its buffer are detached.
    new Uint8Array(host.memory.buffer).set(text, address)
    // Room for two 32-bit numbers: the place of the result at `place` and its length at `place +
    // 4`.
    const place = reader.s(8)
    const result = reader.q(address, FRAGMENT_STAGE, 0, SPIRV_VERSION, place, place + 4)
    const view = new DataView(host.memory.buffer)
    const [start, words] = [view.getUint32(place, true), view.getUint32(place + 4, true)]
    // The length counts 32-bit words, so 5 words are 20 bytes. Slicing copies them out before the
    // calls below give the module its memory back.
    const code = result === 0 ? null : new Uint8Array(host.memory.buffer.slice(start, start + words * 4))
    if (result !== 0) reader.r(result)
    reader.t(place)
    reader.t(address)
    return { result: code, report: host.output }
  }
}

/** Writes SPIR-V as WGSL; a report tells what could not be written. */
export async function loadWgslWriter(): Promise<(code: Uint8Array) => Answer<string>> {
  // Filled by the callback `n` while the writer runs, and read once it has returned.
  let written = ''
  // An empty memory to satisfy the type until the module's own is known.
  const host: ModuleHost = { memory: new WebAssembly.Memory({ initial: 0 }), output: '' }
  const { nothing, fail, grow, write, emptyEnvironment, emptyText } = hostCalls(host)
  const writer = await instantiate<WgslWriterExports>(wgslWriterUrl, {
    a: {
      a: fail,
      b: fail,
      c: emptyText,
      d: fail,
      e: fail,
      f: fail,
      g: nothing,
      h: nothing,
      i: grow,
      j: write,
      k: nothing,
      l: nothing,
      m: emptyEnvironment,
      n(start: number, length: number) {
        written = decoder.decode(new Uint8Array(host.memory.buffer, start, length))
      },
    },
  })
  // Has to come before the module is run, since the host calls would otherwise read and write the
  // empty placeholder.
  host.memory = writer.o
  writer.p()
  return (code) => {
    host.output = ''
    // Without this, a run that writes nothing would return the WGSL of the run before.
    written = ''
    const address = writer.t(code.length)
    new Uint8Array(host.memory.buffer).set(code, address)
    writer.r(address, code.length)
    writer.u(address)
    // Empty text counts as no result, so callers have only null to check.
    return { result: written || null, report: host.output }
  }
}

/**
 * The imports both modules share. They read host.memory anew on each call instead of keeping a
 * view, because growing detaches the buffer and the writer's loader swaps the whole memory.
 */
function hostCalls(host: ModuleHost) {
  return {
    nothing: () => 0,
    fail(): never {
      // The exception passes through the module to whoever called the translator, with the output
      // so far as its message.
      throw new WebAssembly.RuntimeError(host.output || 'The translator gave up.')
    },
    grow(bytes: number): number {
      // WebAssembly passes 32-bit integers as signed, so a size of 2 GiB or more arrives negative.
      // The shift reads it as unsigned: -1 becomes 4294967295 and is refused with 0.
      if (bytes >>> 0 > MAX_MEMORY_BYTES) return 0
      // Grows by at least a fifth, so that many small requests don't each cause a growth. One byte
      // more than 16 MiB asks for 19.2 MiB, which is 51.2 pages more, rounded up to 52.
      const wanted = Math.max(bytes, host.memory.buffer.byteLength * 1.2)
      host.memory.grow(Math.ceil((wanted - host.memory.buffer.byteLength) / PAGE_BYTES))
      return 1
    },
    /** Appends the pieces that a list names by place and length. */
    write(_file: number, list: number, count: number, written: number): number {
      // Each list entry takes eight bytes, the place and then the length. The sum of the lengths
      // in bytes, not characters, goes to `written`, and 0 reports success.
      const view = new DataView(host.memory.buffer)
      let total = 0
      for (let at = list; at < list + 8 * count; at += 8) {
        const length = view.getUint32(at + 4, true)
        host.output += decoder.decode(new Uint8Array(host.memory.buffer, view.getUint32(at, true), length))
        total += length
      }
      view.setUint32(written, total, true)
      return 0
    },
    // Stores zero variables and zero bytes, so the module sees an environment without entries.
    emptyEnvironment(count: number, size: number): number {
      const view = new DataView(host.memory.buffer)
      view.setUint32(count, 0, true)
      view.setUint32(size, 0, true)
      return 0
    },
    /** Names of days and months; none may be quite empty. */
    emptyText(address: number): number {
      // Writes a hyphen and a terminating zero byte; the returned length of 1 leaves the zero out.
      new Uint8Array(host.memory.buffer).set([0x2d, 0], address)
      return 1
    },
  }
}

async function instantiate<Exports>(url: string, imports: WebAssembly.Imports): Promise<Exports> {
  const response = await fetch(url)
  // fetch also resolves for answers such as 404, whose body would otherwise fail later as invalid
  // WebAssembly.
  if (!response.ok) throw new Error(`The translator did not load: ${response.status}`)
  // Compiling from the whole buffer works whatever content type the server sends, which streaming
  // compilation would insist on.
  const { instance } = await WebAssembly.instantiate(await response.arrayBuffer(), imports)
  return instance.exports as Exports
}
