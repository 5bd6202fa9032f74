import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { CliError } from './lib/engine-cli'
import { isRunning } from './lib/running'
import { markUnfinished, settleUnfinished } from './lib/unfinished-files'

/** Keeps two commands from rendering the same film at once. */
export async function withOutputClaimed<T>(out: string, render: () => Promise<T>): Promise<T> {
  const file = resolve(out)
  const claim = join(dirname(file), `.${basename(file)}.rendering`)
  mkdirSync(dirname(file), { recursive: true })
  while (!takeClaim(claim)) {
    if (isHeld(claim)) throw filmTaken(file)
    rmSync(claim, { force: true })
  }
  markUnfinished(claim)
  try {
    return await render()
  } finally {
    rmSync(claim, { force: true })
    settleUnfinished(claim)
  }
}

export function filmTaken(file: string): CliError {
  const message = `Another command is rendering ${file}. Wait for it, or choose another --out.`
  return new CliError('invalid_input', message)
}

function takeClaim(claim: string): boolean {
  try {
    writeFileSync(claim, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** A claim under our own number was left by a dead process that had it before us. */
function isHeld(claim: string): boolean {
  try {
    const holder = Number(readFileSync(claim, 'utf8'))
    return holder > 0 && holder !== process.pid && isRunning(holder)
  } catch {
    return false
  }
}
