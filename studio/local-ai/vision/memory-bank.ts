/** What the model keeps of a frame: rows of 64 values. */
export interface FrameMemory {
  tokens: Float32Array
  positions: Float32Array
}

export interface MemoryBank {
  /** Of the frame on which the object was picked. */
  prompt: FrameMemory
  /** Of frames worked since, the newest last. */
  recent: readonly FrameMemory[]
  /** Encodings of how long ago a frame was, one for each memory that is read; the last is the prompt's. */
  temporal: readonly (readonly number[])[]
  tokensPerFrame: number
  /** What the model calls the object, 256 values a frame. */
  pointers: readonly Float32Array[]
  /** The pointers that are read, by their places. */
  slots: readonly number[]
  slotPositions: readonly (readonly number[])[]
}

export const RECENT_MEMORIES = 6
const ROW = 64
const ROWS_PER_POINTER = 4

/** All that the next frame is compared with, in the order in which the model was trained. */
export function assembleMemory(bank: MemoryBank): {
  memory: Float32Array<ArrayBuffer>
  positions: Float32Array<ArrayBuffer>
  rows: number
} {
  const { tokensPerFrame, pointers, slots, slotPositions, temporal } = bank
  const rows = (RECENT_MEMORIES + 1) * tokensPerFrame + slots.length * ROWS_PER_POINTER
  const memory = new Float32Array(rows * ROW)
  const positions = new Float32Array(rows * ROW)
  let at = 0
  for (const { frame, age } of readMemories(bank)) {
    memory.set(frame.tokens, at)
    frame.positions.forEach((value, index) => {
      positions[at + index] = value + temporal[age]![index % ROW]!
    })
    at += tokensPerFrame * ROW
  }
  slots.forEach((slot, index) => {
    memory.set(pointers[Math.min(slot, pointers.length - 1)]!, at)
    for (let row = 0; row < ROWS_PER_POINTER; row++, at += ROW) positions.set(slotPositions[index]!, at)
  })
  return { memory, positions, rows }
}

/** The newest memory stands for those that are still missing. */
function readMemories({ prompt, recent }: MemoryBank): { frame: FrameMemory; age: number }[] {
  const picked = { frame: prompt, age: RECENT_MEMORIES }
  const newest = recent.at(-1)
  const others = Array.from({ length: RECENT_MEMORIES }, (_, age) => {
    const frame = recent[recent.length - 1 - age]
    return frame ? { frame, age } : newest ? { frame: newest, age: 0 } : picked
  })
  return [picked, ...others]
}
