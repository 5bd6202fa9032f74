import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { type StepTitle, stepTitle } from '@/base/run-texts'
import type { ProviderEvent } from './contract'

/** The tools that agents bring along, by their names in small letters. */
const TITLES: Readonly<Record<string, StepTitle>> = {
  bash: 'command',
  powershell: 'command',
  read: 'readFiles',
  view: 'readFiles',
  glob: 'searchFiles',
  grep: 'searchFiles',
  edit: 'fileChanges',
  write: 'fileChanges',
  create: 'fileChanges',
  notebookedit: 'fileChanges',
  webfetch: 'webPage',
  web_fetch: 'webPage',
  websearch: 'search',
  skill: 'guide',
  task: 'helper',
}

/** What a tool works on, under whatever name it takes it. */
const SUBJECTS = ['command', 'file_path', 'path', 'pattern', 'url', 'query', 'skill', 'description']

/** Their results tell a person nothing that the step doesn't. */
const QUIET: ReadonlySet<StepTitle> = new Set<StepTitle>(['readFiles', 'searchFiles', 'fileChanges', 'guide'])

export interface NativeTool {
  id: string
  name: string
  input: Readonly<Record<string, unknown>>
  /** The step that this one belongs to. */
  parentId?: string
}

export interface NativeResult {
  hasFailed: boolean
  output: string
  files?: AgentFileChange[]
}

/** A step of the agent's own tools, as the conversation shows it. */
export function describeNativeTool(
  { id, name, input, parentId }: NativeTool,
  result?: NativeResult,
): Extract<ProviderEvent, { type: 'runtime' }> {
  const known = TITLES[name.toLowerCase()]
  const subject = SUBJECTS.map((field) => input[field]).find((value) => typeof value === 'string')
  const isSilent = known && QUIET.has(known) && !result?.hasFailed
  return {
    type: 'runtime',
    activityId: id,
    stage: 'tool',
    ...(known ? stepTitle(known) : { title: name.replace(/^mcp__/, '').replace('__', ': ') }),
    message: String(subject ?? ''),
    status: result ? (result.hasFailed ? 'failed' : 'completed') : 'running',
    ...(parentId !== undefined && { parentId }),
    ...(result && { output: isSilent ? '' : result.output }),
    ...(result?.files?.length && { files: result.files }),
  }
}

/** From the lines of a diff without its headers. */
export function fileChange(
  path: string,
  kind: AgentFileChange['kind'],
  lines: readonly string[],
): AgentFileChange {
  const told = lines.filter((line) => /^[+\- ]/.test(line))
  const beginning = (sign: string) => told.filter((line) => line.startsWith(sign)).length
  return { path, kind, added: beginning('+'), removed: beginning('-'), diff: told.join('\n') }
}
