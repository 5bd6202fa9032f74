import type { ChipKind, RequestChips } from '../records'
import { findFramePreset } from './frame-presets'

interface ParsedPrompt {
  /** The request without its chip lines. */
  text: string
  chips: RequestChips
  /** The plan is to be shown before anything is built. */
  plan: boolean
}

const PLAN_LINE = 'Plan: first'

/** How each kind stands in a prompt, in the order in which the chips are shown. Agent and person read the line. */
const CHIP_LINES: { [Kind in ChipKind]-?: ChipLine<NonNullable<RequestChips[Kind]>> } = {
  workflow: namedLine('Workflow', 'workflow'),
  blueprint: namedLine('Blueprint', 'blueprint'),
  series: namedLine('Series', 'series'),
  avatar: {
    pattern: /^Presenter: (.+?) \[actor (\S+)\](?: \[picture (\S+)\])?(?: \[script (mine)\])?$/,
    read: ([name, id, image, script]) => ({
      id: readTag(id!),
      name: name!,
      ...(image && { image: readTag(image) }),
      ...(script && { script: 'mine' as const }),
    }),
    write: ({ id, name, image, script }) =>
      `Presenter: ${oneLine(name)} [actor ${writeTag(id)}]` +
      (image ? ` [picture ${writeTag(image)}]` : '') +
      (script ? ` [script ${script}]` : ''),
  },
  voice: namedLine('Voice', 'voice'),
  look: namedLine('Captions', 'recipe'),
  length: {
    pattern: /^Length: (\d{1,5}) seconds$/,
    read: ([seconds]) => Number(seconds),
    write: (seconds) => `Length: ${seconds} seconds`,
  },
  frame: {
    pattern: /^Frame: .+ \[frame (\S+)\]$/,
    read: ([id]) => readTag(id!),
    write: (id) => {
      const preset = findFramePreset(id)
      const size = preset ? `${preset.width} × ${preset.height}` : 'as in the footage'
      return `Frame: ${size} [frame ${writeTag(id)}]`
    },
  },
  language: {
    pattern: /^Language: (.+) \[(\S+)\]$/,
    read: ([name, code]) => ({ code: readTag(code!), name: name! }),
    write: ({ code, name }) => `Language: ${oneLine(name)} [${writeTag(code)}]`,
  },
}

export const CHIP_KINDS = Object.keys(CHIP_LINES) as ChipKind[]

interface ChipLine<Value> {
  pattern: RegExp
  /** Given what the pattern's groups caught. */
  read(groups: (string | undefined)[]): Value
  write(value: Value): string
}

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

/** The prompt as the agent gets it. */
export function writePromptChips(text: string, chips: RequestChips, plan: boolean): string {
  const lines = CHIP_KINDS.flatMap((kind) => writeChip(kind, chips))
  if (plan) lines.push(PLAN_LINE)
  return [text.trim(), lines.join('\n')].filter(Boolean).join('\n\n')
}

function readChip(line: string, chips: RequestChips): boolean {
  for (const kind of CHIP_KINDS) {
    const { pattern, read } = CHIP_LINES[kind]
    const match = pattern.exec(line)
    if (!match) continue
    Object.assign(chips, { [kind]: read(match.slice(1)) })
    return true
  }
  return false
}

function writeChip<Kind extends ChipKind>(kind: Kind, chips: RequestChips): string[] {
  const value = chips[kind]
  const { write } = CHIP_LINES[kind] as ChipLine<NonNullable<RequestChips[Kind]>>
  return value === undefined ? [] : [write(value as NonNullable<RequestChips[Kind]>)]
}

function namedLine(label: string, tag: string): ChipLine<{ id: string; name: string }> {
  return {
    pattern: new RegExp(`^${label}: (.+) \\[${tag} (\\S+)\\]$`),
    read: ([name, id]) => ({ id: readTag(id!), name: name! }),
    write: ({ id, name }) => `${label}: ${oneLine(name)} [${tag} ${writeTag(id)}]`,
  }
}

function oneLine(name: string): string {
  return name.replace(/\s+/g, ' ').trim()
}

function writeTag(value: string): string {
  return value.replace(/[%[\]\s]/g, encodeURIComponent)
}

function readTag(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
