import { isRecord } from '../plain-data'
import type { ReceiptStatus, ToolReceipt } from '../records'
import type { ToolName } from '../tools/names'

export interface CommandLineResult {
  exit: number
  text: string
}

/** What became of a tool call; a waiting one goes on in the editor and is asked for again by its id. */
export type CallOutcome =
  { receipt: ToolReceipt } | { waiting: string; progress?: string } | { result: CommandLineResult }

type Answer<Value> = Value | Promise<Value>

/** All that the command language reaches goes through its caller. */
export interface CommandLineHost {
  /** `sequence` names the timeline that the call works on, by name or id. */
  call(tool: ToolName, args: Record<string, unknown>, sequence?: string): Promise<CallOutcome>
  /** Reads the files that the user names, and only in the folders that the user may read. */
  readFile(path: string): Promise<string>
  /** Whether a call also takes `projectFiles` that lie outside the project's folder. */
  takesOutsideFiles?: boolean
  /** One guide, or the list of them. */
  docs?(topic?: string): Answer<string | undefined>
  toolbelt?(words: string[]): Promise<CommandLineResult>
  /** Runs a command of the engine, where there is one. */
  engine?(words: readonly string[], args: Readonly<Record<string, unknown>>): Promise<CommandLineResult>
  wait?(id: string): Promise<CallOutcome>
  /** Stores a receipt's pictures; the answer stands in the printed result. */
  saveImages?(receipt: ToolReceipt): Answer<readonly unknown[]>
}

export const EXIT = {
  ok: 0,
  /** The call ran and did not succeed. */
  failed: 1,
  /** The command line is wrong. */
  usage: 2,
  /** No editor, or no project open in it. */
  unattached: 3,
  waiting: 75,
} as const

export const STATUS_EXIT: Readonly<Record<ReceiptStatus, number>> = {
  success: EXIT.ok,
  'no-op': EXIT.ok,
  denied: EXIT.failed,
  stale: EXIT.failed,
  cancelled: EXIT.failed,
  invalid: EXIT.failed,
  error: EXIT.failed,
}

/** A wrong command line; the message is the whole answer. */
export class UsageError extends Error {
  override name = 'UsageError'
}

const MAX_LABEL_LENGTH = 80

export function parseJsonArgument(text: string, label: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new UsageError(`${label.slice(0, MAX_LABEL_LENGTH)} is not valid JSON.`)
  }
}

/** No command takes as many; copying thousands of wrong ones would take seconds. */
const MAX_FIELDS = 1000

/** A JSON object that can be a command's input. */
export function isCommandInput(value: unknown): value is Record<string, unknown> {
  return isRecord(value) && Object.keys(value).length <= MAX_FIELDS
}
