import { homedir, tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { ACCESS_TEXTS, askForAccess } from '@/base/run-texts'
import type { OperationPrompt, RunContext } from './providers/contract'
import { isPublicLink } from './public-link'
import { MAX_PROGRAMS, readShellCommand } from './shell/command'
import { isInside } from './shell/folders'
import { isPlainAndHarmless, lastingPermissions } from './shell/plain-command'

/** What a coding agent asks before it does it. */
export interface ProviderOperation {
  /** `shell`, `url`, `host`, `read`, `write`, `custom-tool` or another one. */
  kind: string
  intention?: string
  fullCommandText?: string
  fileName?: string
  path?: string
  url?: string
  toolName?: string
  /** The provider's organisation wants the person to approve. */
  managedApprovalRequired?: boolean
  /** It would run outside the provider's sandbox. */
  requestSandboxBypass?: boolean
  /** A sandbox keeps the command to the folders of the run. */
  isContained?: boolean
}

const QUESTIONS = ['read', 'write', 'url', 'host', 'custom-tool'] as const

/** As the adapters register them. */
const OUR_TOOLS = ['quobrix-search', 'quobrix-execute']

/** Whether the operation may happen unasked. */
export async function approveProviderOperation(
  operation: ProviderOperation,
  run: Pick<RunContext, 'request' | 'signal' | 'cwd' | 'workspace' | 'skillPack'>,
): Promise<boolean> {
  if (run.signal.aborted || operation.managedApprovalRequired || operation.requestSandboxBypass) return false
  if (run.request.approvalMode === 'full-access') return true
  const { cwd, workspace, skillPack } = run
  const readable = [cwd, ...(skillPack ? [skillPack] : []), ...workspace.readableRoots]
  switch (operation.kind) {
    case 'shell': {
      const { fullCommandText, isContained } = operation
      if (fullCommandText === undefined) return false
      if (!isContained) return isPlainAndHarmless(fullCommandText, cwd, readable)
      const surroundings = { safe: safeFolders(run), home: homedir(), isContained }
      return !readShellCommand(fullCommandText, cwd, surroundings).destructive
    }
    case 'url':
      return operation.url !== undefined && isPublicLink(operation.url)
    case 'read':
      return operation.path !== undefined && isInside(readable, resolve(cwd, operation.path))
    case 'write': {
      const folders = workspace.writableRoots.length > 0 ? workspace.writableRoots : [cwd]
      return operation.fileName !== undefined && isInside(folders, resolve(cwd, operation.fileName))
    }
    case 'custom-tool':
      return operation.toolName !== undefined && OUR_TOOLS.includes(operation.toolName)
    default:
      return false
  }
}

/**
 * The folders whose files a command may change or delete unasked. Where the project itself lies among the temporary
 * files, these are the person's.
 */
export function safeFolders({ cwd, workspace }: Pick<RunContext, 'cwd' | 'workspace'>): string[] {
  const temporary = tmpdir()
  return isInside([temporary], cwd) ? workspace.writableRoots : [...workspace.writableRoots, temporary]
}

export function describeProviderOperation(
  operation: ProviderOperation,
  cwd: string,
  safe: readonly string[],
): OperationPrompt {
  const { kind, intention, fullCommandText, fileName, path, url, toolName } = operation
  const details = [intention, fullCommandText, fileName, path, url, toolName].flatMap((text) =>
    text ? [relativeText(text, cwd).slice(0, 4000)] : [],
  )
  if (operation.requestSandboxBypass) details.push(ACCESS_TEXTS.outside)
  if (details.length === 0) details.push(ACCESS_TEXTS.needed)
  const subject = relativeText(fileName ?? path ?? url ?? toolName ?? '', cwd)
  const question = QUESTIONS.find((known) => known === kind)
  const other = kind === 'shell' ? ACCESS_TEXTS.command : askForAccess('other', kind)
  return {
    summary: question ? askForAccess(question, subject) : other,
    details,
    ...(kind === 'shell' && fullCommandText && describeCommand(fullCommandText, cwd, cwd, safe)),
    ...(operation.requestSandboxBypass && { required: true }),
    ...(operation.managedApprovalRequired && { required: true, managed: true }),
  }
}

/**
 * A command as the card shows it; paths are told from the project's folder. Without a risk nobody knows what it does,
 * and without programs the person's standing answers don't cover it.
 */
export function describeCommand(
  command: string,
  folder: string,
  projectFolder: string,
  safe: readonly string[],
): Pick<OperationPrompt, 'command' | 'risk' | 'programs' | 'reason'> {
  const reading = readShellCommand(command, folder, { safe, home: homedir() })
  const { destructive, reason } = reading
  const isRoutine = !destructive && isPlainAndHarmless(command, folder, [projectFolder])
  const programs = destructive ? reading.programs : lastingPermissions(command).slice(0, MAX_PROGRAMS)
  return {
    command: relativeText(command, projectFolder).slice(0, 4000),
    ...((destructive || isRoutine) && { risk: destructive ? 'destructive' : 'routine' }),
    ...(programs.length > 0 && { programs: programs.map((program) => program.slice(0, 60)) }),
    ...(reason && { reason }),
  }
}

/** Paths inside the folder without it, and the folder itself as a dot. */
export function relativeText(text: string, folder: string): string {
  return shortenPath(shortenPath(text, `${folder}/`, '', './'), folder, folder, '.')
}

function shortenPath(text: string, path: string, inside: string, itself: string): string {
  return text.replaceAll(path, (_, at: number) => {
    // The end of a longer path, as in a copy of the disk, is another place.
    if (/[\w./~}-]/.test(text[at - 1] ?? '')) return path
    return /[^\s'"/;&|)]/.test(text[at + path.length] ?? '') ? inside : itself
  })
}
