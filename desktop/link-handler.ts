import { execFile } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createLogger } from '@/base/logger'
import { QUOBRIX_PROGRAM } from '@/headless/paths'

const log = createLogger('Desktop')

/** From now on the system opens the app with links of that scheme. Only Linux lets a program without an installer do so. */
export function openAppByLinks(scheme: string, env: NodeJS.ProcessEnv = process.env): void {
  if (process.platform !== 'linux') return
  const folder = join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const name = `${scheme}.desktop`
  const type = `x-scheme-handler/${scheme}`
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, name), desktopEntry([process.execPath, QUOBRIX_PROGRAM, 'studio'], type))
  execFile('xdg-mime', ['default', name, type], { env }, (error) => {
    if (error) log.warn('desktop.links.not-registered', error)
  })
}

function desktopEntry(command: readonly string[], type: string): string {
  const words = command.map((word) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`)
  const exec = words.join(' ').replaceAll('\\', '\\\\') // the file has escapes of its own
  return `[Desktop Entry]
Type=Application
Name=Quobrix Studio
Exec=${exec} %u
MimeType=${type};
NoDisplay=true
`
}
