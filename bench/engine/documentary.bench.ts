/*
 * Lays out a project folder with one long film under many media, then times how long the terminal
 * takes to show a single frame of it. The media and the project file have to be complete before
 * the bench, as each command starts from what is on disk.
 */
import { execFileSync } from 'node:child_process'
import { linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, bench } from 'vitest'
import { QUOBRIX_PROGRAM } from '@/headless/paths'
import { FILM, FPS, makeDocumentary } from '../editor/documentary'
import { makeFilm } from '../editor/stored-project'

/** A look at a film of two hours from the terminal. Aim: under 4 s. It needs a build. */
const folder = mkdtempSync(join(tmpdir(), 'documentary-'))
const projectFile = join(folder, 'project.json')
const runtimeFolder = join(folder, 'runtime')
mkdirSync(runtimeFolder)

const { seconds, width, height } = FILM
const film = makeFilm(['-f', 'lavfi', '-i', `testsrc2=s=${width}x${height}:r=${FPS}:d=${seconds}`])
const filmFile = join(folder, 'film.mp4')
writeFileSync(filmFile, film)
const { project, media } = makeDocumentary(film.length)
for (const medium of media) {
  const home = join(folder, 'media', medium.id)
  mkdirSync(home, { recursive: true })
  // Hard links give each medium a file of its own without another copy of the long film. They need
  // one file system, so both ends lie in `folder`.
  linkSync(filmFile, join(home, medium.fileName))
  writeFileSync(join(home, 'metadata.json'), JSON.stringify(medium))
}
runEngine('project', 'create', '--name', 'Documentary', '--out', projectFile)
const created = JSON.parse(readFileSync(projectFile, 'utf8'))
// The engine's file serves as the base: fields of the generated project win, and those it lacks
// stay as created.
writeFileSync(projectFile, JSON.stringify({ ...created, ...project }))

afterAll(() => {
  const record = readdirSync(runtimeFolder).find((name) => name.endsWith('.json'))!
  // Ends the process that the commands left running, before its record is removed.
  process.kill(JSON.parse(readFileSync(join(runtimeFolder, record), 'utf8')).pid)
  rmSync(folder, { recursive: true, force: true })
})

let frame = 0

bench(
  'look: one frame of 5,000 clips',
  () => {
    // Moves on with each call, to 900, then 1800 and so on, so that no look can profit from the
    // frame before.
    frame += 900
    runEngine(
      'look',
      projectFile,
      '--frame',
      `${frame}`,
      '--out',
      join(folder, 'frame.png'),
      '--workspace',
      folder,
    )
  },
  { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 },
)

function runEngine(...words: string[]): void {
  const env = { ...process.env, QUOBRIX_RUNTIME_DIR: runtimeFolder }
  execFileSync(process.execPath, [QUOBRIX_PROGRAM, 'engine', ...words], { env })
}
