/*
 * Runs a batch of commands from JSON, one after the other, and lets each use the results of those
 * before it. Every step is read, has its references filled in and is run; its result becomes a
 * report. Two lists grow side by side: `reports` in full, for later references, and `shown`, which
 * is printed and leaves out details of edits along the way.
 */
import { isRecord } from '../plain-data'
import { jsonText } from '../wording/describe-schema'
import { printJson } from '../wording/print-json'
import { loadCommand } from './command-record'
import { parseJsonOrFile } from './flags'
import { type CommandLineHost, type CommandLineResult, EXIT, isCommandInput, UsageError } from './host'
import { runCommand } from './run-command'

type StepReport = Record<string, unknown>

/** What a later step may take from the report of an earlier one. */
const REFERABLE = ['changed', 'data', 'images', 'summary', 'status']

/** Arguments are never nested as deeply. */
const MAX_DEPTH = 200

/** Runs one call given as JSON, or a list of steps until the first that fails. */
export async function execute(
  raw: string | undefined,
  host: CommandLineHost,
  sequence?: string,
): Promise<CommandLineResult> {
  if (!raw) throw new UsageError(`quobrix execute takes '{"command": …, "args": {…}}' or @file.json.`)
  const payload = await parseJsonOrFile(raw, host)
  const steps = Array.isArray(payload) ? payload : [payload]
  const reports: StepReport[] = []
  const shown: StepReport[] = []
  let exit: number = EXIT.ok
  for (const [index, step] of steps.entries()) {
    const { command, args, sequence: own } = await readStep(step, host)
    // Must happen just before the step runs, when `reports` holds exactly the steps before it.
    const given = fillReferences(args, reports)
    const result =
      'engine' in command
        ? await host.engine!(command.engine, given)
        : await runCommand(command, given, host, own ?? sequence)
    // The step's own sequence wins over the one given for the whole batch, which is only the
    // fallback.
    const report = reportOf(result, isRecord(step) ? step.command : undefined)
    reports.push(report)
    const isRead = 'engine' in command || command.effect === 'read' || command.effect === 'visual'
    const isLast = index === steps.length - 1
    // Failures, reads and the last step are shown whole.
    shown.push(report.ok === true && !isLast && !isRead ? withoutDetails(report) : report)
    exit = result.exit
    if (exit !== EXIT.ok) break
  }
  // The output has the shape of the input: a list for a list, even of one step, and a bare object
  // for a bare object.
  return { exit, text: printJson(Array.isArray(payload) ? shown : shown[0]) }
}

async function readStep(step: unknown, host: CommandLineHost) {
  const { command: name, args = {}, sequence } = (step ?? {}) as Record<string, unknown>
  const written = typeof name === 'string' ? name : (jsonText(name) ?? '')
  const words = typeof name === 'string' ? name.trim().split(/\s+/) : []
  const isEngine = words[0] === 'engine' && host.engine !== undefined
  const found = isEngine ? { command: { engine: words.slice(1) }, rest: [] } : await loadCommand(words)
  // Leftover words mean that flags were written into the command's text.
  if (!found || found.rest.length > 0) {
    throw new UsageError(`No command "${written}". quobrix search <words> finds one.`)
  }
  if (!isCommandInput(args)) throw new UsageError(`args of "${written}" must be a JSON object.`)
  if (sequence !== undefined && (typeof sequence !== 'string' || !sequence.trim())) {
    throw new UsageError(`sequence of "${written}" must be a sequence’s name or ID.`)
  }
  return { command: found.command, args, sequence }
}

function reportOf({ exit, text }: CommandLineResult, command: unknown): StepReport {
  try {
    const report: unknown = JSON.parse(text)
    if (isRecord(report)) return report
  } catch {}
  // Reached when the text is no JSON object. Usage mistakes go under `error`, other text under
  // `text`.
  return exit === EXIT.usage ? { ok: false, command, error: text } : { ok: exit === EXIT.ok, command, text }
}

function withoutDetails({ data: _, revision: __, ...report }: StepReport): StepReport {
  return report
}

/** Puts values of earlier steps, such as $1.changed.0, in the place of the texts that name them. */
function fillReferences(args: Record<string, unknown>, reports: readonly StepReport[]) {
  // Rebuilds lists and objects instead of changing them. Below the depth limit values are handed
  // back as they are, with any references unfilled.
  const fill = (value: unknown, depth: number): unknown => {
    if (typeof value === 'string') return resolveReference(value, reports)
    if (typeof value !== 'object' || value === null || depth > MAX_DEPTH) return value
    if (Array.isArray(value)) return value.map((entry) => fill(entry, depth + 1))
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, fill(entry, depth + 1)]))
  }
  return fill(args, 0) as Record<string, unknown>
}

function resolveReference(text: string, reports: readonly StepReport[]): unknown {
  // The whole text must match: `$2.changed.0` gives number 2 and path `changed.0`, hence the first
  // entry of `changed` in `reports[1]`.
  const [, number, path] = /^\$(\d+)\.([\w.-]+)$/.exec(text) ?? []
  const keys = path?.split('.') ?? []
  // Anything else that looks like a reference, such as `$5.00`, stays plain text.
  if (!REFERABLE.includes(keys[0]!) || keys.includes('')) return text
  const report = reports[Number(number) - 1]
  if (!report) throw new UsageError(`${text}: step ${reports.length + 1} can only use the steps before it.`)
  let value: unknown = report
  for (const key of keys) {
    const isThere = Array.isArray(value) ? /^\d+$/.test(key) : isRecord(value)
    // Only own members count, so inherited names such as `constructor` are refused.
    if (!isThere || !Object.hasOwn(value as object, key)) {
      throw new UsageError(`${text}: step ${number}'s receipt has no ${path}.`)
    }
    value = (value as Record<string, unknown>)[key]
  }
  return value
}
