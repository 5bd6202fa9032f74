/*
 * Turns the items that Codex reports into activities of the run. `describeCodexItem` takes the
 * title and message from `wordsOf` and the edited lines from `fileChanges`, and adds status and
 * output. Paths are made relative to the working folder on the way. `spokenCommand` also serves
 * the approval requests, so what it returns is judged there as well as shown here.
 */
import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { type StepTitle, stepTitle } from '@/base/run-texts'
import { relativeText } from '../../provider-approvals'
import { splitShellCommand } from '../../shell/tokens'
import type { ProviderEvent } from '../contract'
import { fileChange } from '../native-tool'

const text = z.string().nullish()

/** What Codex reports of a step of its work. */
export const codexItemSchema = z.object({
  id: z.string(),
  type: z.string(),
  /** Of a message. */
  text,
  /** Of a thought. */
  summary: z.array(z.string()).nullish(),
  command: z.union([z.string(), z.array(z.string())]).nullish(),
  commandActions: z.array(z.object({ type: z.string(), query: text, path: text })).nullish(),
  server: text,
  tool: text,
  query: text,
  prompt: text,
  path: text,
  changes: z
    .array(
      z.object({ path: text, kind: z.object({ type: z.string(), move_path: text }).nullish(), diff: text }),
    )
    .nullish(),
  status: text,
  exitCode: z.number().nullish(),
  aggregatedOutput: text,
})

export type CodexItem = z.infer<typeof codexItemSchema>

/** Commands that only look at files. */
const QUIET_ACTIONS = { read: 'readFiles', search: 'searchFiles', list: 'listFiles' } as const

const DIFF_HEADER = /^(\+\+\+|---|@@|diff |index )/

/** The item as an activity of the run; nothing for items that show in other ways. */
export function describeCodexItem(
  item: CodexItem,
  isRunning: boolean,
  cwd: string,
): ProviderEvent | undefined {
  const { message, isQuiet, ...named } = wordsOf(item)
  // A message without query or path, for example, gets no title and so gives no event.
  if (!named.title) return undefined
  // A missing exit code counts as 0. A step that is reported as completed with exit code 1 has
  // still failed.
  const hasFailed = item.status === 'failed' || item.status === 'declined' || (item.exitCode ?? 0) !== 0
  // Quiet steps lose their output only after they succeed; the output of a failed one is kept to
  // explain it.
  const isSilent = isQuiet && !isRunning && !hasFailed
  const files = fileChanges(item, cwd)
  return {
    type: 'runtime',
    activityId: item.id,
    stage: 'tool',
    status: isRunning ? 'running' : hasFailed ? 'failed' : 'completed',
    ...named,
    message: relativeText(message, cwd),
    output: isSilent ? '' : relativeText(item.aggregatedOutput ?? '', cwd),
    ...(files.length > 0 && { files }),
  }
}

function wordsOf(item: CodexItem): { title?: string; titleKey?: string; message: string; isQuiet?: boolean } {
  const command = spokenCommand(item.command)
  if (item.type === 'commandExecution') {
    const actions = item.commandActions ?? []
    const title = quietTitle(actions.map(({ type }) => type))
    if (!title) return { ...stepTitle('command'), message: command }
    // A search for `foo` in `src` reads "foo in src", and an action with only a path reads "in
    // src". If no action says anything, the command itself is shown.
    const told = actions.map(({ query, path }) => [query, path && `in ${path}`].filter(Boolean).join(' '))
    return { ...stepTitle(title), message: told.filter(Boolean).join(', ') || command, isQuiet: true }
  }
  if (item.type === 'mcpToolCall') {
    return { title: `${item.server || 'Tool'}: ${item.tool || 'call'}`, message: '' }
  }
  const changed = item.changes?.flatMap(({ path }) => path ?? []).join(', ')
  // The first that isn't empty wins, so the paths of a file change show only when nothing more
  // specific is there.
  const message = command || item.query || item.prompt || item.path || changed || ''
  if (item.type === 'fileChange') return { ...stepTitle('fileChanges'), message, isQuiet: true }
  if (item.query) return { ...stepTitle('search'), message }
  return item.path ? { ...stepTitle('file'), message } : { message }
}

function quietTitle(types: readonly string[]): StepTitle | undefined {
  // The set folds repeats: read, read counts as reading files, while read, search has two kinds
  // and is shown as an ordinary command.
  const [first, ...others] = new Set(types)
  if (first === undefined || others.length > 0) return undefined
  // Compared by prefix, so that `listFiles` matches `list`.
  return Object.entries(QUIET_ACTIONS).find(([type]) => first.startsWith(type))?.[1]
}

/** Without the shell that Codex starts for it. */
export function spokenCommand(command: CodexItem['command']): string {
  if (Array.isArray(command)) return command.join(' ')
  const { segments = [], nested = [] } = splitShellCommand(command ?? '') ?? {}
  const [shell, option, text, ...others] = segments[0]?.words ?? []
  const isShell = /(^|\/)(ba|z|da)?sh$/.test(shell?.text ?? '') && /^-l?c$/.test(option?.text ?? '')
  // The shell is left out only if its script is the entire command. With further segments, nested
  // commands or extra words, the full text stays, since dropping any of it would hide from the
  // approval something that runs.
  const isAll = segments.length === 1 && nested.length === 0 && others.length === 0
  // For `bash -lc 'ls src'` this is `ls src`. A script that is computed can't be told from its
  // text, so the whole command is returned.
  return (isShell && isAll && !text?.isComputed && text?.text) || (command ?? '')
}

function fileChanges({ changes }: CodexItem, cwd: string): AgentFileChange[] {
  return (changes ?? []).flatMap(({ path, kind, diff }) => {
    if (!path) return []
    const lines = changedLines(kind?.type, diff ?? '')
    const told = relativeText(path, cwd)
    const moved = kind?.move_path
    // A move has no kind of its own here: the old path is deleted, and the new one is created with
    // the lines of the diff.
    if (moved) return [fileChange(told, 'delete', []), fileChange(relativeText(moved, cwd), 'create', lines)]
    const made = kind?.type === 'add' ? 'create' : kind?.type === 'delete' ? 'delete' : 'edit'
    return fileChange(told, made, lines)
  })
}

/** Codex gives a diff of a file that stays, and of others the bare text. */
function changedLines(kind: string | undefined, diff: string): string[] {
  const lines = diff.split('\n')
  if (kind !== 'add' && kind !== 'delete') return lines.filter((line) => !DIFF_HEADER.test(line))
  // A final newline isn't a line: "a\nb\n" splits into a, b and an empty string, and becomes +a,
  // +b. An empty file gives no lines.
  if (lines.at(-1) === '') lines.pop()
  return lines.map((line) => (kind === 'add' ? '+' : '-') + line)
}
