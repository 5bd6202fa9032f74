import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { QUOBRIX_PROGRAM } from '@/headless/paths'

/** Opens the address in the person's own browser or mail program. */
export function openInSystem(url: string): void {
  if (!URL.canParse(url) || !/^(https?|mailto):$/.test(new URL(url).protocol)) return
  if (process.platform === 'darwin') start('open', url)
  else if (process.platform === 'win32') start('rundll32', 'url.dll,FileProtocolHandler', url)
  else start('xdg-open', url)
}

/** Linux has no common way to mark the file in its folder. */
export function showInFiles(path: string): void {
  if (process.platform === 'darwin') start('open', '-R', path)
  else if (process.platform === 'win32') start('explorer', `/select,${path}`)
  else start('xdg-open', dirname(path))
}

/** Opens the studio anew: the given app, or the program as it lies in its folder now. */
export function startStudio(app?: string): void {
  if (app === undefined) start(process.execPath, QUOBRIX_PROGRAM, 'studio')
  else start('open', '-n', app)
}

function start(program: string, ...args: string[]): void {
  spawn(program, args, { detached: true, stdio: 'ignore' })
    .on('error', (error) => console.warn(`${program} did not start: ${error.message}`))
    .unref()
}
