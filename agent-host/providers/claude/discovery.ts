import { execFile } from 'node:child_process'
import { tmpdir } from 'node:os'
import { promisify } from 'node:util'
import type { ModelInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason } from '@/base/text-error'
import { UnfitAgentError } from '../provider-errors'
import { listClaudeModels, loadClaudeLibrary } from './library'
import { claudeEnvironment } from './settings'

/** Those before can take settings and servers only where everybody on the machine reads them. */
const OLDEST_VERSION = '2.1.327'

/** The models of an installed Claude Code. */
export async function discoverClaude(
  executable: string,
  library: string,
  signal: AbortSignal,
): Promise<ModelInfo[]> {
  const env = claudeEnvironment(executable)
  const { stdout } = await promisify(execFile)(executable, ['--version'], { env, signal })
  const version = stdout.split(' ')[0]?.trim() ?? ''
  if (version.localeCompare(OLDEST_VERSION, 'en', { numeric: true }) < 0) {
    throw new UnfitAgentError(newReason('errors.claudeOutdated', { oldest: OLDEST_VERSION, version }))
  }
  return listClaudeModels(await loadClaudeLibrary(library), { executable, cwd: tmpdir(), env }, signal)
}
