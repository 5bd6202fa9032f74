import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { afterAll, bench } from 'vitest'
import { QUOBRIX_PROGRAM } from '@/headless/paths'

/**
 * Aim: a film of two clips with a crossfade of 1 s and a title, drawn without a graphics card, takes at most twice as
 * long as the same film made with ffmpeg. It needs a build.
 */
const RUNS = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 }
const CLIP_FRAMES = 156
const TITLE = 'Harbour at dawn'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-bench-'))
const runtimeFolder = join(folder, 'runtime')
const library = ['--workspace', join(folder, 'library')]
const project = join(folder, 'project.json')
const sources = ['testsrc2', 'mandelbrot'].map((picture) => {
  const file = join(folder, `${picture}.mp4`)
  runFfmpeg('-f', 'lavfi', '-i', `${picture}=size=1280x720:rate=30`, '-t', '6', '-pix_fmt', 'yuv420p', file)
  return file
})
quobrix('project', 'create', '--preset', '16:9', '--fps', '30', '--out', project)
const [first, second] = sources.map((file) => quobrix('import', file, ...library).assetId)
const edits = [
  { op: 'addClip', callerId: 'first', mediaId: first, from: 0, sourceRange: [0, 5.2] },
  { op: 'addClip', callerId: 'second', mediaId: second, from: CLIP_FRAMES, sourceRange: [0.7, 5.9] },
  {
    ...{ op: 'addTransition', durationInFrames: 30 },
    ...{ leftClipId: { $ref: 'first#/id' }, rightClipId: { $ref: 'second#/id' } },
  },
  { op: 'addText', text: TITLE, from: 15, durationInFrames: 75, fontSize: 90 },
]
writeFileSync(join(folder, 'edits.json'), JSON.stringify(edits))
quobrix('edit', join(folder, 'edits.json'), '--project', project, '--in-place', ...library)

const seconds = { quobrix: [] as number[], ffmpeg: [] as number[] }

bench('from the command line', () => timed('quobrix', renderFilm), RUNS)
bench('the same film made with ffmpeg', () => timed('ffmpeg', joinWithFfmpeg), RUNS)

afterAll(() => {
  const [own, other] = [Math.min(...seconds.quobrix), Math.min(...seconds.ffmpeg)]
  console.info(`${own.toFixed(1)} s, × ${(own / other).toFixed(1)} of ffmpeg`)
  const record = readdirSync(runtimeFolder).find((name) => name.endsWith('.json'))!
  process.kill(JSON.parse(readFileSync(join(runtimeFolder, record), 'utf8')).pid)
  rmSync(folder, { recursive: true, force: true })
})

function timed(program: keyof typeof seconds, run: () => void): void {
  const startedAt = performance.now()
  run()
  seconds[program].push((performance.now() - startedAt) / 1000)
}

function renderFilm(): void {
  quobrix('render', project, '--resolution', '1280x720', '--out', join(folder, 'film.mp4'), ...library)
}

function joinWithFfmpeg(): void {
  const graph = [
    `[0]trim=0:5.7,drawtext=text=${TITLE}:fontsize=60:fontcolor=white:x=(w-tw)/2:y=(h-th)/2:enable='between(t,.5,3)'[first]`,
    '[1]trim=0.2:5.9,setpts=PTS-STARTPTS,format=yuva420p,fade=in:d=1:alpha=1,setpts=PTS+4.7/TB[second]',
    '[first][second]overlay',
  ]
  const inputs = sources.flatMap((file) => ['-i', file])
  runFfmpeg(...inputs, '-filter_complex', graph.join(';'), join(folder, 'joined.mp4'))
}

function runFfmpeg(...request: string[]): void {
  execFileSync(ffmpeg.path, ['-v', 'error', '-y', ...request])
}

function quobrix(...request: string[]) {
  const env = { ...process.env, QUOBRIX_RUNTIME_DIR: runtimeFolder, QUOBRIX_STUDIO_SOFTWARE_GPU: '1' }
  const program = [QUOBRIX_PROGRAM, 'engine', ...request]
  return JSON.parse(
    execFileSync(process.execPath, program, { env, stdio: ['ignore', 'pipe', 'ignore'] }).toString(),
  )
}
