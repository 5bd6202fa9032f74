import { mkdir, readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { DesktopShell } from '../shell/desktop-shell'

/** As the agent host names it. */
const RUN_LOGS = 'agent-runs'
const DAY = /^\d{4}-\d{2}-\d{2}$/
const ID_LENGTH = 12

/** The newest log of the run; null when none is kept. */
export async function findAgentRunLog(
  logsFolder: string,
  runId: string,
): Promise<{ text: string; endedAt: number } | null> {
  const id = runId.replace(/[^A-Za-z0-9-]/g, '').slice(0, ID_LENGTH)
  if (!id) return null
  const days = (await namesIn(join(logsFolder, RUN_LOGS))).filter((name) => DAY.test(name))
  for (const day of days.reverse()) {
    const folder = join(logsFolder, RUN_LOGS, day)
    const name = (await namesIn(folder)).findLast((file) => file.endsWith(`-${id}.jsonl`))
    if (!name) continue
    const file = join(folder, name)
    const [text, { mtimeMs }] = await Promise.all([readFile(file, 'utf8'), stat(file)])
    return { text, endedAt: mtimeMs }
  }
  return null
}

/** The person looks at the logs in the system's file browser. */
export async function openAgentLogFolder(
  logsFolder: string,
  shell: Pick<DesktopShell, 'showPath'>,
): Promise<void> {
  const folder = join(logsFolder, RUN_LOGS)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  shell.showPath(folder)
}

/** In ascending order; none when there is no such folder. */
async function namesIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.sort()
}
