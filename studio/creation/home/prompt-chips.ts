import type { ChipKind, RequestChips } from '../records'
import { findFramePreset } from './frame-presets'

interface ParsedPrompt {
  /** The request without its chip lines. */
  text: string
  chips: RequestChips
  /** The plan is to be shown before anything is built. */
  plan: boolean
}

/** `@kind: name [id]`, which nobody writes by chance. Further facts stand behind the id. */
const CHIP_LINE = /^@([a-z]+): (.+) \[([^[\]]+)\]$/
const PLAN_LINE = '@plan'

interface ChipLine<Value> {
  /** For the agent to read, then what the chip is read from again. */
  write(value: Value): [name: string, id: string, ...facts: string[]]
  /** Nothing for a line that nobody wrote so. */
  read(name: string, id: string, facts: readonly string[]): Value | undefined
}

const NAMED: ChipLine<{ id: string; name: string }> = {
  write: ({ id, name }) => [name, id],
  read: (name, id) => ({ id, name }),
}

/** In the order in which the chips are shown. */
const CHIP_LINES: { [Kind in ChipKind]-?: ChipLine<NonNullable<RequestChips[Kind]>> } = {
  workflow: NAMED,
  blueprint: NAMED,
  series: NAMED,
  avatar: {
    write: ({ id, name, image, script }) => [
      ...([name, id] as const),
      ...(image ? [`picture=${image}`] : []),
      ...(script ? [`script=${script}`] : []),
    ],
    read(name, id, facts) {
      const image = facts.find((fact) => fact.startsWith('picture='))?.slice('picture='.length)
      const isOwnScript = facts.includes('script=mine')
      return { id, name, ...(image && { image }), ...(isOwnScript && { script: 'mine' as const }) }
    },
  },
  voice: NAMED,
  look: NAMED,
  length: {
    write: (seconds) => [`${seconds} seconds`, String(seconds)],
    read: (_, id) => (/^\d{1,5}$/.test(id) ? Number(id) : undefined),
  },
  frame: {
    write(id) {
      const preset = findFramePreset(id)
      return [preset ? `${preset.width} × ${preset.height}` : 'as in the footage', id]
    },
    read: (_, id) => id,
  },
  language: {
    write: ({ code, name }) => [name, code],
    read: (name, code) => ({ code, name }),
  },
}

export const CHIP_KINDS = Object.keys(CHIP_LINES) as ChipKind[]

/** Splits a prompt into what the person wrote and the chips below it. Any text is a prompt. */
export function parsePromptChips(prompt: string): ParsedPrompt {
  const blankLine = prompt.lastIndexOf('\n\n')
  const paragraph = prompt.slice(blankLine < 0 ? 0 : blankLine + 2)
  const chips: RequestChips = {}
  let plan = false
  for (const line of paragraph.split('\n')) {
    const text = line.trim()
    if (text === PLAN_LINE) plan = true
    else if (!readChip(text, chips)) return { text: prompt.trim(), chips: {}, plan: false }
  }
  return { text: prompt.slice(0, Math.max(0, blankLine)).trim(), chips, plan }
}

/** A prompt that is still being written: the words as they stand, and the chip lines below them. */
export function splitDraft(draft: string): { written: string; chipLines: string } {
  const { chips, plan } = parsePromptChips(draft)
  const chipLines = writePromptChips('', chips, plan)
  return { written: chipLines ? draft.slice(0, Math.max(0, draft.lastIndexOf('\n\n'))) : draft, chipLines }
}

export function joinDraft(written: string, chipLines: string): string {
  return chipLines ? `${written}\n\n${chipLines}` : written
}

/** The prompt as the agent gets it. */
export function writePromptChips(text: string, chips: RequestChips, plan: boolean): string {
  const lines = CHIP_KINDS.flatMap((kind) => writeChip(kind, chips))
  if (plan) lines.push(PLAN_LINE)
  return [text.trim(), lines.join('\n')].filter(Boolean).join('\n\n')
}

function readChip(line: string, chips: RequestChips): boolean {
  const [, kind, name, tag] = CHIP_LINE.exec(line) ?? []
  if (!name || !tag || !isChipKind(kind)) return false
  const [id = '', ...facts] = tag.split(' ').map(readWord)
  const value = CHIP_LINES[kind].read(name, id, facts)
  Object.assign(chips, { [kind]: value })
  return value !== undefined
}

function writeChip<Kind extends ChipKind>(kind: Kind, chips: RequestChips): string[] {
  const value = chips[kind]
  if (value === undefined) return []
  const { write } = CHIP_LINES[kind] as ChipLine<NonNullable<RequestChips[Kind]>>
  const [name, id, ...facts] = write(value as NonNullable<RequestChips[Kind]>)
  const shown = name.replace(/\s+/g, ' ').trim() || id
  return [`@${kind}: ${shown} [${[id, ...facts].map(writeWord).join(' ')}]`]
}

function isChipKind(kind: string | undefined): kind is ChipKind {
  return kind !== undefined && Object.hasOwn(CHIP_LINES, kind)
}

function writeWord(value: string): string {
  return value.replace(/[%[\]\s]/g, encodeURIComponent)
}

function readWord(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
