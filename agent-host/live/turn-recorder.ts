import { chmodSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Characters; what is longer tells nothing of the protocol. */
const MAX_TEXT = 400

/** Notices about other things than the turn. */
const ASIDE =
  /"method":"(account\/rateLimits|remoteControl|configWarning|warning|thread\/(status|settings|readState))/

/** Passes on all that Codex and its client say, and writes it down. */
const RECORDER = `#!${process.execPath}
const { spawn } = require('node:child_process')
const { appendFileSync } = require('node:fs')
const { createInterface } = require('node:readline')
const codex = spawn(CODEX, process.argv.slice(2), { stdio: ['pipe', 'pipe', 'inherit'] })
const listen = (from, input) =>
  createInterface({ input }).on('line', (line) => appendFileSync(FILE, '{"' + from + '":' + line + '}\\n'))
listen('client', process.stdin)
listen('codex', codex.stdout)
process.stdin.pipe(codex.stdin)
codex.stdout.pipe(process.stdout)
codex.on('exit', () => process.exit())
`

export interface TurnRecorder {
  /** The turn as JSON lines, with these folders under other names. */
  read(names: Readonly<Record<string, string>>): string
  remove(): void
}

/** Puts a program named `codex` into the folder. The real one must lie beside it for the sandbox to find it. */
export function recordCodex(codex: string, bin: string): TurnRecorder {
  const recorder = join(dirname(codex), 'codex-recorder')
  const file = join(bin, 'turn.jsonl')
  const program = RECORDER.replace('CODEX', JSON.stringify(codex)).replace('FILE', JSON.stringify(file))
  writeFileSync(recorder, program)
  chmodSync(recorder, 0o700)
  symlinkSync(realpathSync(recorder), join(bin, 'codex'))
  return {
    read(names) {
      const lines = readFileSync(file, 'utf8').trimEnd().split('\n')
      // Other processes listed the models before.
      const start = lines.findLastIndex((line) => line.includes('"method":"initialize"'))
      return lines
        .slice(start)
        .filter((line) => !ASIDE.test(line))
        .map((line) => `${shorten(line, names)}\n`)
        .join('')
    },
    remove() {
      for (const made of [recorder, join(bin, 'codex'), file]) rmSync(made, { force: true })
    },
  }
}

/** Without the length of texts and lists, and with these folders under other names. */
export function shorten(line: string, names: Readonly<Record<string, string>>): string {
  const message: unknown = JSON.parse(line, (key, value) => {
    if (typeof value === 'string') return value.slice(0, MAX_TEXT)
    if (key === 'config') return { model: value.model, features: value.features }
    return Array.isArray(value) ? value.slice(0, 3) : value
  })
  return Object.entries(names).reduce(
    (text, [folder, name]) => text.replaceAll(folder, name),
    JSON.stringify(message),
  )
}
