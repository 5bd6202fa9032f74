import { type ChildProcess, execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll } from 'vitest'
import { childrenOf, FFMPEG, openTerminal, type Answer as Printed } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'
import { KILLS, random, report, SEED } from './torture'

/**
 * Commands that save, import and export at once, while one of them, the render service or its browser is killed at
 * a random moment. Aim: nothing that was reported as done is lost, nothing hangs, nothing is left behind.
 * It needs a build.
 */
const ANSWER_LIMIT_MS = 180_000
const NOTE_EVERY = 25

const VICTIMS = ['edit', 'import', 'render', 'service', 'browser'] as const
type Victim = (typeof VICTIMS)[number]

interface Answer {
  /** Missing where the command was killed. */
  output?: Printed['output']
  tookMs: number
}

const terminal = openTerminal()
const { folder } = terminal
const killed = new Map<Victim, number>()
/** What commands reported as done. */
const texts: string[] = []
const media: string[] = []

terminal.makeFile('boat.mp4', [
  ...['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=2', '-f', 'lavfi', '-i', 'sine=330:d=2'],
  ...['-pix_fmt', 'yuv420p', '-b:v', '20M'],
])
const boatBytes = statSync(join(folder, 'boat.mp4')).size

runOnce(`${KILLS} kills with seed ${SEED}`, async () => {
  const created = await engine('project', 'create', '--name', 'Harbour', '--out', 'project.json').answer
  if (!created.output?.ok) throw new Error(JSON.stringify(created))
  let usualMs = created.tookMs
  for (let round = 1; round <= KILLS; round++) {
    usualMs = Math.max(1000, (usualMs + (await killOnce(round, usualMs))) / 2)
    checkWhatIsThere(round)
    if (round % NOTE_EVERY === 0) tellRounds(round)
  }
  await cleanUp()
})

afterAll(async () => {
  tellRounds(KILLS)
  await terminal.close()
})

/** Answers how long the commands took that nobody killed. */
async function killOnce(round: number, usualMs: number): Promise<number> {
  const library = ['--workspace', 'library']
  const title = `title-${round}`
  const ops = JSON.stringify([{ op: 'addText', text: title, from: 0, durationInFrames: 6 }])
  const film = `film-${round}.mp4`
  const commands = {
    edit: engine('edit', ops, '--project', 'project.json', '--in-place', ...library),
    import: engine('import', 'boat.mp4', ...library),
    render: engine(
      ...['render', 'project.json', '--out', film, '--out-sec', '0.2', '--resolution', '160x90'],
      ...library,
    ),
  }

  const victim = VICTIMS[Math.floor(random() * VICTIMS.length)]!
  await delay(random() * usualMs)
  const pid = victim === 'service' || victim === 'browser' ? processOf(victim) : commands[victim].process.pid
  const isHit = pid !== undefined && kill(pid)
  if (isHit) killed.set(victim, (killed.get(victim) ?? 0) + 1)

  const answers = await Promise.all(
    Object.entries(commands).map(async ([name, { answer }]) => {
      const given = await answer
      const told = given.output && (given.output.ok || given.output.error?.message)
      if (!told && !(isHit && name === victim))
        faults.push(`${round}: ${name} said nothing (${victim} killed)`)
      return [name, given] as const
    }),
  )
  const { edit, import: imported, render } = Object.fromEntries(answers) as Record<string, Answer>
  if (edit?.output?.ok) texts.push(title)
  if (imported?.output?.ok) media.push(imported.output.assetId!)
  if (render?.output?.ok) checkFilm(round, join(folder, film))
  rmSync(join(folder, film), { force: true })
  return Math.min(...answers.map(([, { tookMs }]) => tookMs))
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
  const id = media.at(-1)
  const source = id && join(folder, 'library', 'media', id, 'boat.mp4')
  if (source && (!existsSync(source) || statSync(source).size !== boatBytes)) {
    faults.push(`${round}: medium ${id} is not whole`)
  }
}

function checkFilm(round: number, film: string): void {
  try {
    execFileSync(FFMPEG, ['-v', 'error', '-xerror', '-i', film, '-f', 'null', '-'], { stdio: 'pipe' })
  } catch (error) {
    faults.push(`${round}: a film that was reported as done can't be played: ${error}`)
  }
}

/** After one more edit and import, what killed ones left is gone. */
async function cleanUp(): Promise<void> {
  const ops = JSON.stringify([{ op: 'addText', text: 'The end', from: 0, durationInFrames: 6 }])
  const last = [
    await engine('edit', ops, '--project', 'project.json', '--in-place', '--workspace', 'library').answer,
    await engine('import', 'boat.mp4', '--workspace', 'library').answer,
  ]
  for (const { output } of last) if (!output?.ok) faults.push(`end: ${JSON.stringify(output)}`)
  const left = readdirSync(folder).filter((name) => /\.(tmp|lock|stale)$/.test(name))
  if (left.length > 0) faults.push(`end: left beside the project: ${left.slice(0, 5).join(', ')}`)
  const library = join(folder, 'library', 'media')
  const cutOff = readdirSync(library).filter((id) => !existsSync(join(library, id, 'metadata.json')))
  if (cutOff.length > 0) faults.push(`end: ${cutOff.length} media without a record`)
}

function engine(...words: string[]): { process: ChildProcess; answer: Promise<Answer> } {
  const startedAt = performance.now()
  const command = terminal.start(['engine', ...words])
  return { process: command, answer: answerOf(command, words, startedAt) }
}

async function answerOf(command: ChildProcess, words: readonly string[], startedAt: number): Promise<Answer> {
  const limit = setTimeout(() => {
    faults.push(`${words.slice(0, 2).join(' ')} gave no answer in ${ANSWER_LIMIT_MS / 1000} s`)
    command.kill('SIGKILL')
  }, ANSWER_LIMIT_MS)
  const printed = await text(command.stdout!)
  clearTimeout(limit)
  const tookMs = performance.now() - startedAt
  try {
    return { output: JSON.parse(printed), tookMs }
  } catch {
    return { tookMs }
  }
}

function kill(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGKILL')
  } catch {
    return false // it had ended
  }
}

function processOf(victim: 'service' | 'browser'): number | undefined {
  try {
    const service = terminal.servicePid()
    return victim === 'service' || service === undefined ? service : childrenOf(service)[0]
  } catch {
    return undefined // its record is just being written or removed
  }
}

function tellRounds(rounds: number): void {
  const victims = [...killed].map(([victim, times]) => `${victim} ${times}`).join(', ')
  report(`${rounds} rounds, killed: ${victims}; done: ${texts.length} edits, ${media.length} imports`)
}
