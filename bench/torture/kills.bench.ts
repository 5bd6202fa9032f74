import { type ChildProcess, execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll } from 'vitest'
import { childrenOf, FFMPEG, openTerminal, type Answer as Printed } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'
import { KILLS, random, report, SEED } from './torture'

/**
 * Commands that save, import and export side by side, each killed at a random moment of its work, or with it the render
 * service or its browser. Aim: nothing that was reported as done is lost, nothing hangs, nothing is left behind.
 * It needs a build, and Linux to tell the processes.
 */
const ANSWER_LIMIT_MS = 180_000
const NOTE_EVERY = 25
/** They tell how long the work takes, and show that the next one finds all in order. */
const SPARED = 0.2
/** The service and its browser take all commands with them, and time to start. */
const SHARED_VICTIMS = 0.1

const LIBRARY = ['--workspace', 'library']
const edit = (round: number, changes?: NodeJS.ProcessEnv) => {
  const title = `title-${round}`
  const ops = JSON.stringify([{ op: 'addText', text: title, from: round * 6, durationInFrames: 6 }])
  const command = engine(['edit', ops, '--project', 'project.json', '--in-place', ...LIBRARY], changes)
  return { ...command, keep: () => texts.push(title) }
}
const WORK = {
  edit: (round) => edit(round),
  // A second writer, and one that is killed while it writes: the service does that for the others.
  'edit alone': (round) => edit(round, { QUOBRIX_RENDER_SERVICE: 'off' }),
  import: () => ({
    ...engine(['import', 'boat.mp4', ...LIBRARY]),
    keep: ({ assetId }) => media.push(assetId!),
  }),
  render(round) {
    const film = `film-${round}.mp4`
    const size = ['--out-sec', '0.2', '--resolution', '160x90']
    const command = engine(['render', 'project.json', '--out', film, ...size, ...LIBRARY])
    return {
      ...command,
      keep() {
        checkFilm(round, join(folder, film))
        rmSync(join(folder, film))
      },
    }
  },
} satisfies Record<string, (round: number) => Command & { keep(output: Printed['output']): void }>
type Work = keyof typeof WORK
/** The engine is what a command alone starts to do its work. */
type Victim = Work | 'engine' | 'service' | 'browser'

interface Command {
  process: ChildProcess
  /** What it printed where that was no answer. */
  answer: Promise<Printed['output'] | string>
}

const terminal = openTerminal()
const { folder } = terminal
const killed = new Map<Victim, number>()
let kills = 0
let rounds = 0
/** What commands reported as done. */
const texts: string[] = []
const media: string[] = []

terminal.makeFile('boat.mp4', [
  ...['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=2', '-f', 'lavfi', '-i', 'sine=330:d=2'],
  ...['-pix_fmt', 'yuv420p', '-b:v', '20M'],
])
const boatBytes = statSync(join(folder, 'boat.mp4')).size

runOnce(`${KILLS} kills with seed ${SEED}`, async () => {
  const created = await engine(['project', 'create', '--name', 'Harbour', '--out', 'project.json']).answer
  if (typeof created === 'string' || !created.ok) throw new Error(JSON.stringify(created))
  await Promise.all(Object.keys(WORK).map((work) => workOn(work as Work)))
  await cleanUp()
})

afterAll(async () => {
  tellKills()
  await terminal.close()
})

async function workOn(work: Work): Promise<void> {
  let usualMs = 5000
  while (kills < KILLS) {
    const round = ++rounds
    const startedAt = performance.now()
    const { process: command, answer, keep } = WORK[work](round)
    const isSpared = random() < SPARED
    const victim = chooseVictim(work)
    let isHit = false
    const strike = setTimeout(() => {
      const pid = processOf(victim, command.pid!)
      isHit = pid !== undefined && kill(pid)
      if (isHit) countKill(victim)
    }, random() * usualMs)
    if (isSpared) clearTimeout(strike)
    const output = await answer
    clearTimeout(strike)

    if (isSpared) usualMs = (usualMs + performance.now() - startedAt) / 2
    if (typeof output !== 'string' && output.ok) keep(output)
    else if (typeof output === 'string' && !(isHit && victim === work)) {
      const { exitCode, signalCode } = command
      faults.push(`${round}: ${work} ended with ${signalCode ?? exitCode} and said "${output}"`)
    }
    checkWhatIsThere(round)
  }
}

function chooseVictim(work: Work): Victim {
  if (random() < SHARED_VICTIMS) return random() < 0.5 ? 'service' : 'browser'
  return work === 'edit alone' && random() < 0.5 ? 'engine' : work
}

function countKill(victim: Victim): void {
  killed.set(victim, (killed.get(victim) ?? 0) + 1)
  if (++kills % NOTE_EVERY === 0) tellKills()
}

function checkWhatIsThere(round: number): void {
  try {
    const project = readFileSync(join(folder, 'project.json'), 'utf8')
    JSON.parse(project)
    const lost = texts.filter((title) => !project.includes(`"${title}"`))
    if (lost.length > 0) faults.push(`${round}: lost ${lost.join(', ')}`)
    texts.splice(0, texts.length, ...texts.filter((title) => !lost.includes(title)))
  } catch (error) {
    faults.push(`${round}: the project can't be read: ${error}`)
  }
}

function checkFilm(round: number, film: string): void {
  try {
    execFileSync(FFMPEG, ['-v', 'error', '-xerror', '-i', film, '-f', 'null', '-'], { stdio: 'pipe' })
  } catch (error) {
    faults.push(`${round}: a film that was reported as done can't be played: ${error}`)
  }
}

/** After one more edit and import, what killed ones left is gone, and what was done is whole. */
async function cleanUp(): Promise<void> {
  for (const work of ['edit', 'import'] as const) {
    const { answer, keep } = WORK[work](++rounds)
    const output = await answer
    if (typeof output !== 'string' && output.ok) keep(output)
    else faults.push(`end: ${JSON.stringify(output)}`)
  }
  checkWhatIsThere(rounds)
  const left = readdirSync(folder).filter((name) => /\.(tmp|lock|stale)$/.test(name))
  if (left.length > 0) faults.push(`end: left beside the project: ${left.slice(0, 5).join(', ')}`)
  const library = join(folder, 'library', 'media')
  const cutOff = readdirSync(library).filter((id) => !existsSync(join(library, id, 'metadata.json')))
  if (cutOff.length > 0) faults.push(`end: ${cutOff.length} media without a record`)
  for (const id of media) {
    const bytes = statSync(join(library, id, 'boat.mp4'), { throwIfNoEntry: false })?.size
    if (bytes !== boatBytes) faults.push(`end: medium ${id} is not whole`)
  }
}

function engine(words: readonly string[], changes?: NodeJS.ProcessEnv): Command {
  const command = terminal.start(['engine', ...words], changes)
  return { process: command, answer: answerOf(command, words) }
}

async function answerOf(command: ChildProcess, words: readonly string[]): Command['answer'] {
  const limit = setTimeout(() => {
    faults.push(`${words.slice(0, 2).join(' ')} gave no answer in ${ANSWER_LIMIT_MS / 1000} s`)
    command.kill('SIGKILL')
  }, ANSWER_LIMIT_MS)
  const [printed] = await Promise.all([text(command.stdout!), once(command, 'close')])
  clearTimeout(limit)
  try {
    return JSON.parse(printed)
  } catch {
    return printed
  }
}

function kill(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGKILL')
  } catch {
    return false // it had ended
  }
}

function processOf(victim: Victim, command: number): number | undefined {
  if (victim === 'engine') return childrenOf(command)[0]
  if (victim !== 'service' && victim !== 'browser') return command
  try {
    const service = terminal.servicePid()
    // The record outlives a killed one, whose number may be another program's by now.
    const isService =
      service && readFileSync(`/proc/${service}/cmdline`, 'utf8').includes('--quobrix-service')
    if (!isService) return undefined
    return victim === 'service' ? service : childrenOf(service)[0]
  } catch {
    return undefined // it has ended, or its record is just being written
  }
}

function tellKills(): void {
  const victims = [...killed].map(([victim, times]) => `${victim} ${times}`).join(', ')
  report(`${kills} killed: ${victims}; done: ${texts.length} edits, ${media.length} imports`)
}
