/*
 * Rewrites the WebAssembly binary of the script engine so that a host can limit its work. The code
 * is split into sections: the globals gain two counters, the exports gain the names by which the
 * host reaches them, and function bodies are copied with counting instructions put in at loops and
 * bulk memory operations. Other sections pass through unchanged. The indexes of the new globals go
 * into exports and bodies, so they are worked out before anything is written. The host fills
 * `steps`, and the engine traps at a loop once the count is below 0.
 */
import { lookUp } from '@/base/known-entries'

/**
 * A script engine asks whether to go on only between the steps of a script: `"a".repeat(1e7).indexOf(…)` or a list
 * of 2³² entries would hold the page for hours. So every loop of the engine's own machine code counts down here, and
 * the machine stops at 0, whatever it is doing.
 */
export function meterMachineCode(code: Uint8Array): Uint8Array<ArrayBuffer> {
  const sections = readSections(code)
  const bodies = new Map(sections.map(({ id, body }) => [id, body]))
  const bodyOf = (id: number) => lookUp(bodies, id)
  const globals = new ByteReader(bodyOf(SECTION.globals))
  const ownGlobals = globals.number()
  // Imported globals are numbered first, then the module's own, so new ones at the end leave the
  // existing indexes as they are. With 1 imported and 3 own, `steps` is 4 and `length` 5.
  const steps = countImportedGlobals(bodyOf(SECTION.imports)) + ownGlobals
  const length = steps + 1

  const metered = new ByteWriter(code.length + (code.length >> 2))
  metered.bytes(code.subarray(0, HEADER_LENGTH))
  for (const { id, body } of sections) {
    metered.byte(id)
    if (id === SECTION.globals) {
      const counter = [I32, IS_MUTABLE, OP.i32Const, ...varint(MOST_STEPS), OP.end]
      // The old count was read off above, so `rest()` holds the entries alone behind the new
      // count.
      metered.sized([...varint(ownGlobals + 2), ...globals.rest(), ...counter, ...counter])
    } else if (id === SECTION.exports) {
      const names = new ByteReader(body)
      const count = names.number()
      // The stack pointer is the first global of every program that LLVM links.
      const added = [...exportedGlobal('steps', steps), ...exportedGlobal('stackPointer', 0)]
      metered.sized([...varint(count + 2), ...names.rest(), ...added])
    } else if (id === SECTION.code) {
      metered.sized(meterFunctions(body, steps, length))
    } else {
      metered.sized(body)
    }
  }
  return metered.done()
}

/** What metered code exports beside its own. */
export interface MachineCounters {
  /** Filled before a call; the machine traps below 0. */
  steps: WebAssembly.Global<'i32'>
  /**
   * Put back after a trap, which leaves functions before they restore the pointer themselves.
   */
  stackPointer: WebAssembly.Global<'i32'>
}

/**
 * The highest signed 32-bit number. It is the budget until a host sets its own, so the program
 * evaluated at the start runs on it.
 */
const MOST_STEPS = 2 ** 31 - 1

const HEADER_LENGTH = 8
const SECTION = { imports: 2, globals: 6, exports: 7, code: 10 }
const IMPORT = { function: 0, table: 1, memory: 2, global: 3 }
const GLOBAL_EXPORT = 3
const I32 = 0x7f
const IS_MUTABLE = 1
const NO_RESULT = 0x40
/** Copied or filled bytes that cost as much as a round of a loop, as a power of two. */
const BYTES_PER_STEP_SHIFT = 6

const OP = {
  unreachable: 0x00,
  block: 0x02,
  loop: 0x03,
  if: 0x04,
  end: 0x0b,
  branchTable: 0x0e,
  callIndirect: 0x11,
  selectTyped: 0x1c,
  globalGet: 0x23,
  globalSet: 0x24,
  firstMemory: 0x28,
  lastMemory: 0x3e,
  i32Const: 0x41,
  f32Const: 0x43,
  f64Const: 0x44,
  i32LessThan: 0x48,
  i32Subtract: 0x6b,
  i32ShiftRight: 0x76,
  lastPlain: 0xc4,
  extended: 0xfc,
}

/** Instructions followed by one number: branches, calls, variables, memory sizes, whole constants, references. */
const ONE_NUMBER = new Set([
  0x02, 0x03, 0x04, 0x0c, 0x0d, 0x10, 0x20, 0x21, 0x22, 0x23, 0x24, 0x25, 0x26, 0x3f, 0x40, 0x41, 0x42,
])
const EXTENDED = { lastPlain: 7, memoryCopy: 10, memoryFill: 11 }

function meterFunctions(code: Uint8Array, steps: number, length: number): Uint8Array {
  // Stands first inside a loop, where each branch back lands, so entering counts as well. With
  // `steps` at 2, two rounds pass and the third brings −1 and the trap.
  const countLoop = [
    ...[OP.globalGet, ...varint(steps), OP.i32Const, 1, OP.i32Subtract, OP.globalSet, ...varint(steps)],
    ...[OP.globalGet, ...varint(steps), OP.i32Const, 0, OP.i32LessThan],
    ...[OP.if, NO_RESULT, OP.unreachable, OP.end],
  ]
  // The byte count lies on top of the stack and is needed twice, so it is parked in the `length`
  // global and pushed again at the end. Copying 6400 bytes takes off 100 steps; the trap itself
  // waits for the next loop.
  const countBytes = [
    ...[OP.globalSet, ...varint(length), OP.globalGet, ...varint(steps), OP.globalGet, ...varint(length)],
    ...[OP.i32Const, BYTES_PER_STEP_SHIFT, OP.i32ShiftRight, OP.i32Subtract, OP.globalSet, ...varint(steps)],
    ...[OP.globalGet, ...varint(length)],
  ]
  const reader = new ByteReader(code)
  const metered = new ByteWriter(code.length + (code.length >> 2))
  const body = new ByteWriter(1 << 16)
  const functions = reader.number()
  metered.bytes(varint(functions))
  for (let index = 0; index < functions; index++) {
    // `number()` runs first and leaves `at` behind the size, so the sum is the end of this body.
    const end = reader.number() + reader.at
    let copied = reader.at
    // Copies what was passed since the last insertion, then adds the instructions; a body without
    // any is copied whole by the call at the end.
    const insert = (at: number, instructions: readonly number[]) => {
      body.bytes(code.subarray(copied, at))
      body.bytes(instructions)
      copied = at
    }
    for (let locals = reader.number(); locals > 0; locals--) {
      reader.number()
      reader.at++
    }
    while (reader.at < end) {
      const start = reader.at
      const operation = code[reader.at++]!
      if (operation === OP.extended) {
        const extension = skipExtended(reader)
        if (extension === EXTENDED.memoryCopy || extension === EXTENDED.memoryFill) insert(start, countBytes)
      } else {
        skipOperands(reader, operation)
        if (operation === OP.loop) insert(reader.at, countLoop)
      }
    }
    insert(end, [])
    // The size stands before the body and grows with the insertions, so the body is finished apart
    // first. `sized` copies it before `clear()` lets the next function overwrite the buffer.
    metered.sized(body.done())
    body.clear()
  }
  return metered.done()
}

function skipOperands(reader: ByteReader, operation: number): void {
  // Operations up to `lastPlain` that match no case have no operands. A branch table of 3 targets
  // has 4 numbers after its count, the last for the default. An unknown operation has to fail, or
  // its operands could pass for instructions.
  if (ONE_NUMBER.has(operation)) reader.number()
  else if (operation >= OP.firstMemory && operation <= OP.lastMemory) reader.numbers(2)
  else if (operation === OP.callIndirect) reader.numbers(2)
  else if (operation === OP.branchTable) reader.numbers(reader.number() + 1)
  else if (operation === OP.f32Const) reader.at += 4
  else if (operation === OP.f64Const) reader.at += 8
  else if (operation === OP.selectTyped) reader.numbers(reader.number())
  else if (operation > OP.lastPlain) throw new Error(`Unknown machine instruction ${operation}`)
}

function skipExtended(reader: ByteReader): number {
  const extension = reader.number()
  if (extension === EXTENDED.memoryCopy) reader.numbers(2)
  else if (extension === EXTENDED.memoryFill) reader.number()
  else if (extension > EXTENDED.lastPlain) throw new Error(`Unknown machine instruction fc ${extension}`)
  return extension
}

function readSections(code: Uint8Array): { id: number; body: Uint8Array }[] {
  const reader = new ByteReader(code, HEADER_LENGTH)
  const sections: { id: number; body: Uint8Array }[] = []
  while (reader.at < code.length) {
    const id = code[reader.at++]!
    const length = reader.number()
    sections.push({ id, body: code.subarray(reader.at, reader.at + length) })
    reader.at += length
  }
  return sections
}

function countImportedGlobals(imports: Uint8Array): number {
  const reader = new ByteReader(imports)
  const skipText = () => {
    const length = reader.number()
    reader.at += length
  }
  // The lowest bit of the flags tells whether a maximum follows the minimum: flags 1 mean two
  // numbers, 0 one.
  const skipLimits = () => reader.numbers(1 + (reader.number() & 1))
  let globals = 0
  for (let left = reader.number(); left > 0; left--) {
    skipText()
    skipText()
    const kind = reader.number()
    if (kind === IMPORT.function) reader.number()
    else if (kind === IMPORT.memory) skipLimits()
    else if (kind === IMPORT.table) {
      reader.at++
      skipLimits()
    } else {
      reader.at += 2
      globals++
    }
  }
  return globals
}

function exportedGlobal(name: keyof MachineCounters, index: number): number[] {
  return [...varint(name.length), ...new TextEncoder().encode(name), GLOBAL_EXPORT, ...varint(index)]
}

/** Seven bits a byte, the lowest first. */
function varint(value: number): number[] {
  // 300 becomes 0xac 0x02. `i32.const` reads its number as signed, which suits `MOST_STEPS`
  // because its last byte, 0x07, has the sign bit 0x40 clear.
  return value < 0x80 ? [value] : [(value & 0x7f) | 0x80, ...varint(value >>> 7)]
}

class ByteReader {
  constructor(
    private readonly code: Uint8Array,
    public at = 0,
  ) {}

  /**
   * Constants of 64 bits come out garbled but leave `at` in the right place, which is all that
   * skipping needs. `>>> 0` keeps results with bit 31 positive.
   */
  number(): number {
    let value = 0
    for (let shift = 0; ; shift += 7) {
      const byte = this.code[this.at++]!
      value |= (byte & 0x7f) << shift
      if (byte < 0x80) return value >>> 0
    }
  }

  numbers(count: number): void {
    for (let left = count; left > 0; left--) this.number()
  }

  rest(): Uint8Array {
    return this.code.subarray(this.at)
  }
}

class ByteWriter {
  private length = 0
  private buffer: Uint8Array<ArrayBuffer>

  constructor(capacity: number) {
    this.buffer = new Uint8Array(capacity)
  }

  byte(value: number): void {
    this.bytes([value])
  }

  bytes(values: ArrayLike<number>): void {
    const end = this.length + values.length
    if (end > this.buffer.length) {
      const larger = new Uint8Array(end * 2)
      larger.set(this.buffer)
      this.buffer = larger
    }
    this.buffer.set(values, this.length)
    this.length = end
  }

  sized(values: ArrayLike<number>): void {
    this.bytes(varint(values.length))
    this.bytes(values)
  }

  clear(): void {
    this.length = 0
  }

  done(): Uint8Array<ArrayBuffer> {
    return this.buffer.subarray(0, this.length)
  }
}
